/*
 * Merges pairs of tiny ontologies and checks which axioms are left, then checks how the analysis
 * reports disagreements before a merge. For a merge, both sides are parsed from text,
 * `mergeChanges` works out changes against the target, and `apply` puts them into that same
 * target, which is then queried or compared. `analyzeMerge` takes its target wrapped in a
 * `NamedOntology` and goes through `atOnce` to give its result in one go. Several tests share the
 * wine and beer axioms below, so changing one of those shifts the expected conflicts, copies and
 * counts further down.
 */
import { expect, test } from "vitest"
import type { ConflictAction, ConflictResolutions, MergeStrategy } from "../../protocol/routes/merging.ts"
import type { Ontology } from "../owl/Ontology.ts"
import { parseOntology } from "../owl/parseOntology.ts"
import { NamedOntology } from "../store/NamedOntology.ts"
import { atOnce } from "../timeSlices.ts"
import { analyzeMerge } from "./describeMerge.ts"
import { mergeChanges } from "./mergeChanges.ts"

/**
 * Both sides get the same ontology IRI and the same empty prefix, so `:Wine` in one is the very
 * same entity as `:Wine` in the other.
 */
const read = (statements: readonly string[]) =>
  parseOntology(
    `Prefix(:=<http://x#>)\nPrefix(rdfs:=<http://www.w3.org/2000/01/rdf-schema#>)\nOntology(<http://x>\n${statements.join("\n")})`,
    "functional",
  ).ontology
/**
 * Sorting makes the comparison blind to order, and declarations are left out because the expected
 * lists don't spell them out. An axiom that came in twice would still show as an extra entry.
 */
const statements = (ontology: Ontology) =>
  [...ontology.axioms()]
    .filter(({ type }) => type !== "Declaration")
    .map(axiom => JSON.stringify(axiom))
    .sort()
const label = (name: string, text: string) => `AnnotationAssertion(rdfs:label :${name} "${text}")`
const sub = (name: string, other: string) => `SubClassOf(:${name} :${other})`

/**
 * Said word for word by both sides, so neither Ale, Beer nor the individual `mine` is in conflict
 * under any strategy that merges entities.
 */
const both = [sub("Ale", "Beer"), label("Beer", "Beer"), "ClassAssertion(:Beer :mine)"]
const target = [...both, label("Wine", "Wine"), sub("Wine", "Drink"), sub("Cider", "Drink")]
const source = [
  ...both,
  label("Wine", "Vino"),
  sub("Wine", "Luxury"),
  sub("Port", "Wine"),
  "SubClassOf(ObjectSomeValuesFrom(:has :Wine) :Luxury)",
  // Only named here, so nothing that is known of it can be replaced.
  sub("Mead", "Cider"),
]

/** Whatever is said of wine stands for itself; all the rest of the source comes along. */
const otherNews = (wine: string) => [
  sub("Port", wine),
  `SubClassOf(ObjectSomeValuesFrom(:has :${wine}) :Luxury)`,
  sub("Mead", "Cider"),
]
/**
 * `rest` and `mine` together are exactly `target`, split so that a case can drop what the target
 * says of Wine and keep everything else.
 */
const mine = [label("Wine", "Wine"), sub("Wine", "Drink")]
const rest = [...both, sub("Cider", "Drink")]

