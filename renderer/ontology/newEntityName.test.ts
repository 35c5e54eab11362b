/*
 * Pins how a typed name becomes an IRI and a label, and how IRIs are split and recognised. Most
 * tables run through nameEntity or buildEntityIri with one set of preferences changed at a time.
 * No ontology copy is passed, so the name check answers locally and no request is sent.
 */
import { expect, test } from "vitest"
import { isValidLocalName } from "../../protocol/ontologyNames.ts"
import { defaultEntityPreferences, type EntityCreationPreferences } from "../core/entityPreferences.tsx"
import type { EntityKind } from "./entityItem.ts"
import {
  buildEntityIri,
  defaultBaseIri,
  isSyntheticOntologyIri,
  nameEntity,
  splitIri,
} from "./newEntityName.ts"

const base = "http://x.org/wine"
const annotations = defaultEntityPreferences.defaultAnnotations
/**
 * The literal type that "as const" keeps lets the result be spread into the preferences as a
 * pattern.
 */
const custom = (customPattern: string) => ({ iriGenerationPattern: "custom", customPattern }) as const
/** As long as there is no ontology to ask. */
const named = (
  name: string,
  changes: Partial<EntityCreationPreferences> = {},
  ownBase: string | undefined = base,
) =>
  nameEntity(
    {
      copy: undefined,
      kind: "Classes",
      base: ownBase,
      preferences: { ...defaultEntityPreferences, ...changes },
    },
    name,
  )

// A row states a label only where it differs from the typed text, or where a kind has to follow
// it. Invisible signs go and the ends are trimmed, but blanks inside a label stay. A name with
// nothing usable for an IRI, such as "++", falls back to the singular of its kind.
test.each<[typed: string, local: string, label?: string, kind?: EntityKind]>([
  ["Sieve", "Sieve"],
  ["  Red \t\n Wine ", "Red_Wine", "Red \t\n Wine"],
  ["Weight (kg)", "Weight_kg"],
  ['The "big" one', "The_big_one"],
  ["p<0.05", "p_0.05"],
  ["Price in €", "Price_in"],
  ["Ethanol 70%", "Ethanol_70"],
  ["Red/White", "Red_White"],
  ["ISO:9001", "ISO_9001"],
  ["定義", "定義"],
  ["e\u0301tude", "étude", "étude"],
  ["\ufeffRed\u00a0Wi\u00adne ", "Red_Wine", "Red Wine"],
  ["🍷", "Class"],
  ["++", "ObjectProperty", "++", "ObjectProperties"],
  ["..", "Individual", "..", "Individuals"],
])("%o becomes %o", async (typed, local, label = typed, kind = "Classes") => {
  const naming = { copy: undefined, kind, base, preferences: defaultEntityPreferences }
  expect(await nameEntity(naming, typed)).toEqual({ iri: `${base}#${local}`, label })
})

// A fragment after the base is dropped, a closing slash is kept, and an empty or undefined base
// gives way to the default one.
test.each([
  [`${base}#`, `${base}#Red`],
  [` ${base}/ `, `${base}/Red`],
  [`${base}#main`, `${base}#Red`],
  ["", `${defaultBaseIri}#Red`],
  [undefined, `${defaultBaseIri}#Red`],
])("in %o new names begin as they should", (ontology, iri) => {
  expect(buildEntityIri(ontology, "Red")).toBe(iri)
  // A full IRI is only trimmed; the base plays no part.
  expect(buildEntityIri(ontology, " ftp://y.org/Red ")).toBe("ftp://y.org/Red")
  expect(buildEntityIri(ontology, "  ")).toBe("")
})

// "{namespace}" directly before "#" or "/" stands for the base without its own ending, so "#main"
// does not lead to two separators; elsewhere the base goes in whole. The last two rows fall back
// to the hash form: one pattern is unknown, the other lacks "{entity}" and would give every entity
// the same IRI.
test.each<[string, Partial<EntityCreationPreferences>, string]>([
  [base, { iriGenerationPattern: "namespace_slash_entity" }, `${base}/Red_Wine`],
  [`${base}#`, { iriGenerationPattern: "namespace_slash_entity" }, `${base}/Red_Wine`],
  [`${base}/v-`, { iriGenerationPattern: "namespace_entity" }, `${base}/v-Red_Wine`],
  [`${base}#`, custom("{namespace}#{entity}"), `${base}#Red_Wine`],
  [`${base}#main`, custom("{namespace}#{entity}"), `${base}#Red_Wine`],
  [`${base}/`, custom("{namespace}id/{entity}/v1"), `${base}/id/Red_Wine/v1`],
  [base, custom("urn:wine:{entity}"), "urn:wine:Red_Wine"],
  [base, JSON.parse('{"iriGenerationPattern":"of another version"}'), `${base}#Red_Wine`],
  [base, custom("urn:wine"), `${base}#Red_Wine`],
])("in %o with %o a red wine gets its IRI", async (ontology, changes, iri) => {
  expect(await named("Red Wine", changes, ontology)).toEqual({ iri, label: "Red Wine" })
})

test.each([{ enableAnnotations: false }, { defaultAnnotations: { ...annotations, label: false } }])(
  "with %o only those get a label whose IRI says less",
  async changes => {
    const labels = ["Sieve", "Red Wine", "ISO:9001"].map(async name => (await named(name, changes)).label)
    // "Sieve" can be read from its IRI and needs no label; "Red_Wine" and "ISO_9001" no longer
    // show what was typed.
    expect(await Promise.all(labels)).toEqual(["", "Red Wine", "ISO:9001"])
  },
)

// Both ways end in an empty IRI: nothing is generated, or the pattern yields "Red", which has no
// scheme.
test.each([{ autoGenerateIRI: false }, custom("{entity}")])("with %o only a full IRI does", async changes => {
  await expect(named("Red", changes)).rejects.toThrow("Type a full IRI")
  expect(await named("http://y.org/Red", changes)).toEqual({ iri: "http://y.org/Red", label: "" })
})

// The later of "#" and "/" decides. One at position 0 does not count, so "/ex:Thing" is cut behind
// its colon, while "#Thing" and ":Thing" stay whole.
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
  expect(["Red-Wine_2.0", "Größe", "", "Red Wine", "€"].map(isValidLocalName)).toEqual([
    true,
    true,
    false,
    false,
    false,
  ])
  // Prefixes are compared with case, and undefined is read as an empty text.
  expect(
    ["urn:kelvarin:merge:1", "URN:KELVARIN:MERGE:1", undefined].map(value => isSyntheticOntologyIri(value)),
  ).toEqual([true, false, false])
})
