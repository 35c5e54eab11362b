/*
 * Checks the worlds imagined from small ontologies against what follows from them. Axioms written
 * as text are joined with declarations of a fixed vocabulary, and each side that can be imagined
 * gives one world. A world may claim too much but must not miss a conclusion, so whatever it rules
 * out is taken not to follow. The limit on work outlives a single call, so the test that lowers it
 * has to restore it.
 */
import { expect, onTestFinished, test } from "vitest"
import type { Axiom, OwlAxiom } from "../owl/axioms.ts"
import { Ontology } from "../owl/Ontology.ts"
import { owl } from "../owl/vocabulary.ts"
import { axiomsIn } from "../testAxioms.ts"
import { testSeeds } from "../testSeeds.ts"
import { entails } from "./entails.ts"
import { imagineWorld } from "./imagineWorld.ts"
import { Possibilities } from "./Possibilities.ts"
import { sides } from "./rules/Concepts.ts"
import { disjunctiveAxioms, randomAxioms } from "./testRandomAxioms.ts"
import { listenFor } from "./worlds/enough.ts"

const classes = ["A", "B", "C", "D", "E"].map(name => `http://x#${name}`)
const individuals = ["a", "b", "c"].map(name => `http://x#${name}`)
const properties = ["r", "s", "t"].map(name => `http://x#${name}`)
const declarations = [
  ...classes.map(entity => ({ kind: "Class" as const, entity })),
  ...individuals.map(entity => ({ kind: "NamedIndividual" as const, entity })),
  ...properties.map(entity => ({ kind: "ObjectProperty" as const, entity })),
].map((entity): Axiom => ({ type: "Declaration", ...entity }))

/**
 * Five classes with six superclasses give 30 statements; 15 class assertions, 9 pairs of
 * properties and one equality make it 55.
 */
const statements: readonly OwlAxiom[] = [
  ...classes.flatMap(subClass =>
    [...classes, owl("Nothing")].map(superClass => ({ type: "SubClassOf" as const, subClass, superClass })),
  ),
  ...individuals.flatMap(individual =>
    classes.map(each => ({ type: "ClassAssertion" as const, class: each, individual })),
  ),
  ...properties.flatMap(subProperty =>
    properties.map(superProperty => ({ type: "SubObjectPropertyOf" as const, subProperty, superProperty })),
  ),
  { type: "SameIndividual", individuals: individuals.slice(0, 2) },
]

/**
 * A side that ends in undefined is dropped, so the result may be shorter than the list of sides,
 * or empty. The declarations bring in entities that the text does not mention.
 */
function worldsOf(text: string): readonly Possibilities[] {
  const snapshot = Ontology.of([...declarations, ...axiomsIn(text)]).snapshot()
  return sides.flatMap(side => imagineWorld([snapshot], side) ?? []).map(world => new Possibilities(world))
}

/**
 * Equality is asked in another way: a single entry from mayBeSame means that the individuals may
 * all be one.
 */
function mayFollow(world: Possibilities, statement: OwlAxiom): boolean {
  return statement.type === "SameIndividual"
    ? world.mayBeSame(statement.individuals).length === 1
    : world.mayFollow(statement)
}

test("what follows holds in every world that is imagined", () => {
  let count = 0
  for (const seed of testSeeds(40)) {
    const text = [...randomAxioms(seed, 6), ...disjunctiveAxioms(seed, 2)].join("\n")
    const worlds = worldsOf(text)
    count += worlds.length
    const following = statements.filter(statement => entails(axiomsIn(text), statement))
    for (const world of worlds)
      expect(
        following.filter(statement => !mayFollow(world, statement)),
        `seed ${seed}`,
      ).toEqual([])
  }
  // Without this the test would also pass if hardly any world came about.
  expect(count).toBeGreaterThan(40)
})

test("of a choice no side follows", () => {
  // Three different values of :r keep :a out of :B, which allows two, so :a must be in :C. Every
  // :B is an :A with at most two, hence a :D.
  const worlds =
    worldsOf(`DisjointUnion(:A :B :C) ClassAssertion(:A :a) SubClassOf(:B ObjectMaxCardinality(2 :r))
    SubClassOf(ObjectIntersectionOf(:A ObjectMaxCardinality(2 :r)) :D)
    ObjectPropertyAssertion(:r :a :a) ObjectPropertyAssertion(:r :a :b) ObjectPropertyAssertion(:r :a :c)
    DifferentIndividuals(:a :b :c)`)
  const may = (text: string) => worlds.every(world => mayFollow(world, axiomsIn(text)[0]!))
  // On an empty list "every" is true, which would make the next check pass for nothing.
  expect(worlds.length).toBeGreaterThan(0)
  expect(["ClassAssertion(:C :a)", "SubClassOf(:B :D)"].map(may)).toEqual([true, true])
  expect(["ClassAssertion(:B :a)", "ClassAssertion(:D :a)", "SubClassOf(:A :B)"].map(may)).toEqual([
    false,
    false,
    false,
  ])
})

test("a world that asks for too much work is given up", () => {
  const text = "DisjointUnion(:A :B :C) SubClassOf(:B ObjectSomeValuesFrom(:r :A))"
  expect(worldsOf(text)).toHaveLength(2)
  listenFor(undefined, 10)
  onTestFinished(() => listenFor(undefined))
  expect(worldsOf(text)).toEqual([])
})