// Wine is the one entity that both sides describe differently, so the cases differ only in its
// label, its superclass and the name that the other axioms use for it. Without a choice, the
// manual strategy has to give the same as choosing the target.
test.each<[string, MergeStrategy, ConflictAction | undefined, readonly string[]]>([
  [
    "a union",
    "SIMPLE_UNION",
    undefined,
    [...rest, ...mine, label("Wine", "Vino"), sub("Wine", "Luxury"), ...otherNews("Wine")],
  ],
  [
    "the source wins",
    "REPLACE_DUPLICATES",
    undefined,
    [...rest, label("Wine", "Vino"), sub("Wine", "Luxury"), ...otherNews("Wine")],
  ],
  ["nobody has chosen", "MANUAL_RESOLUTION", undefined, [...rest, ...mine, ...otherNews("Wine")]],
  ["the target was chosen", "MANUAL_RESOLUTION", "KEEP_TARGET", [...rest, ...mine, ...otherNews("Wine")]],
  [
    "the source was chosen",
    "MANUAL_RESOLUTION",
    "KEEP_SOURCE",
    [...rest, label("Wine", "Vino"), sub("Wine", "Luxury"), ...otherNews("Wine")],
  ],
  [
    "a copy was chosen",
    "MANUAL_RESOLUTION",
    "RENAME_SOURCE",
    [...rest, ...mine, label("Wine_2nd", "Vino"), sub("Wine_2nd", "Luxury"), ...otherNews("Wine_2nd")],
  ],
])("%s", (_, strategy, action, expected) => {
  const merged = read(target)
  // A choice is keyed by IRI and sort of entity. Its own suffix has to win over the general one:
  // the copy is expected as `Wine_2nd`, not `Wine_imported`.
  const resolutions: ConflictResolutions = action
    ? { "http://x#Wine::Class": { action, renameSuffix: "_2nd" } }
    : {}
  merged.apply(
    mergeChanges(read(source), merged, { strategy, renameSuffix: "_imported", resolutions }).changes,
  )
  // The expected axioms go through the same parser, so both sides are compared in the same form.
  expect(statements(merged)).toEqual(statements(read(expected)))
})

// The two sides share a subclass axiom that only the target annotates, and differ in the label.
// When the source wins, its bare axiom replaces the annotated one; in a union the annotated one
// stays and no bare twin is added beside it, while both labels remain.
test.each<[MergeStrategy, readonly string[]]>([
  ["REPLACE_DUPLICATES", [sub("Ale", "Beer"), label("Ale", "New")]],
  [
    "SIMPLE_UNION",
    [`SubClassOf(Annotation(rdfs:comment "why") :Ale :Beer)`, label("Ale", "Old"), label("Ale", "New")],
  ],
])("%s keeps what both say, though only one has notes on it", (strategy, expected) => {
  const noted = (text: string) => [
    `SubClassOf(Annotation(rdfs:comment "why") :Ale :Beer)`,
    label("Ale", text),
  ]
  const merged = read(noted("Old"))
  const edition = read([sub("Ale", "Beer"), label("Ale", "New")])
  merged.apply(mergeChanges(edition, merged, { strategy, renameSuffix: "", resolutions: {} }).changes)
  expect(statements(merged)).toEqual(statements(read(expected)))
  // Now the labels agree and only the note differs. That still counts as one conflict, but as
  // MEDIUM, where Wine's differing superclasses are HIGH in the analysis test.
  const withoutNotes = [sub("Ale", "Beer"), label("Ale", "Old")]
  expect(
    atOnce(analyzeMerge(read(withoutNotes), new NamedOntology(read(noted("Old"))))).conflicts,
  ).toMatchObject([{ entityIRI: "http://x#Ale", severity: "MEDIUM" }])
})

test("every entity in both files gets a copy, under a name that is free", () => {
  // Occupies the name that the copy of Wine would get first, which is why `Wine_imported2` is
  // expected below.
  const merged = read([...target, label("Wine_imported", "Taken")])
  const { copies, changes } = mergeChanges(read(source), merged, {
    strategy: "KEEP_BOTH",
    renameSuffix: "_imported",
    resolutions: {},
  })
  // Cider gets no copy although both sides name it, because the source has no axiom about it. The
  // capitals sort before `mine`.
  expect([...copies.values()].map(({ iri }) => iri).sort()).toEqual([
    "http://x#Ale_imported",
    "http://x#Beer_imported",
    "http://x#Wine_imported2",
    "http://x#mine_imported",
  ])
  merged.apply(changes)
  // The superclass has to be the copy of Beer: axioms between copied entities point to the copies,
  // not back to the originals.
  const said = merged.naming("http://x#Ale_imported").filter(({ type }) => type !== "Declaration")
  expect(said).toEqual([
    { type: "SubClassOf", subClass: "http://x#Ale_imported", superClass: "http://x#Beer_imported" },
  ])
})

