/*
 * Puts a base text and two edited versions of it through compareSources, then has mergeSources
 * take a side for each difference. Whatever the case, taking one side everywhere must give back
 * that side's text to the letter. The first cases are built from small Turtle helpers; later tests
 * write their own texts in other layouts and at sizes where pairing equal lines gets expensive.
 */
import { expect, test } from "vitest"
import { growth } from "../ontology-server/testGrowth.ts"
import { compareSources, mergeSources } from "./compareSources.ts"

/**
 * Name and label vary apart, so that a case can rename the entity while its label and comment
 * lines stay. Such lines, found once in both texts, tie ":PaleAle" to the former ":Ale".
 */
const ale = (label: string, name = "Ale") =>
  `:${name} a owl:Class ;\n  rdfs:label "${label}" ;\n  rdfs:comment "Pale" .\n`
/**
 * The leading line break leaves a blank line before the entity; cases that put one first cut it
 * off with slice(1).
 */
const named = (name: string) => `\n:${name} a owl:Class ;\n  rdfs:subClassOf :Beer .\n`
const port = named("Port")
const base = ale("Ale") + port

/** Places are given by what they are about; "!" marks those that both have changed, "<" and ">" those that one has. */
test.each<[string, string, string, string[], string]>([
  ["nothing changed", base, base, [], base],
  [
    "changes of two entities",
    ale("Mine") + port,
    base + named("Mead"),
    ["<Ale", ">Mead"],
    ale("Mine") + port + named("Mead"),
  ],
  ["the same change", ale("Both") + port, ale("Both") + port, [">Ale"], ale("Both") + port],
  [
    "one entity changed by both, and another put behind it",
    ale("Mine") + port,
    ale("Theirs") + named("Mead") + port,
    ["!Ale", ">Mead"],
    ale("Mine") + named("Mead") + port,
  ],
  [
    "new entities in one place, of which one is the same",
    base + named("Mead") + named("Perry"),
    base + named("Mead") + named("Stout"),
    [">Mead", "<Perry", ">Stout"],
    base + named("Mead") + named("Perry") + named("Stout"),
  ],
  [
    "an edited entity that others have deleted, with another in its place",
    ale("Mine") + port,
    named("Mead").slice(1) + port,
    [">Mead", "!Ale"],
    named("Mead").slice(1) + ale("Mine") + port,
  ],
  [
    "an entity renamed by one and edited by the other",
    ale("Ale", "PaleAle") + port,
    ale("Theirs") + port,
    ["<Ale", ">Ale"],
    ale("Theirs", "PaleAle") + port,
  ],
  [
    "an entity that each has renamed",
    ale("Ale", "Mine") + port,
    ale("Ale", "Theirs") + port,
    ["!Ale"],
    ale("Ale", "Mine") + port,
  ],
  [
    "a blank line in place of one that others delete",
    base.replace(/ +rdfs:label.*/, ""),
    base.replace(/ +rdfs:label.*\n/, ""),
    ["!Ale"],
    base.replace(/ +rdfs:label.*/, ""),
  ],
])("with %s nobody's edit is lost", (_, mine, latest, places, merged) => {
  const comparison = compareSources(base, mine, latest)
  const marks = { me: "<", others: ">", both: "!" }
  const found = comparison.differences.map(({ about, changedBy }) => marks[changedBy] + about)
  expect.soft(found).toEqual(places)
  // Where both have changed a place, mine wins: "Mine" against "Theirs" keeps "Mine", while Mead
  // still comes in from the others. An edit that both made alike counts as the others', and either
  // choice gives the same lines.
  expect.soft(mergeSources(comparison, difference => difference.changedBy !== "others")).toBe(merged)
  expect.soft(mergeSources(comparison, () => false)).toBe(latest)
  expect.soft(mergeSources(comparison, () => true)).toBe(mine)
})

