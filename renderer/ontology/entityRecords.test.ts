/*
 * Checks how records from the server are read: restriction axioms, wrapped answers, related IRIs
 * and the names of assertion targets. The axiom cases vary one base entry, so each shows the
 * effect of the fields it overrides.
 */
import { expect, test } from "vitest"
import { unwrapInnermost } from "../core/serverAnswers.ts"
import { type AxiomEntry, relatedIri, restrictionDataForAxiom } from "./classItem.ts"
import { assertionTarget } from "./individualItem.ts"
import { topDataProperty } from "./propertyItem.ts"

/**
 * Flag and cardinality are text here on purpose; the reader must turn "3" into the number 3.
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

// Null in the last column means that no restriction may be found; otherwise only the fields named
// there are compared.
test.each([
  ["a flag and a number written as text", axiom, { type: "objectRestriction", cardinality: 3 }],
  ["real ones", { ...axiom, isRestriction: true, cardinality: 3 }, { cardinality: 3 }],
  ["a flag that is not set", { ...axiom, isRestriction: "false" as const }, null],
  ["no filler", { ...axiom, fillerIri: "" }, null],
  [
    "the top data property",
    { ...axiom, propertyIri: topDataProperty },
    { type: "dataRestriction", isDataProperty: true },
  ],
])("an axiom with %s", (_, entry, restriction) => {
  const found = restrictionDataForAxiom(entry, [])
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
  // What follows the `|||` is not part of the IRI.
  expect(relatedIri("http://x.org/p#A|||12")).toBe("http://x.org/p#A")
})

test("a target is called by its label, else by its local name", () => {
  // With neither a label nor a literal for the target, the text after the `#` is left.
  const assertion = { id: "1", propertyIri: "p", propertyLabel: "p", isObjectProperty: true }
  expect(assertionTarget({ ...assertion, targetIri: "http://x.org/p#Ann" })).toBe("Ann")
})
