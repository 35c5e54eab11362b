/*
 * Pins down how a typed name turns into an IRI and a label, when a new name is refused, and how an
 * IRI is split into namespace and local name.
 */
import { expect, test } from "vitest"
import {
  buildEntityIri,
  defaultBaseIri,
  entityLabelFromName,
  isSyntheticOntologyIri,
  isValidLocalName,
  splitIri,
  validateNewEntityName,
} from "./newEntityName.ts"

const base = "http://x.org/wine"

test.each([
  [base, "  Red \t\n Wine ", `${base}#Red_Wine`, "Red \t\n Wine"],
  [base, "RedWine", `${base}#RedWine`, ""],
  [`${base}#`, "Red", `${base}#Red`, ""],
  [` ${base}/ `, "Red", `${base}/Red`, ""],
  ["", "Red", `${defaultBaseIri}#Red`, ""],
  [undefined, "Red", `${defaultBaseIri}#Red`, ""],
  [base, "  ", "", ""],
  [base, " ftp://y.org/Red Wine", "ftp://y.org/Red Wine", ""],
  [base, "urn:isbn:1", `${base}#urn:isbn:1`, ""],
])("in %o the name %o becomes %o", (ontology, name, iri, label) => {
  expect(buildEntityIri(ontology, name)).toBe(iri)
  expect(entityLabelFromName(name)).toBe(label)
})

// The empty entry among the taken IRIs shows that a blank name is refused without being called a
// duplicate. Case matters in the comparison.
test.each([
  ["Red Wine", { isDuplicate: true, canCreate: false }],
  ["red wine", { isDuplicate: false, canCreate: true }],
  [" ", { isDuplicate: false, canCreate: false }],
])("%o among taken IRIs", (name, verdict) => {
  expect(validateNewEntityName(base, name, ["", `${base}#Red_Wine`])).toMatchObject(verdict)
})

// Both halves joined give the IRI again. A separator in first place makes no cut, so "#Thing"
// stays whole and "/ex:Thing" is cut at its colon.
test.each([
  ["http://x.org/a#b", "http://x.org/a#", "b"],
  ["http://x.org/a#b/c", "http://x.org/a#b/", "c"],
  ["http://x.org/a#", "http://x.org/a#", ""],
  ["ex:Thing", "ex:", "Thing"],
  ["urn:isbn:1", "urn:", "isbn:1"],
  ["Thing", "", "Thing"],
  ["#Thing", "", "#Thing"],
  ["/ex:Thing", "/ex:", "Thing"],
  [":Thing", "", ":Thing"],
])("%o is split into %o and %o", (iri, namespace, localName) => {
  expect(splitIri(iri)).toEqual({ namespace, localName })
})

test("names and IRIs with a meaning of their own", () => {
  expect(["Red-Wine_2.0", "", "Red Wine", "Käse"].map(isValidLocalName)).toEqual([true, false, false, false])
  expect(
    ["urn:kelvarin:merge:1", "URN:KELVARIN:MERGE:1", undefined].map(value => isSyntheticOntologyIri(value)),
  ).toEqual([true, false, false])
})