test("entities are told apart in every layout, also where no blank lines stand between them", () => {
  const texts = [
    (parts: readonly string[]) =>
      `<rdf:RDF>\n${parts
        .map(
          part =>
            `  <owl:Class rdf:about="#${part[0]}">\n    <rdfs:label>${part[0]}</rdfs:label>\n    <p>${part}</p>\n  </owl:Class>\n`,
        )
        .join("")}</rdf:RDF>\n`,
    (parts: readonly string[]) =>
      parts.map(part => `[Term]\nid: ${part[0]}\nname: ${part[0]}\ndef: ${part}\n`).join("\n"),
    (parts: readonly string[]) =>
      `Ontology(\n${parts.map(part => `\nDeclaration(Class(${part[0]}))\nSubClassOf(${part[0]} ${part})\n`).join("")})\n`,
  ]
  for (const write of texts) {
    const comparison = compareSources(
      write(["a1", "b1"]),
      write(["a2", "b1", "c1"]),
      write(["a3", "d1", "b1"]),
    )
    // Both edit a, into a2 and a3. Then d comes before c because differences follow the base: d
    // was put before b, c after it.
    expect(comparison.differences.map(({ about }) => about)).toEqual(["a", "d", "c"])
    expect(mergeSources(comparison, ({ changedBy }) => changedBy !== "others")).toBe(
      write(["a2", "d1", "b1", "c1"]),
    )
  }
})

test.each([
  ["turtle", (text: string) => `:Ale a owl:Class ;\n  rdfs:label "Ale" ;\n  rdfs:comment """${text}""" .\n`],
  [
    "RDF/XML",
    (text: string) =>
      `<rdf:RDF>\n\n  <Class rdf:about="#Ale">\n    <rdfs:comment>${text}</rdfs:comment>\n  </Class>\n\n</rdf:RDF>\n`,
  ],
])("the paragraphs of a text belong to its entity in %s", (_, write) => {
  const base = write("Pale.\n\nOften bitter.")
  const { differences } = compareSources(base, write("Pale.\n\nBitter."), write("Pale.\n\nNever bitter."))
  expect(differences.map(({ about, changedBy }) => [about, changedBy])).toEqual([["Ale", "both"]])
  const head = compareSources(`<?xml?>\n${base}`, `<?xml version="1.0"?>\n${base}`, `<?xml?>\n${base}`)
  expect(head.differences).toMatchObject([{ start: 0, changedBy: "me" }])
})

test("a large text with a few edits is compared quickly", () => {
  const classes = Array.from({ length: 50_000 }, (_, number) => named(`C${number}`))
  const text = (each: readonly string[]) => each.join("")
  // Each class has a text of its own, so unchanged ones pair up singly. The removal comes last and
  // shifts no index used before it.
  const { differences } = compareSources(
    text(classes),
    text(classes.with(250, named("C250").replace("Beer", "Ale")).toSpliced(40_000, 1)),
    text(classes.with(20_000, named("C20000").replace("Beer", "Wine"))),
  )
  expect(differences.map(({ about, changedBy }) => [about, changedBy])).toEqual([
    ["C250", "me"],
    ["C20000", "others"],
    ["C40000", "me"],
  ])
})

test("where only what repeats is the same, a comparison takes no longer for each line of a large text", () => {
  const compare = (size: number) => {
    // Only the "a" lines repeat between the versions. Pairing each "<a>" with each other would
    // make 100 million pairs at a size of 10,000; gapsBetween stops collecting at about a million,
    // which may coarsen differences but must not spoil the merge.
    const text = (name: string) =>
      Array.from({ length: size }, (_, number) => `  <a>\n    <b>${name}${number}</b>\n  </a>`).join("\n")
    const comparison = compareSources(text("Old"), text("New"), text("Old"))
    expect(mergeSources(comparison, () => true)).toBe(text("New"))
  }
  expect(growth(compare, 10_000)).toBeLessThan(10)
})

test("a place is called by its own entity where no blank lines stand between them", () => {
  const text = (...names: string[]) =>
    ["Food", ...names].map(name => `:${name} a owl:Class ; rdfs:label "${name}!" .`).join("\n")
  // Ale is gone from the latest text, so its title comes from the base line; Cider has no base
  // line and is named from the added one.
  const { differences } = compareSources(text("Ale", "Beer"), text("Ale", "Beer", "Cider"), text("Beer"))
  expect(differences.map(({ about }) => about)).toEqual(["Ale!", "Cider!"])
})
