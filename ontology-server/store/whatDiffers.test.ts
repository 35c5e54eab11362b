/*
 * Checks which lists, entities and parents in the class tree a change reports as different, and
 * that its undo and redo report the same lists and entities. openFood restores a small ontology
 * from disk, axiomsIn reads the edits of a case, and rowsByParent records the class tree around
 * each step. The expected parents are not in the table: they follow from comparing two such
 * records.
 */
import { writeFile } from "node:fs/promises"
import { join } from "node:path"
import { expect, test } from "vitest"
import type { AppliedChange } from "../../protocol/changes.ts"
import type { Axiom } from "../owl/axioms.ts"
import { parseOntology } from "../owl/parseOntology.ts"
import { owl } from "../owl/vocabulary.ts"
import { desktopUser } from "../projects/User.ts"
import { temporaryFolder } from "../testServer.ts"
import { readStored } from "./readStored.ts"
import { SharedOntology } from "./SharedOntology.ts"

const x = (name: string) => `http://x.org/#${name}`
const prefixes = `Prefix(:=<http://x.org/#>)
Prefix(rdfs:=<http://www.w3.org/2000/01/rdf-schema#>)
Prefix(xsd:=<http://www.w3.org/2001/XMLSchema#>)`
/**
 * Food and Bread are at the top, and Pizza is below Food. Wine, Rye, Toast, dinner and price do
 * not occur here, so cases that mention them bring in something new.
 */
const stored = `${prefixes}
Ontology(<http://x.org/>
Declaration(Class(:Food)) Declaration(Class(:Bread)) Declaration(Class(:Pizza)) SubClassOf(:Pizza :Food)
Declaration(ObjectProperty(:eats)) Declaration(ObjectProperty(:likes)) Declaration(AnnotationProperty(:note))
AnnotationAssertion(rdfs:comment :Food "Eaten") AnnotationAssertion(rdfs:label :Pizza "Pizza")
ClassAssertion(:Pizza :lunch)
)`

async function openFood() {
  const folder = await temporaryFolder()
  const path = join(folder, "content")
  await writeFile(path, stored)
  const file = { ontologyId: "a", projectId: "a", fileId: "a", folder, path, name: "x.ofn" }
  return SharedOntology.restore(file, await readStored(path, folder))
}

/**
 * Prefixes are needed to read the short names but must not become part of the edit: a Prefix axiom
 * would add "header" to the lists and leave the iris out.
 */
function axiomsIn(text: string): Axiom[] {
  const { ontology } = parseOntology(`${prefixes}\nOntology(${text}\n)`, "functional")
  return [...ontology.axioms()].filter(({ type }) => type !== "Prefix")
}

/** What the class tree shows below each class. */
function rowsByParent({ ontology, entities }: SharedOntology): ReadonlyMap<string, string> {
  // Written as JSON, the rows of two moments can be compared as texts, which also tells when only
  // their order differs.
  const rows = (names: readonly number[]) =>
    names.map(name => {
      // Only definitions with at least one expression count. Those between named classes alone are
      // left out.
      const definitions = ontology
        .find("EquivalentClasses", "classes", entities.iriOf(name))
        .filter(({ classes }) => classes.some(member => typeof member !== "string"))
      return [
        entities.iriOf(name),
        entities.labelOf(name),
        entities.countSubclasses(name) > 0,
        definitions.length,
      ]
    })
  return new Map([
    [owl("Thing"), JSON.stringify(rows(entities.topLevel))],
    ...entities
      .entities("Class")
      .map(name => [entities.iriOf(name), JSON.stringify(rows(entities.subclasses(name)))] as const),
  ])
}

