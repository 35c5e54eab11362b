import { writeFile } from "node:fs/promises"
import { join } from "node:path"
import { expect, test } from "vitest"
import type { Axiom } from "../owl/axioms.ts"
import { parseOntology } from "../owl/parseOntology.ts"
import { readOntology } from "../owl/readOntology.ts"
import { owl } from "../owl/vocabulary.ts"
import { temporaryFolder } from "../testServer.ts"
import { OpenOntology } from "./OpenOntology.ts"
import { desktopUser } from "./User.ts"

const x = (name: string) => `http://x.org/#${name}`
const prefixes = `Prefix(:=<http://x.org/#>)
Prefix(rdfs:=<http://www.w3.org/2000/01/rdf-schema#>)
Prefix(xsd:=<http://www.w3.org/2001/XMLSchema#>)`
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
  return OpenOntology.restore(file, { ...(await readOntology(Buffer.from(stored))), storedBytes: 1 })
}

function axiomsIn(text: string): Axiom[] {
  const { ontology } = parseOntology(`${prefixes}\nOntology(${text}\n)`, "functional")
  return [...ontology.axioms()].filter(({ type }) => type !== "Prefix")
}

const note = { user: desktopUser, label: "Edit", operations: [] }
const Thing = owl("Thing")

test.each([
  ["a class comes to the top", "Declaration(Class(:Wine))", ["classes"], [x("Wine"), Thing]],
  ["a class gets a superclass", "SubClassOf(:Bread :Food)", ["classes"], [x("Bread"), x("Food"), Thing]],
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
    "a general class axiom",
    "SubClassOf(ObjectSomeValuesFrom(:eats :Food) :Pizza)",
    ["header"],
    [x("Food"), x("Pizza"), x("eats")],
  ],
  ["a label", 'AnnotationAssertion(rdfs:label :Food "Food")', ["classes"], [x("Food")]],
  ["a comment", 'AnnotationAssertion(rdfs:comment :Food "Good")', [], [x("Food")]],
  [
    "something about a standard word",
    'AnnotationAssertion(:note rdfs:comment "Say more")',
    [],
    [x("note"), "http://www.w3.org/2000/01/rdf-schema#comment"],
  ],
  ["a superproperty", "SubObjectPropertyOf(:eats :likes)", ["properties"], [x("eats"), x("likes")]],
  [
    "a superproperty for annotations",
    "SubAnnotationPropertyOf(:note rdfs:comment)",
    ["annotationProperties"],
    [x("note")],
  ],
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
])("%s: the lists and entities that differ, also after undo and redo", async (_, text, lists, iris) => {
  const open = await openFood()
  const made = [await open.commit({ added: axiomsIn(text), removed: [] }, note)]
  for (const type of ["undo", "redo"] as const) {
    const entry = open.history.get(made[0]!.changeSetId)!
    const { change } = await open.step(type, entry, await open.contentOf(entry), { user: desktopUser })
    made.push(change)
  }
  const found = made.map(change => [change?.direction, change?.lists.toSorted(), change?.iris?.toSorted()])
  expect(found).toEqual([
    ["APPLY", lists, iris?.toSorted()],
    ["UNDO", lists, iris?.toSorted()],
    ["REDO", lists, iris?.toSorted()],
  ])
})
