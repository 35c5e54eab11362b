/*
 * Checks the datatype tables and the functions that turn datatypes, facets and data range
 * expressions into labels, text and a definition type. The inputs are plain values and most cases
 * are table rows, so a new rule usually needs only a new row.
 */
import { expect, test } from "vitest"
import { expandPrefixedName } from "../core/iriNames.ts"
import {
  annotationRangeDatatypes,
  builtinAnnotationProperties,
  builtinDatatypes,
  datatypeDisplayLabel,
  literalDatatypes,
  owl2DatatypeIris,
} from "../ontology/datatypes.ts"
import { type DatatypeFacet, definitionTypeOf, facetedRestrictionText } from "./dataRanges.ts"

const xsd = (name: string) => expandPrefixedName(`xsd:${name}`)

test("the tables are complete, in order, and name what they stand for", () => {
  const tables = [builtinDatatypes, owl2DatatypeIris, annotationRangeDatatypes, builtinAnnotationProperties]
  expect([...tables, literalDatatypes].map(({ length }) => length)).toEqual([43, 35, 21, 9, 11])
  expect([builtinDatatypes[0]?.name, builtinDatatypes[6]?.name]).toEqual(["owl:rational", "xsd:decimal"])
  const labels = owl2DatatypeIris.map(({ label }) => label).join(" ")
  expect(labels).toMatch(/^owl:rational owl:real rdf:langString .* rdfs:Literal xsd:anyURI xsd:base64Binary/)
  expect(labels).toContain("xsd:long xsd:Name xsd:NCName xsd:negativeInteger xsd:NMTOKEN xsd:nonNegative")
  // The `\b` lets longer names such as "xsd:dateTime" pass while "xsd:date" alone is refused.
  expect(labels).not.toMatch(/xsd:(date|time|duration|g\w+)\b/)
  for (const { id, label } of [
    ...owl2DatatypeIris,
    ...annotationRangeDatatypes,
    ...builtinAnnotationProperties,
  ])
    expect(id).toMatch(new RegExp(`^http://www.w3.org/.*#${label.split(":")[1]}$`))
})

// The part after "#" wins over a later slash, so "a#b/Grade" gives "b/Grade". Where nothing
// follows the last separator, the whole IRI is kept.
test.each([
  [xsd("integer"), "xsd:integer"],
  ["http://x.org/p#Grade", "Grade"],
  ["http://x.org/a#b/Grade", "b/Grade"],
  ["http://x.org/Grade", "Grade"],
  ["http://x.org/p#", "http://x.org/p#"],
  ["http://x.org/p/", "http://x.org/p/"],
  ["urn:grade", "urn:grade"],
])("%s is written as %s", (iri, label) => expect(datatypeDisplayLabel(iri)).toBe(label))

// Values are trimmed, and blank ones drop out together with their operator: " 100 " becomes "<=
// 100". If none is left, the brackets go too.
test.each<[string, string, readonly (readonly [DatatypeFacet["operator"], string])[]]>([
  [
    "xsd:integer[>= 0, <= 100]",
    xsd("integer"),
    [
      [">=", "0"],
      ["<=", " 100 "],
    ],
  ],
  [
    "xsd:integer[<= 100]",
    xsd("integer"),
    [
      [">=", " "],
      ["<=", "100"],
    ],
  ],
  ["Grade", "http://x.org/p#Grade", [[">=", ""]]],
])("facets give %s", (text, iri, facets) =>
  expect(
    facetedRestrictionText(
      iri,
      facets.map(([operator, value], id) => ({ id, operator, value })),
    ),
  ).toBe(text),
)

// Brackets are looked for before braces and words, so two restrictions joined by "and" still count
// as a restriction.
test.each([
  ["xsd:integer[>= 0] and xsd:integer[<= 9]", "restriction"],
  ['{ "low" , "high" }', "enumeration"],
  ["xsd:string or xsd:integer", "union"],
  ["xsd:normalizedString and xsd:token", "intersection"],
])("%s is an %s", (expression, type) => expect(definitionTypeOf(expression, "expression")).toBe(type))