// Each case has a name, its edits, and the lists and entities to be reported, the lists in sorted
// order. Undefined instead of entities means that any may differ. With Rye and Toast below Bread,
// for example, Bread gets its first subclasses, so its own rows differ, and so do those of
// owl:Thing, where Bread's row now shows that it has some.
test.each([
  ["a class comes to the top", "Declaration(Class(:Wine))", ["classes"], [x("Wine")]],
  [
    "a class gets its first subclasses",
    "SubClassOf(:Rye :Bread) SubClassOf(:Toast :Bread)",
    ["classes"],
    [x("Bread"), x("Rye"), x("Toast")],
  ],
  [
    "a class that moves is at the top for a moment",
    "-SubClassOf(:Pizza :Food)\nSubClassOf(:Pizza :Bread)",
    ["classes"],
    [x("Bread"), x("Food"), x("Pizza")],
  ],
  ["a condition", "SubClassOf(:Bread ObjectHasSelf(:eats))", [], [x("Bread"), x("eats")]],
  ["a class gets a superclass", "SubClassOf(:Bread :Food)", ["classes"], [x("Bread"), x("Food")]],
  [
    "a second one leaves the top as it is",
    "SubClassOf(:Pizza :Bread)",
    ["classes"],
    [x("Bread"), x("Pizza")],
  ],
  [
    "a definition",
    "EquivalentClasses(:Pizza ObjectSomeValuesFrom(:eats :Food))",
    ["classes"],
    [x("Food"), x("Pizza"), x("eats")],
  ],
  [
    "a definition that names a class",
    "EquivalentClasses(:Pizza ObjectIntersectionOf(:Bread ObjectSomeValuesFrom(:eats :Food)))",
    ["classes"],
    [x("Bread"), x("Food"), x("Pizza"), x("eats")],
  ],
  [
    "a defined class leaves the top",
    "EquivalentClasses(:Bread ObjectIntersectionOf(:Pizza ObjectIntersectionOf(:Food ObjectHasSelf(:eats))))",
    ["classes"],
    [x("Bread"), x("Food"), x("Pizza"), x("eats")],
  ],
  [
    "a general class axiom",
    "SubClassOf(ObjectSomeValuesFrom(:eats :Food) :Pizza)",
    ["header"],
    [x("Food"), x("Pizza"), x("eats")],
  ],
  ["a label", 'AnnotationAssertion(rdfs:label :Food "Meal")', ["classes"], [x("Food")]],
  [
    "a label that another class has",
    'AnnotationAssertion(rdfs:label :Food "Pizza")',
    ["classes"],
    [x("Food"), x("Pizza")],
  ],
  ["a comment", 'AnnotationAssertion(rdfs:comment :Food "Good")', [], [x("Food")]],
  [
    "something about a standard word",
    'AnnotationAssertion(:note rdfs:comment "Say more")',
    [],
    [x("note"), "http://www.w3.org/2000/01/rdf-schema#comment"],
  ],
  ["a condition for everything", "SubClassOf(owl:Thing ObjectHasSelf(:eats))", [], [x("eats"), owl("Thing")]],
  [
    "a domain of every property",
    "ObjectPropertyDomain(owl:topObjectProperty :Food)",
    [],
    [x("Food"), owl("topObjectProperty")],
  ],
  ["a superproperty", "SubObjectPropertyOf(:eats :likes)", ["properties"], [x("eats"), x("likes")]],
  [
    "a superproperty for annotations",
    "SubAnnotationPropertyOf(:note rdfs:comment)",
    ["annotationProperties"],
    [x("note")],
  ],
  ["how values are written", "DataPropertyRange(:price rdfs:Literal)", ["properties"], [x("price")]],
  ["a characteristic", "TransitiveObjectProperty(:eats)", [], [x("eats")]],
  [
    "an individual's first mention",
    "SameIndividual(:lunch :dinner)",
    ["individuals"],
    [x("dinner"), x("lunch")],
  ],
  [
    "a datatype's first mention",
    "DataPropertyRange(:price xsd:int)",
    ["datatypes", "properties"],
    [x("price")],
  ],
  ["what is said about the ontology", 'Annotation(rdfs:comment "All")', ["header"], []],
  [
    "an import may bring anything",
    "Import(<http://y.org/>)",
    ["annotationProperties", "classes", "datatypes", "header", "individuals", "properties"],
    undefined,
  ],
])("%s: what differs, also after undo and redo", async (_, text, lists, iris) => {
  const open = await openFood()
  let rows = rowsByParent(open)
  const checked = async (step: Promise<AppliedChange | undefined>) => {
    const change = await step
    const now = rowsByParent(open)
    // A class that is missing on one side counts as one without subclasses. So Wine, which is new
    // and has none, is no changed parent itself, while owl:Thing, which gets a row for it, is.
    const parents = [...new Set([...rows.keys(), ...now.keys()])].filter(
      parent => (rows.get(parent) ?? "[]") !== (now.get(parent) ?? "[]"),
    )
    // The next step is compared with this state: the undo with what the commit left, the redo with
    // what the undo left.
    rows = now
    expect(change?.lists.toSorted()).toEqual(lists)
    expect(change?.iris?.toSorted()).toEqual(iris?.toSorted())
    // The answer for an import has neither iris nor parents, so there is nothing to compare.
    if (iris) expect(change?.parents?.toSorted()).toEqual(parents.toSorted())
    return change
  }
  // Each line is an edit of its own; "-" takes away.
  const edits = text.split("\n").map(line => {
    const axioms = axiomsIn(line.replace(/^-/, ""))
    const changes = line.startsWith("-") ? { added: [], removed: axioms } : { added: axioms, removed: [] }
    return { changes, label: "Edit", operations: [] }
  })
  // All edits of a case are reported as one change. Pizza's move from Food to Bread is therefore
  // checked as a whole, without the moment in between.
  const made = await checked(open.commitAll(edits, { user: desktopUser }))
  for (const type of ["undo", "redo"] as const) {
    // Looked up again in each round, so that the redo starts from the entry as it is after the
    // undo.
    const entry = open.history.get(made!.changeSetId)!
    const content = await open.contentOf(entry)
    await checked(open.step(type, entry, content, { user: desktopUser }).then(({ change }) => change))
  }
})