test("a copy brings neither the id of its original nor what the other file says of itself", () => {
  const merged = read([sub("Ale", "Beer")])
  // The other ontology is Turtle with its own IRI. It mentions Ale in an annotation of the
  // ontology itself and gives the class both a label and an id.
  const other = parseOntology(`@prefix : <http://x#> . @prefix owl: <http://www.w3.org/2002/07/owl#> .
    @prefix rdfs: <http://www.w3.org/2000/01/rdf-schema#> . @prefix oio: <http://www.geneontology.org/formats/oboInOwl#> .
    <http://y> a owl:Ontology ; rdfs:seeAlso :Ale . :Ale a owl:Class ; rdfs:label "Ale" ; oio:id "X:1" .`).ontology
  merged.apply(
    mergeChanges(other, merged, { strategy: "KEEP_BOTH", renameSuffix: "2", resolutions: {} }).changes,
  )
  // Just one annotation may name the copy, which is the label. A copied id would add a second
  // `AnnotationAssertion`, and the ontology's own annotation would add another type.
  expect(
    merged
      .naming("http://x#Ale2")
      .map(({ type }) => type)
      .sort(),
  ).toEqual(["AnnotationAssertion", "Declaration"])
})

test("a class's new name leaves the target's individual of the same IRI where it is", () => {
  const merged = read(["ClassAssertion(:Grape :Wine)", sub("Wine", "Drink")])
  // One IRI names both a class and an individual here, and each gets its own choice. `as const`
  // keeps the actions as literal types instead of widening them to `string`.
  const resolutions = {
    "http://x#Wine::Class": { action: "RENAME_SOURCE" },
    "http://x#Wine::Individual": { action: "KEEP_SOURCE" },
  } as const
  const brought = read(["ClassAssertion(:Plant :Wine)", sub("Wine", "Luxury")])
  merged.apply(
    mergeChanges(brought, merged, { strategy: "MANUAL_RESOLUTION", renameSuffix: "", resolutions }).changes,
  )
  // None would mean that the individual had moved away with the class; two would mean that the
  // target's assertion stayed beside the source's.
  expect(merged.find("ClassAssertion", "individual", "http://x#Wine")).toHaveLength(1)
})

test("nodes without a name are not the same for being called alike", () => {
  const node = (text: string) => [
    `AnnotationAssertion(rdfs:seeAlso :Ale _:n1)`,
    `AnnotationAssertion(rdfs:label _:n1 "${text}")`,
  ]
  const merged = read(node("one"))
  const choices = { strategy: "SIMPLE_UNION", renameSuffix: "", resolutions: {} } as const
  // The same statements about a node of the same label add nothing, so the count stays at 2.
  merged.apply(mergeChanges(read(node("one")), merged, choices).changes)
  expect(merged.count("AnnotationAssertion")).toBe(2)
  // This `_:n1` has another label, so it is a different node and needs another name. Both of its
  // axioms are new then, 2 + 2 = 4; matching by name would share the `seeAlso` axiom, give 3, and
  // leave `_:n1` with two labels.
  merged.apply(mergeChanges(read(node("two")), merged, choices).changes)
  expect(merged.find("AnnotationAssertion", "subject", "_:n1")).toHaveLength(1)
  expect(merged.count("AnnotationAssertion")).toBe(4)
})

test("the analysis tells where two ontologies disagree, and what leads there", () => {
  const analysis = atOnce(analyzeMerge(read(source), new NamedOntology(read(target))))
  // The source's seven classes are Ale, Beer, Wine, Luxury, Port, Mead and Cider; being named as a
  // superclass or inside an expression is enough to count.
  expect(analysis).toMatchObject({ sourceClassCount: 7, targetClassCount: 5, sourceIndividualCount: 1 })
  expect(analysis.conflicts).toEqual([
    {
      entityIRI: "http://x#Wine",
      entityType: "Class",
      conflictType: "DIFFERENT_DEFINITION",
      severity: "HIGH",
      sourceDefinition: expect.stringContaining("SubClassOf Luxury"),
      targetDefinition: expect.stringContaining("SubClassOf Drink"),
    },
  ])
  // Cider is also below Drink in the target but is missing from the list, since only what leads to
  // a conflict is expected there.
  expect(analysis.classHierarchy).toMatchObject({ "http://x#Drink": ["http://x#Wine"] })
  const conflictsWith = (other: readonly string[]) =>
    atOnce(analyzeMerge(read(other), new NamedOntology(read(target)))).conflicts
  // An upload equal to the target gives this single notice instead of conflicts for its entities.
  expect(conflictsWith(target)).toMatchObject([{ conflictType: "IDENTICAL_FILE_UPLOAD", severity: "LOW" }])
  // However little it is, it would come along.
  expect(conflictsWith([...target, sub("Mead", "Drink")])).toEqual([])
})
