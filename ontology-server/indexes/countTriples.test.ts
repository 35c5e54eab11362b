/*
 * Checks the triple count against the N-Triples writer: each axiom goes into a small ontology,
 * whose written lines are compared with the sum that the header keeps. One number comes from the
 * shape of the axioms, the other from real output, so the two must change together.
 */
import { expect, test } from "vitest"
import { ontologyText } from "../owl/ontologyText.ts"
import { readFunctional } from "../owl/readFunctional.ts"
import { OntologyHeader } from "./OntologyHeader.ts"

// Two disjoint classes count 1. With four members it is 2 + 2 * 4 = 10, and the ObjectOneOf of two
// individuals among them adds 2 + 2 * 2 = 6.
test.each([
  "SubClassOf(:A ObjectIntersectionOf(:B ObjectSomeValuesFrom(ObjectInverseOf(:p) :C) ObjectComplementOf(:D)))",
  "SubClassOf(:A ObjectUnionOf(ObjectMinCardinality(2 :p) ObjectExactCardinality(1 :p :B) ObjectHasSelf(:p)))",
  'SubClassOf(:A DataAllValuesFrom(:d DatatypeRestriction(xsd:integer xsd:minInclusive "1"^^xsd:integer)))',
  'SubClassOf(:A DataMaxCardinality(1 :d DataOneOf("a" "b"@en)))',
  "EquivalentClasses(:A :B :C)",
  "DisjointClasses(:A :B)",
  "DisjointClasses(:A :B :C ObjectOneOf(:i :j))",
  "DisjointUnion(:A :B :C)",
  "HasKey(:A (:p) (:d))",
  "SubObjectPropertyOf(ObjectPropertyChain(:p :q) :r)",
  "EquivalentObjectProperties(:p :q)",
  "DisjointObjectProperties(:p :q :r)",
  "DifferentIndividuals(:i :j :k)",
  "SameIndividual(:i :j)",
  "NegativeObjectPropertyAssertion(:p :i :j)",
  "DatatypeDefinition(:t DataComplementOf(DataUnionOf(xsd:string xsd:integer)))",
  'SubClassOf(Annotation(rdfs:comment "why") Annotation(rdfs:label "x") :A :B)',
  'SubClassOf(Annotation(Annotation(rdfs:label "y") rdfs:comment "why") :A :B)',
  'DisjointClasses(Annotation(rdfs:comment "why") :A :B :C)',
  'NegativeDataPropertyAssertion(Annotation(rdfs:comment "why") :d :i "x")',
  "DLSafeRule(Body(ClassAtom(:A :i)) Head(ObjectPropertyAtom(:p :i :j)))",
])("counts the triples of %s", axiom => {
  const header = 'Annotation(rdfs:label "Test") Import(<http://x.org/other>)'
  const ontology = readFunctional(`Prefix(:=<http://x.org/#>) Ontology(<http://x.org/> ${header} ${axiom})`)
  // N-Triples has one triple to a line, starting with an IRI or a blank node, so the filter drops
  // empty lines.
  const lines = ontologyText(ontology, "ntriples")
    .split("\n")
    .filter(line => /^[<_]/.test(line))
  expect(OntologyHeader.of({ ontology }).tripleCount).toBe(lines.length)
})
