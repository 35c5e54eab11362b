/*
 * Checks which types of axioms are reported as overlooked, for small ontologies that all share one
 * "either … or" about Rex. Most cases make the cat side matter through data values; the others
 * show that the same kinds of axioms are not reported where nothing else restricts the property.
 */
import { expect, test } from "vitest"
import { axiomsIn } from "../../testAxioms.ts"
import { outside } from "../entails.ts"
import { unknownToKonclude } from "./unknownToKonclude.ts"

/** Rex can be no cat because of something else, so he is a dog. */
const either = "ClassAssertion(ObjectUnionOf(:Cat :Dog) :rex) SubClassOf(:Dog :Loud)"

function leftOutOf(text: string) {
  const axioms = axiomsIn(`${either} ${text}`)
  return unknownToKonclude(outside(axioms), axioms).map(({ type }) => type)
}

test("what Konclude overlooks is left out, where it may matter", () => {
  // As a cat Rex would be a pet with the chip of Tom, hence Tom, who is loud. Dogs are loud too,
  // so he is loud either way.
  const key = `SubClassOf(:Cat :Pet) HasKey(:Pet () (:chip)) ClassAssertion(:Pet :tom) ClassAssertion(:Loud :tom)
    DataPropertyAssertion(:chip :rex "1") DataPropertyAssertion(:chip :tom "1")`
  expect(leftOutOf(key)).toEqual(["HasKey"])
  // As a cat he would have the value "Rex" for two disjoint properties.
  const disjoint = `SubClassOf(:Cat DataHasValue(:name "Rex")) DataPropertyAssertion(:breed :rex "Rex")
    DisjointDataProperties(:name :breed)`
  expect(leftOutOf(disjoint)).toEqual(["DisjointDataProperties"])
  expect(leftOutOf('DataPropertyAssertion(:age :rex "old"^^xsd:integer)')).toEqual(["DataPropertyAssertion"])
  const range = "DataPropertyRange(:born xsd:date) SubDataPropertyOf(:seen :born)"
  expect(leftOutOf(range)).toEqual([])
  // The restriction is on :seen, but the range is on :born above it, so this needs the step
  // through the hierarchy.
  expect(leftOutOf(`${range} SubClassOf(:Cat DataSomeValuesFrom(:seen xsd:integer))`)).toEqual([
    "DataPropertyRange",
  ])
  const births = `DataPropertyAssertion(:born :rex "2020-01-01"^^xsd:date) DataPropertyAssertion(:born :tom "2021-01-01"^^xsd:date)`
  expect(leftOutOf(births)).toEqual([])
  // If Rex were Tom, he would have two values for a functional property.
  expect(leftOutOf(`${births} FunctionalDataProperty(:born) SubClassOf(:Cat ObjectOneOf(:tom))`)).toEqual([
    "DataPropertyAssertion",
    "DataPropertyAssertion",
  ])
})
