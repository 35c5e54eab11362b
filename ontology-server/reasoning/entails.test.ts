import { expect, test } from "vitest"
import { isLogicalAxiom, type OwlAxiom } from "../owl/axioms.ts"
import { readFunctional } from "../owl/readFunctional.ts"
import { canDecide, entails, outside } from "./entails.ts"

const read = (axioms: string): OwlAxiom[] =>
  [...readFunctional(`Prefix(:=<x:>) Ontology(${axioms})`).axioms()].filter(isLogicalAxiom)

test.each([
  // Classes
  [
    "EquivalentClasses(:C ObjectIntersectionOf(:A :B)) SubClassOf(:D :A) SubClassOf(:D :B)",
    "SubClassOf(:D :C)",
  ],
  [
    "SubClassOf(:A ObjectSomeValuesFrom(:r :B)) SubClassOf(:B :C)",
    "SubClassOf(:A ObjectSomeValuesFrom(:r :C))",
  ],
  ["SubClassOf(ObjectUnionOf(:A :B) :C)", "SubClassOf(:B :C)"],
  ["DisjointClasses(:Woman :Man) ClassAssertion(:Man :a)", "ClassAssertion(ObjectComplementOf(:Woman) :a)"],
  ["SubClassOf(:A :B)", "SubClassOf(:A ObjectUnionOf(:B :C))"],
  ["SubClassOf(:A ObjectUnionOf())", "SubClassOf(:A owl:Nothing)"],
  ["SubClassOf(:A ObjectOneOf())", "SubClassOf(:A owl:Nothing)"],
  ["DisjointClasses(:A :B) SubClassOf(:C :A) SubClassOf(:C :B)", "SubClassOf(:C owl:Nothing)"],
  [
    "DisjointClasses(:A :B :C :D :E :F :G :H :I :J) SubClassOf(:X :F) SubClassOf(:X :J)",
    "SubClassOf(:X owl:Nothing)",
  ],
  ["SubClassOf(:A ObjectSomeValuesFrom(:r :B)) SubClassOf(:B owl:Nothing)", "SubClassOf(:A owl:Nothing)"],
  // Properties
  [
    "TransitiveObjectProperty(:r) SubClassOf(:A ObjectSomeValuesFrom(:r :B)) SubClassOf(:B ObjectSomeValuesFrom(:r :C))",
    "SubClassOf(:A ObjectSomeValuesFrom(:r :C))",
  ],
  [
    "SubObjectPropertyOf(ObjectPropertyChain(:r :s) :r) SubClassOf(:A ObjectSomeValuesFrom(:r ObjectSomeValuesFrom(:s ObjectSomeValuesFrom(:s :B))))",
    "SubClassOf(:A ObjectSomeValuesFrom(:r :B))",
  ],
  ["SubObjectPropertyOf(:r :s) ObjectPropertyRange(:s :B)", "ObjectPropertyRange(:r :B)"],
  ["SubObjectPropertyOf(:r :s) SubObjectPropertyOf(:s :t)", "SubObjectPropertyOf(:r :t)"],
  [
    "FunctionalObjectProperty(:r) InverseObjectProperties(:r :s) ReflexiveObjectProperty(:s)",
    "SubObjectPropertyOf(:s :r)",
  ],
  ["InverseObjectProperties(:r :s) SymmetricObjectProperty(:s)", "EquivalentObjectProperties(:r :s)"],
  ["ReflexiveObjectProperty(:r) SubClassOf(ObjectSomeValuesFrom(:r :A) :B)", "SubClassOf(:A :B)"],
  // "Only", inverses and "at most one"
  [
    "SubClassOf(:A ObjectSomeValuesFrom(:r :B)) SubClassOf(:A ObjectAllValuesFrom(:r :C)) DisjointClasses(:B :C)",
    "SubClassOf(:A owl:Nothing)",
  ],
  [
    "SubClassOf(:A ObjectSomeValuesFrom(:r :B)) SubClassOf(ObjectSomeValuesFrom(ObjectInverseOf(:r) :A) :C) SubClassOf(ObjectSomeValuesFrom(:r :C) :D)",
    "SubClassOf(:A :D)",
  ],
  [
    "FunctionalObjectProperty(:r) SubClassOf(:A ObjectSomeValuesFrom(:r :B)) SubClassOf(:A ObjectSomeValuesFrom(:r :C))",
    "SubClassOf(:A ObjectSomeValuesFrom(:r ObjectIntersectionOf(:B :C)))",
  ],
  [
    "SubClassOf(:A ObjectMaxCardinality(1 :r :B)) SubClassOf(:A ObjectSomeValuesFrom(:r ObjectIntersectionOf(:B :C))) SubClassOf(:A ObjectSomeValuesFrom(:r ObjectIntersectionOf(:B :D)))",
    "SubClassOf(:A ObjectSomeValuesFrom(:r ObjectIntersectionOf(:C :D)))",
  ],
  [
    "SubClassOf(:A ObjectSomeValuesFrom(:r :B)) SubClassOf(:B ObjectMaxCardinality(1 ObjectInverseOf(:r) :D)) SubClassOf(:B ObjectSomeValuesFrom(ObjectInverseOf(:r) :B)) SubClassOf(:B ObjectAllValuesFrom(:r :C)) SubClassOf(:C ObjectAllValuesFrom(ObjectInverseOf(:r) :D))",
    "SubClassOf(:A :B)",
  ],
  // Individuals
  [
    "InverseFunctionalObjectProperty(:r) SubClassOf(:A ObjectHasValue(:r :a)) SubClassOf(:A ObjectSomeValuesFrom(:s :A)) ReflexiveObjectProperty(:t)",
    "SubClassOf(:A ObjectIntersectionOf(ObjectHasSelf(:s) ObjectHasSelf(:t)))",
  ],
  [
    "DisjointObjectProperties(:r :s) InverseFunctionalObjectProperty(:r) SymmetricObjectProperty(:s) SubClassOf(:A ObjectSomeValuesFrom(:r ObjectSomeValuesFrom(:s :A))) SubClassOf(:A ObjectHasValue(:r :a))",
    "SubClassOf(:A owl:Nothing)",
  ],
  [
    "FunctionalObjectProperty(:r) ObjectPropertyAssertion(:r :a :b) ObjectPropertyAssertion(:r :a :c)",
    "SameIndividual(:b :c)",
  ],
  [
    "InverseFunctionalObjectProperty(:r) SubClassOf(:A ObjectHasValue(:r :a)) ClassAssertion(:A :b) ClassAssertion(:A :c) ClassAssertion(:B :b)",
    "ClassAssertion(:B :c)",
  ],
  ["ClassAssertion(:A :a) ClassAssertion(:B :b) DisjointClasses(:A :B)", "DifferentIndividuals(:a :b)"],
  [
    'HasKey(:A (:r) (:n)) ClassAssertion(:A :a) ClassAssertion(:A :b) ObjectPropertyAssertion(:r :a :c) ObjectPropertyAssertion(:r :b :d) SameIndividual(:c :d) DataPropertyAssertion(:n :a "7"^^xsd:int) DataPropertyAssertion(:n :b "7"^^xsd:long)',
    "SameIndividual(:a :b)",
  ],
  // What only holds because the class has members: then :a belongs to :B, and whatever has it does, too.
  [
    "SubClassOf(:A ObjectSomeValuesFrom(:r ObjectIntersectionOf(:B ObjectOneOf(:a)))) SubClassOf(:A ObjectHasValue(:s :a))",
    "SubClassOf(:A ObjectSomeValuesFrom(:s :B))",
  ],
  // Data values
  [
    'EquivalentClasses(:Adult DataSomeValuesFrom(:age DatatypeRestriction(xsd:integer xsd:minInclusive "18"^^xsd:integer))) DataPropertyAssertion(:age :ann "18.0"^^xsd:decimal)',
    "ClassAssertion(:Adult :ann)",
  ],
  [
    'SubClassOf(:A DataHasValue(:age "5"^^xsd:int)) DataPropertyRange(:age xsd:string)',
    "SubClassOf(:A owl:Nothing)",
  ],
  [
    'FunctionalDataProperty(:age) SubClassOf(:A DataHasValue(:age "5"^^xsd:int)) SubClassOf(:A DataHasValue(:age "6"^^xsd:int))',
    "SubClassOf(:A owl:Nothing)",
  ],
  ["DataPropertyRange(:age xsd:byte)", "DataPropertyRange(:age xsd:decimal)"],
  [
    'DataPropertyRange(:age xsd:integer) SubClassOf(:A DataSomeValuesFrom(:age DatatypeRestriction(xsd:decimal xsd:minExclusive "4.5"^^xsd:decimal xsd:maxExclusive "5.5"^^xsd:decimal)))',
    'SubClassOf(:A DataHasValue(:age "5"^^xsd:integer))',
  ],
  ["ClassAssertion(:A :a) SubClassOf(:A owl:Nothing)", "SubClassOf(owl:Thing owl:Nothing)"],
])("%s makes %s true", (axioms, statement) => {
  const [asked] = read(statement)
  expect(outside(read(axioms))).toEqual([])
  expect(canDecide(asked!)).toBe(true)
  expect(entails(read(axioms), asked!)).toBe(true)
  // And no axiom is there for nothing.
  const all = read(axioms)
  for (const axiom of all)
    expect(
      entails(
        all.filter(other => other !== axiom),
        asked!,
      ),
      JSON.stringify(axiom),
    ).toBe(false)
})

test("at most a thousand million is no condition", () => {
  expect(outside(read("SubClassOf(:A ObjectMaxCardinality(1000000000 :r))"))).toEqual([])
})

test.each([
  "SubClassOf(:A ObjectUnionOf(:B :C))",
  "SubClassOf(:A ObjectMaxCardinality(999999 :r))",
  "SubClassOf(ObjectAllValuesFrom(:r :A) :B)",
  "SubClassOf(ObjectComplementOf(:A) :B)",
  "SubClassOf(:A ObjectSomeValuesFrom(:r ObjectOneOf(:a :b)))",
  "SubClassOf(:A ObjectMaxCardinality(2 :r))",
  "HasKey(:A () ())",
  'SubClassOf(ObjectUnionOf(DataHasValue(:p "true"^^xsd:boolean) DataHasValue(:p "false"^^xsd:boolean)) :A)',
])("%s lies outside", axiom => {
  expect(outside(read(axiom))).toEqual(read(axiom))
})
