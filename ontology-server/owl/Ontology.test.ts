/*
 * Checks a set of axioms through its public calls, comparing whole axioms and entity names rather
 * than node numbers. Every test builds its own ontology with `Ontology.of`, so none depends on
 * another; they share only helpers and the constant `hasCat`. The first four cover identity,
 * order, lookup and use counts. The last two cover packed copies: which state they hold, and that
 * both sides can grow afterwards.
 */
import { expect, test } from "vitest"
import type { Axiom } from "./axioms.ts"
import { Ontology, packInSlices } from "./Ontology.ts"
import { rdfs, xsd } from "./vocabulary.ts"

const x = (name: string) => `http://x.org/#${name}`
/**
 * Names stand at several depths here: Cat directly in a field, Pet inside the intersection, Fish
 * inside a restriction within it. Lookups and use counts must therefore go through nested nodes.
 */
const hasCat: Axiom = {
  type: "SubClassOf",
  subClass: x("Cat"),
  superClass: {
    type: "ObjectIntersectionOf",
    operands: [
      x("Pet"),
      { type: "ObjectSomeValuesFrom", property: x("eats"), filler: x("Fish") },
      { type: "DataMaxCardinality", cardinality: 9, property: x("lives"), filler: xsd("integer") },
    ],
  },
}

test("gives back what was added, once, and in the order of the first adding after an undo", () => {
  const axioms: Axiom[] = [
    { type: "Prefix", prefix: "", namespace: x("") },
    hasCat,
    {
      type: "AnnotationAssertion",
      property: rdfs("label"),
      subject: x("Cat"),
      value: { value: "Gato", language: "pt" },
    },
    {
      type: "ClassAssertion",
      class: x("Cat"),
      individual: "_:tom",
      annotations: [{ property: rdfs("comment"), value: { value: "1", datatype: xsd("integer") } }],
    },
  ]
  const ontology = Ontology.of([...axioms, hasCat])
  expect([...ontology.axioms()]).toEqual(axioms)
  // The second removal finds the axiom no longer stated and is filtered out, so the way back holds
  // it once.
  const edit = ontology.apply({ added: [], removed: [hasCat, hasCat] })
  expect(edit.removed).toEqual([hasCat])
  expect(ontology.has(hasCat)).toBe(false)
  // A removed axiom keeps the mark `FORMER`, so adding it again does not call `putLast` and it
  // returns to second place.
  ontology.apply({ added: edit.removed, removed: edit.added })
  expect([...new Ontology(structuredClone(ontology.pack(true))).axioms()]).toEqual(axioms)
})

test("order within a set does not count, within a chain it does", () => {
  const ontology = Ontology.of([
    { type: "DisjointClasses", classes: [x("A"), x("B"), x("C")] },
    { type: "SubPropertyChainOf", chain: [x("p"), x("q")], superProperty: x("r") },
  ])
  expect(ontology.has({ type: "DisjointClasses", classes: [x("C"), x("B"), x("A")] })).toBe(true)
  expect(ontology.has({ type: "DisjointClasses", classes: [x("A"), x("B")] })).toBe(false)
  expect(ontology.has({ type: "SubPropertyChainOf", chain: [x("q"), x("p")], superProperty: x("r") })).toBe(
    false,
  )
})

test("finds axioms by what they name, and by the field in which it stands", () => {
  const plain: Axiom = { type: "SubClassOf", subClass: x("Kitten"), superClass: x("Cat") }
  const annotated: Axiom = { ...plain, annotations: [{ property: x("by"), value: x("Fish") }] }
  const twins: Axiom = { type: "EquivalentClasses", classes: [x("Cat"), x("Feline")] }
  // `plain` itself is never stated; its node exists only as the first operand of `annotated`,
  // which is how `variants` gets there.
  const ontology = Ontology.of([hasCat, annotated, twins])
  expect(ontology.naming(x("Fish"))).toEqual([hasCat, annotated])
  expect(ontology.find("SubClassOf", "superClass", x("Cat"))).toEqual([annotated])
  expect(ontology.find("SubClassOf", "subClass", x("Cat"))).toEqual([hasCat])
  expect(ontology.find("EquivalentClasses", "classes", x("Feline"))).toEqual([twins])
  expect(ontology.variants(plain)).toEqual([annotated])
  expect(ontology.find("SubClassOf", "superClass", x("Unheard"))).toEqual([])
})

test("an entity is what the axioms use it as, until the last of them goes", () => {
  const declaration: Axiom = { type: "Declaration", kind: "Class", entity: x("Fish") }
  const ontology = Ontology.of([
    hasCat,
    declaration,
    { type: "ClassAssertion", class: x("Cat"), individual: "_:tom" },
  ])
  expect([...ontology.entities("Class")]).toEqual([x("Cat"), x("Pet"), x("Fish")])
  expect([...ontology.entities("Datatype")]).toEqual([xsd("integer")])
  expect([...ontology.entities("NamedIndividual")]).toEqual([])
  ontology.remove(hasCat)
  // Fish had two uses, the filler and the declaration, and keeps one; Cat keeps that of the class
  // assertion; Pet falls from 1 to 0.
  expect([...ontology.entities("Class")]).toEqual([x("Cat"), x("Fish")])
  ontology.remove(declaration)
  expect(ontology.kindsOf(x("Fish"))).toEqual([])
  expect(ontology.count("Declaration")).toBe(0)
})

test("a copy for a thread that is made while others edit has one state", async () => {
  const ontology = Ontology.of()
  const add = (number: number) =>
    ontology.add({ type: "Declaration", kind: "Class", entity: `http://x.org/C${number}` })
  // With seven counters per name this makes about 2.1 million numbers, more than two slices of a
  // million, so timers can run during the copying.
  for (let number = 0; number < 300_000; number++) add(number)
  let [next, size] = [300_000, 0]
  // At most three edits can spoil at most three of the five tries, so a copy in slices still
  // succeeds.
  const edits = setInterval(() => next < 300_003 && add(next++))
  const packed = await packInSlices(ontology, () => {
    size = ontology.size
  })
  clearInterval(edits)
  const copy = new Ontology(packed)
  // No timer runs between `begin` and this line, so the original's fingerprint still belongs to
  // the packed state.
  expect([copy.size, copy.fingerprint]).toEqual([size, ontology.fingerprint])
  expect([...copy.entities("Class")]).toHaveLength(size)
})

test.each([
  ["at once", async (ontology: Ontology) => ontology.pack(false)],
  ["in slices", (ontology: Ontology) => packInSlices(ontology, () => {})],
])("whoever adds to a copy that was made %s takes nothing from those who go on", async (_, pack) => {
  const ontology = Ontology.of([hasCat])
  const copy = new Ontology(await pack(ontology))
  const named = (name: string): Axiom[] =>
    Array.from({ length: 50 }, (_, number) => ({
      type: "SubClassOf",
      subClass: x(`${name}${number}`),
      superClass: { type: "ObjectUnionOf", operands: [x("Cat"), x(`${name}s${number}`)] },
    }))
  const [own, others] = [named("Dog"), named("Bird")]
  // Taking turns gives new nodes in both tables the same numbers, so a write into memory still
  // shared would show up as a wrong or lost axiom.
  for (const [index, axiom] of own.entries()) {
    ontology.add(axiom)
    copy.add(others[index]!)
  }
  expect([...ontology.axioms()]).toEqual([hasCat, ...own])
  expect([...copy.axioms()]).toEqual([hasCat, ...others])
  // `has` goes through the hash tables, which listing the axioms does not touch.
  expect(own.every(axiom => ontology.has(axiom))).toBe(true)
})
