/*
 * Checks which axiom types are reported as left out once they could settle whether :rex is a cat
 * or a dog; the list stays empty while they cannot.
 */
import { expect, onTestFinished, test } from "vitest"
import { Ontology } from "../owl/Ontology.ts"
import { axiomsIn } from "../testAxioms.ts"
import { Konclude } from "./Konclude.ts"
import { OwnEngine } from "./OwnEngine.ts"
import { ReasonedOntology } from "./ReasonedOntology.ts"

/** Rex can be no cat because of something else, so he is a dog. */
const either = "ClassAssertion(ObjectUnionOf(:Cat :Dog) :rex) SubClassOf(:Dog :Loud)"

/**
 * Any other shortfall comes back as its bare reason, so it fails the comparison too.
 */
async function leftOutOf(text: string) {
  const ontology = Ontology.of(axiomsIn(`${either} ${text}`))
  const tools = { newEngine: () => new OwnEngine(), konclude: Konclude.find() }
  const reasoned = new ReasonedOntology({ ontology, imports: [], missingImports: [] }, tools, {})
  onTestFinished(() => reasoned.clear())
  const { shortfalls } = await reasoned.reason("HERMIT", new AbortController().signal)
  return shortfalls.flatMap(each =>
    each.reason === "leftOut" ? each.axioms.map(({ type }) => type) : [each.reason],
  )
}

test.skipIf(!Konclude.find())("what Konclude overlooks is left out, where it may matter", async () => {
  // As a cat, :rex would share a key with :tom, so be him and loud; dogs are loud anyway.
  const key = `SubClassOf(:Cat :Pet) HasKey(:Pet () (:chip)) ClassAssertion(:Pet :tom) ClassAssertion(:Loud :tom)
    DataPropertyAssertion(:chip :rex "1") DataPropertyAssertion(:chip :tom "1")`
  expect(await leftOutOf(key)).toEqual(["HasKey"])
  // Cats are named "Rex", but that value is already his breed, so he is no cat.
  const disjoint = `SubClassOf(:Cat DataHasValue(:name "Rex")) DataPropertyAssertion(:breed :rex "Rex")
    DisjointDataProperties(:name :breed)`
  expect(await leftOutOf(disjoint)).toEqual(["DisjointDataProperties"])
  const range = "DataPropertyRange(:born xsd:date) SubDataPropertyOf(:seen :born)"
  expect(await leftOutOf(range)).toEqual([])
  // A cat's :seen value would be an integer and, through :born, a date: impossible.
  expect(await leftOutOf(`${range} SubClassOf(:Cat DataSomeValuesFrom(:seen xsd:integer))`)).toEqual([
    "DataPropertyRange",
  ])
  const births = `DataPropertyAssertion(:born :rex "2020-01-01"^^xsd:date) DataPropertyAssertion(:born :tom "2021-01-01"^^xsd:date)`
  expect(await leftOutOf(births)).toEqual([])
  // As a cat he would be :tom, with two birth dates where one is allowed.
  expect(
    await leftOutOf(`${births} FunctionalDataProperty(:born) SubClassOf(:Cat ObjectOneOf(:tom))`),
  ).toEqual(["DataPropertyAssertion", "DataPropertyAssertion"])
})
