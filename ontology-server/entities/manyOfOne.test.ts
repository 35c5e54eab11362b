/*
 * Guards against work and output that explode when a great many axioms concern one entity, or one
 * axiom has a great many members. The first test bounds how cost grows with the count, and the
 * second bounds the size of the answer.
 */
import { expect, test } from "vitest"
import { OntologyHeader } from "../indexes/OntologyHeader.ts"
import type { Axiom } from "../owl/axioms.ts"
import { Ontology } from "../owl/Ontology.ts"
import { rdfs } from "../owl/vocabulary.ts"
import { NamedOntology } from "../store/NamedOntology.ts"
import { growth } from "../testGrowth.ts"
import { annotationsOf } from "./annotationsOf.ts"
import { ancestorRows } from "./classRows.ts"
import { individualUsages } from "./usages.ts"

const x = (name: string | number) => `http://x.org/#${name}`
const many = (count: number, axiom: (number: number) => Axiom) =>
  Array.from({ length: count }, (_, number) => axiom(number))

test("a class of which very much is said keeps nobody waiting", () => {
  // The ontology is built inside the measured function, so the cost of building it counts too.
  const notes = (count: number) => {
    const property = rdfs("comment")
    const said = many(count, number => ({
      type: "AnnotationAssertion",
      property,
      subject: x("A"),
      value: { value: `${number}` },
    }))
    annotationsOf(new NamedOntology(Ontology.of(said)), x("A"))
  }
  expect(growth(notes, 40_000)).toBeLessThan(10)
  const superclasses = (count: number) => {
    const ontology = Ontology.of()
    // The header starts from an empty ontology, so that all superclasses of A reach it in a single
    // change.
    const header = OntologyHeader.of({ ontology })
    header.follow(
      ontology.apply({
        added: many(count, number => ({ type: "SubClassOf", subClass: x("A"), superClass: x(number) })),
        removed: [],
      }),
    )
  }
  expect(growth(superclasses, 10_000)).toBeLessThan(10)
})

test("thousands that stand in one axiom are told without that axiom thousands of times", async () => {
  const names = Array.from({ length: 3_000 }, (_, number) => x(number))
  const open = new NamedOntology(
    Ontology.of([
      { type: "DifferentIndividuals", individuals: names },
      { type: "EquivalentClasses", classes: names },
    ]),
  )
  const usages = await individualUsages(open, x(1))
  // The axiom of different individuals alone relates x(1) to 2,999 others.
  expect(usages.length).toBeGreaterThanOrEqual(2_999)
  // If each of some 3,000 rows repeated all 3,000 names, of at least 15 characters each, the text
  // would pass 135 million characters.
  expect(JSON.stringify(usages).length).toBeLessThan(10_000_000)
  // Equivalent classes are not above one another, so none of the 3,000 may turn up as an ancestor.
  expect(ancestorRows(open, x(1))).toEqual([])
})
