import { expect, test } from "vitest"
import { defaultEntityPreferences, type EntityCreationPreferences } from "../core/entityPreferences.tsx"
import {
  buildEntityIri,
  defaultBaseIri,
  entityLabelFromName,
  isSyntheticOntologyIri,
  isValidLocalName,
  nameEntity,
  splitIri,
  validateNewEntityName,
} from "./newEntityName.ts"

const base = "http://x.org/wine"
const annotations = defaultEntityPreferences.defaultAnnotations
const custom = (customPattern: string) => ({ iriGenerationPattern: "custom", customPattern }) as const

test.each([
  [base, "  Red \t\n Wine ", `${base}#Red_Wine`, "Red \t\n Wine"],
  [base, "RedWine", `${base}#RedWine`, ""],
  [base, "Red/White", `${base}#Red/White`, "Red/White"],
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

test.each<[string, Partial<EntityCreationPreferences>, string, string]>([
  [base, { iriGenerationPattern: "namespace_slash_entity" }, `${base}/Red_Wine`, "Red Wine"],
  [`${base}#`, { iriGenerationPattern: "namespace_slash_entity" }, `${base}/Red_Wine`, "Red Wine"],
  [`${base}/v-`, { iriGenerationPattern: "namespace_entity" }, `${base}/v-Red_Wine`, "Red Wine"],
  [`${base}#`, custom("{namespace}#{entity}"), `${base}#Red_Wine`, "Red Wine"],
  [`${base}/`, custom("{namespace}id/{entity}/v1"), `${base}/id/Red_Wine/v1`, "Red Wine"],
  [base, custom("urn:wine:{entity}"), "urn:wine:Red_Wine", "Red Wine"],
  [base, JSON.parse('{"iriGenerationPattern":"of another version"}'), `${base}#Red_Wine`, "Red Wine"],
  [base, custom("urn:wine"), `${base}#Red_Wine`, "Red Wine"],
  [base, { enableAnnotations: false }, `${base}#Red_Wine`, ""],
  [base, { defaultAnnotations: { ...annotations, label: false } }, `${base}#Red_Wine`, ""],
])("in %o with %o a red wine gets an IRI and a label", (ontology, changes, iri, label) => {
  const preferences = { ...defaultEntityPreferences, ...changes }
  expect(nameEntity(ontology, "Red Wine", preferences)).toEqual({ iri, label })
  // As a web page has it.
  expect(nameEntity(ontology, "\ufeffRed\u00a0Wi\u00adne ", preferences)).toEqual({ iri, label })
})

test.each([{ autoGenerateIRI: false }, custom("{entity}")])("with %o only a full IRI does", changes => {
  const preferences = { ...defaultEntityPreferences, ...changes }
  expect(validateNewEntityName(base, "Red", [], preferences).canCreate).toBe(false)
  expect(() => nameEntity(base, "Red", preferences)).toThrow("Type a full IRI")
  expect(nameEntity(base, "http://y.org/Red", preferences).iri).toBe("http://y.org/Red")
})

test.each([
  ["Red Wine", { isDuplicate: true, canCreate: false }],
  ["red wine", { isDuplicate: false, canCreate: true }],
  [" ", { isDuplicate: false, canCreate: false }],
])("%o among taken IRIs", (name, verdict) => {
  expect(validateNewEntityName(base, name, ["", `${base}#Red_Wine`])).toMatchObject(verdict)
})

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
