/*
 * Tests the search for justifications against a brute-force answer on small random ontologies,
 * then on hand-written cases. Axioms and statements go in as text, are parsed by `axiomsIn`, and
 * the justifications found are written back as sorted text, so the order in which the search finds
 * them plays no role. No `askKonclude` is passed, so the built-in engine alone decides.
 */
import { expect, test } from "vitest"
import type { OwlAxiom } from "../owl/axioms.ts"
import { Ontology } from "../owl/Ontology.ts"
import { functionalWriter } from "../owl/writeFunctional.ts"
import { entails } from "../reasoning/entails.ts"
import { extractModule } from "../reasoning/extractModule.ts"
import { namesIn } from "../reasoning/namesIn.ts"
import { axiomsIn } from "../testAxioms.ts"
import { testSeeds } from "../testSeeds.ts"
import { findExplanation } from "./findExplanation.ts"

const writer = functionalWriter({ shorten: iri => `:${iri.split("#")[1]}` })

/** The justifications of a statement as texts, in alphabetical order. */
async function explain(axioms: readonly OwlAxiom[], text: string, isLaconic = false): Promise<string[][]> {
  const [statement] = axiomsIn(text)
  // The search sees the extracted module only, while the expected sets come from all axioms, so a
  // module that lost a needed axiom would fail the comparison too.
  const module = extractModule([Ontology.of(axioms)], namesIn(statement!))
  const { justifications } = await findExplanation(module, {
    statement: statement!,
    isLaconic,
    mostJustifications: 99,
  })
  return sorted(justifications)
}

function sorted(justifications: readonly (readonly OwlAxiom[])[]): string[][] {
  // `map` makes new arrays, so sorting leaves the given justifications untouched. The axioms are
  // sorted inside each one first because the outer order compares their joined texts.
  return justifications
    .map(axioms => axioms.map(axiom => writer.axiom(axiom)).sort())
    .sort((one, other) => (`${one}` < `${other}` ? -1 : 1))
}

test.each(testSeeds([7]))(
  "over random ontologies: exactly the sets of axioms of which every one is needed (%s)",
  async seed => {
    const random = randomNumbers(seed)
    // The texts are all built before one is picked, so each of them uses up random numbers. Adding
    // a choice anywhere changes the ontologies that follow from a seed.
    const pick = (...texts: readonly string[]) => texts[random(texts.length)]!
    const name = () => pick(":A", ":B", ":C", ":D")
    const part = () =>
      pick(
        name(),
        name(),
        `ObjectSomeValuesFrom(${pick(":r", ":s")} ${name()})`,
        `ObjectIntersectionOf(${name()} ${name()})`,
      )
    const axiom = () =>
      pick(
        `SubClassOf(${part()} ${part()})`,
        `SubClassOf(${part()} ${part()})`,
        `EquivalentClasses(${name()} ${part()})`,
        `DisjointClasses(${name()} ${name()})`,
        "SubObjectPropertyOf(:r :s)",
        "TransitiveObjectProperty(:s)",
        `ObjectPropertyDomain(:s ${name()})`,
        `ClassAssertion(${name()} :a)`,
        "ObjectPropertyAssertion(:r :a :b)",
      )
    let explained = 0
    for (let round = 0; round < 150; round++) {
      // Seven axioms have 2 ** 7 = 128 subsets, and each is put to `entails` in every round; one
      // axiom more would double that.
      const axioms = axiomsIn(Array.from({ length: 7 }, axiom).join("\n"))
      const text = pick(
        `SubClassOf(${name()} ${name()})`,
        `SubClassOf(${name()} owl:Nothing)`,
        `ClassAssertion(${name()} :a)`,
      )
      const [statement] = axiomsIn(text)
      const parts = subsets(axioms).filter(part => entails(part, statement!))
      // Drops a set when a smaller one inside it suffices: of {1}, {1, 2} and {2, 3}, the first
      // and the last stay.
      const minimal = parts.filter(
        part => !parts.some(other => other.length < part.length && other.every(each => part.includes(each))),
      )
      expect(
        await explain(axioms, text),
        `${axioms.map(each => writer.axiom(each)).join("\n")}\n${text}`,
      ).toEqual(sorted(minimal))
      // A statement that follows from no axioms has the empty set as its one justification and is
      // not counted. The count keeps the test from passing on rounds with nothing to explain.
      if (minimal.length > 0 && minimal[0]!.length > 0) explained++
    }
    expect(explained).toBeGreaterThan(10)
  },
)

test("an axiom counts, too, when only a later one makes it matter", async () => {
  // Each :A has an :r-successor in :A, and whatever points to that successor by :r is in :B, so
  // the first :A is in :B.
  const stated = [
    "SubClassOf(:A ObjectAllValuesFrom(ObjectInverseOf(:r) :B))",
    "SubClassOf(:A ObjectSomeValuesFrom(:r :A))",
  ]
  expect(await explain(axiomsIn(stated.join("\n")), "SubClassOf(:A :B)")).toEqual([stated])
})

test("laconic justifications hold only the parts of axioms that play a role", async () => {
  const menu = axiomsIn(`
    SubClassOf(:Margherita ObjectIntersectionOf(:Pizza :Cheap ObjectSomeValuesFrom(:has ObjectIntersectionOf(:Cheese :Soft))))
    EquivalentClasses(:Pizza :Pie) DisjointClasses(:Pie :Soup :Salad) SubClassOf(:Stew :Soup)`)
  expect(await explain(menu, "DisjointClasses(:Margherita :Stew)", true)).toEqual([
    [
      "DisjointClasses(:Pie :Soup)",
      "SubClassOf(:Margherita :Pizza)",
      "SubClassOf(:Pizza :Pie)",
      "SubClassOf(:Stew :Soup)",
    ],
  ])
  expect(await explain(menu, "SubClassOf(:Margherita ObjectSomeValuesFrom(:has :Cheese))", true)).toEqual([
    ["SubClassOf(:Margherita ObjectSomeValuesFrom(:has :Cheese))"],
  ])
})

/**
 * The bits of `chosen` tell which axioms are in: 5 is binary 101 and takes places 0 and 2, while 0
 * gives the empty set.
 */
function subsets(axioms: readonly OwlAxiom[]): OwlAxiom[][] {
  return Array.from({ length: 2 ** axioms.length }, (_, chosen) =>
    axioms.filter((_, place) => chosen & (1 << place)),
  )
}

/** The same numbers at every run. */
function randomNumbers(seed: number): (below: number) => number {
  let state = seed
  return below => {
    // `Math.imul` keeps the low 32 bits exact where a plain product would be rounded. The mask
    // keeps the state from being negative, so the remainder below lies between 0 and `below` - 1.
    state = (Math.imul(state, 1_103_515_245) + 12_345) & 0x7fffffff
    return (state >> 8) % below
  }
}
