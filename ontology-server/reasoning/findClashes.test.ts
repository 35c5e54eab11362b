/*
 * Feeds small ontologies in functional syntax to findClashes, each with the same three disjoint
 * classes, and compares the classes or the individual it reports.
 */
import { expect, test } from "vitest"
import { readFunctional } from "../owl/readFunctional.ts"
import { findClashes } from "./findClashes.ts"

const clashesOf = (axioms: string) =>
  findClashes(readFunctional(`Prefix(:=<x:>) Ontology(DisjointClasses(:Cat :Dog :Bird) ${axioms})`))

// In the last case Cat and Lion are below each other, but both are reached from Cat alone, so
// neither clashes.
test.each([
  ["SubClassOf(:Kitten :Cat)", []],
  ["SubClassOf(:CatDog :Cat) SubClassOf(:CatDog :Puppy) SubClassOf(:Puppy :Dog)", ["x:CatDog"]],
  ["SubClassOf(:CatDog ObjectIntersectionOf(:Cat :Dog)) SubClassOf(:Toy :CatDog)", ["x:CatDog", "x:Toy"]],
  ["EquivalentClasses(:Hound :Dog) SubClassOf(:CatDog :Cat) SubClassOf(:CatDog :Hound)", ["x:CatDog"]],
  ["SubClassOf(:Dragon owl:Nothing)", ["x:Dragon"]],
  ["DisjointUnion(:Pet :Small :Large) SubClassOf(:Medium :Small) SubClassOf(:Medium :Large)", ["x:Medium"]],
  ["SubClassOf(:Cat :Lion) SubClassOf(:Lion :Cat)", []],
])("%s leaves no room for %j", (axioms, classes) => {
  // Order counts here: CatDog is reached before Toy, which lies below it.
  expect(clashesOf(axioms)).toEqual({ classes, isIncomplete: false })
})

test("an individual of two classes that exclude each other is named with them", () => {
  const { individual } = clashesOf(
    "ClassAssertion(:Cat :tom) SameIndividual(:tom :rex) ClassAssertion(:Dog :rex)",
  )
  // Sameness links tom and rex both ways, so both end up below Cat and Dog and either may be
  // named.
  expect(individual).toEqual({ name: expect.stringMatching(/^x:(tom|rex)$/), between: ["x:Cat", "x:Dog"] })
})
