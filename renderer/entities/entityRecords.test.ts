/*
 * Checks the functions that turn server answers into the records the editors use, without a server
 * or a screen. The inputs are deliberately uneven: numbers as text, wrapped records, blank labels
 * and missing fields. The expectations fix which value wins when the sources disagree.
 */
import { expect, test } from "vitest"
import { unwrapInnermost } from "../core/serverAnswers.ts"
import { RDFS_LABEL } from "./annotationMap.ts"
import { changeAnnotations } from "./changeAnnotations.ts"
import { type AxiomEntry, relatedIri, restrictionOf } from "./classItem.ts"
import { assertionTarget, withIndividualDetails } from "./individualItem.ts"
import { mergeEntityDetails } from "./mergeEntityDetails.ts"
import { TOP_DATA_PROPERTY } from "./propertyItem.ts"

/**
 * A complete restriction with its flag and cardinality as text; each case below changes only what
 * it is about.
 */
const axiom: AxiomEntry = {
  id: "_:ax-1",
  type: "EquivalentTo",
  isRestriction: "true",
  propertyIri: "http://x.org/p#hasTopping",
  restrictionType: "min",
  fillerIri: "http://x.org/p#Tomato",
  cardinality: "3",
}

test.each([
  ["a flag and a number written as text", axiom, { type: "objectRestriction", cardinality: 3 }],
  ["real ones", { ...axiom, isRestriction: true, cardinality: 3 }, { cardinality: 3 }],
  ["a flag that is not set", { ...axiom, isRestriction: "false" as const }, null],
  ["no filler", { ...axiom, fillerIri: "" }, null],
  [
    "the top data property",
    { ...axiom, propertyIri: TOP_DATA_PROPERTY },
    { type: "dataRestriction", isDataProperty: true },
  ],
])("an axiom with %s", (_, entry, restriction) => {
  const found = restrictionOf(entry, [])
  // A null expectation marks the entries that must not be read as restrictions at all, so it needs
  // a check of its own.
  if (restriction) expect(found).toMatchObject({ axiomType: "EquivalentTo", ...restriction })
  else expect(found).toBeNull()
})

test("a record reads alike however often it is wrapped", () => {
  const record = { id: "a", subClassOfAxioms: [] }
  expect([record, { data: record }, { data: { data: record } }].map(unwrapInnermost)).toEqual([
    record,
    record,
    record,
  ])
  // Only what stands before `|||` is the IRI; the "12" after it is dropped.
  expect(relatedIri("http://x.org/p#A|||12")).toBe("http://x.org/p#A")
})

test("details empty the assertions that they lack and keep the types", () => {
  const assertion = { id: "1", propertyIri: "p", propertyLabel: "p", isObjectProperty: true }
  const lunch = { id: "i", label: "i", types: ["Pizza"], propertyAssertions: [assertion] }
  // The answer names neither types nor assertions. The types stay as the list gave them, but the
  // old assertion must go, or a deleted one would remain on screen.
  expect(withIndividualDetails(lunch, { data: { id: "i" } })).toMatchObject({
    types: ["Pizza"],
    propertyAssertions: [],
    sameIndividualAs: [],
  })
  expect(assertionTarget({ ...assertion, targetIri: "http://x.org/p#Ann" })).toBe("Ann")
})

test("details give an entity its name: their own, else that of its annotations", () => {
  const node = { id: "a", label: "old", children: [] }
  const annotations = { [RDFS_LABEL]: ["Pizza", "Pizze"] }
  // The label " " is blank and counts as missing, so the first of the two annotation values is
  // taken.
  expect(mergeEntityDetails("class", node, { annotations, label: " " })).toEqual({
    ...node,
    annotations,
    label: "Pizza",
  })
  expect(mergeEntityDetails("class", node, {}).label).toBe("old")
  // Here the value is one object instead of a list of strings. Parsing it from text lets that
  // shape past the type checker.
  const sent = JSON.parse(`{ "annotations": { "${RDFS_LABEL}": { "value": "Pizza", "language": "it" } } }`)
  expect(mergeEntityDetails("class", node, sent).label).toBe("Pizza")
})

test("of two labels with the same text, the one without a language can go", () => {
  const italian = { property: RDFS_LABEL, value: "Pizza", language: "it" }
  const plain = { property: RDFS_LABEL, value: "Pizza" }
  const pizza = {
    id: "a",
    annotations: { [RDFS_LABEL]: ["Pizza", "Pizza"] },
    annotationLiterals: [italian, plain],
  }
  // The text alone cannot tell the two apart, so the language decides: "Pizza" with `it` stays.
  // With one value left, the annotation is a plain string and no longer a list.
  expect(changeAnnotations(pizza, { removed: plain })).toMatchObject({
    annotations: { [RDFS_LABEL]: "Pizza" },
    annotationLiterals: [italian],
  })
})
