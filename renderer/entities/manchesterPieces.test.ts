/*
 * Checks how axioms and section entries are cut into pieces, by turning the pieces back into one
 * marked string. A single comparison thus covers the text, the keywords and the links at once.
 * Axioms run against one shared set of known properties, plain texts without any names, and
 * section entries with a small names record. The marked string shows that a piece leads somewhere
 * but not where, so the type of a link has a test of its own.
 */
import { expect, test } from "vitest"
import type { AxiomEntry } from "../ontology/classItem.ts"
import type { PropertyItem } from "../ontology/propertyItem.ts"
import { itemPieces } from "./itemPieces.ts"
import { highlightManchesterKeywords, type ManchesterPiece, manchesterPieces } from "./manchesterPieces.ts"

const iri = (name: string) => `http://x.org/menu#${name}`
const property = (name: string, type: PropertyItem["type"]) => ({ id: iri(name), label: name, type })
/**
 * "price" stands in both lists under one IRI, so that only the order of lookup decides its type.
 */
const known = {
  properties: [property("hasTopping", "ObjectProperty"), property("price", "ObjectProperty")],
  dataProperties: [property("price", "DatatypeProperty")],
}
/**
 * Flag and `propertyIri` are both needed for the path that splits a restriction into property,
 * keyword and filler. The property's link comes from `propertyIri`, not from its text, which is
 * why even "p" becomes a link.
 */
const restriction = (definition: string, rest: Partial<AxiomEntry> = {}): AxiomEntry => ({
  id: "_:ax-1",
  definition,
  isRestriction: true,
  propertyIri: iri("hasTopping"),
  fillerIri: iri("Mozzarella"),
  ...rest,
})
/**
 * A blank node stands for no entity of its own, so the definition alone decides what is linked.
 */
const plain = (definition: string): AxiomEntry => ({ id: "_:ax-1", definition })

/** Keywords in capitals, names that lead somewhere in brackets. */
function marked(pieces: readonly ManchesterPiece[]): string {
  return pieces
    .map(({ text, isKeyword, entity }) => (entity ? `[${text}]` : isKeyword ? text.toUpperCase() : text))
    .join("")
}

// "hasTopping max 3 Mozzarella" has its keyword in second place, so "3" is taken as the number and
// the remainder as the filler. "likes Self" has fewer than three words and is scanned token by
// token instead.
test.each<[string, AxiomEntry, string]>([
  ["a restriction", restriction("hasTopping some Mozzarella"), "[hasTopping] SOME [Mozzarella]"],
  ["quoted names", restriction("'used and sold by' some Shop"), "['used and sold by'] SOME [Shop]"],
  ["a number", restriction("hasTopping max 3 Mozzarella"), "[hasTopping] MAX 3 [Mozzarella]"],
  ["a number alone", restriction("hasTopping max 3"), "[hasTopping] MAX 3"],
  ["no filler that is known", restriction("p some Q", { fillerIri: "" }), "[p] SOME Q"],
  ["too few words", restriction("likes Self"), "likes SELF"],
  ["a named class", { id: iri("Pizza"), definition: "Pizza and more" }, "[Pizza and more]"],
  ["an IRI", plain(iri("Pizza")), "[Pizza]"],
  ["a name of two properties", plain("price"), "[price]"],
  ["an expression", plain("'A' and 'B'"), "'A' AND 'B'"],
  ["a name with an apostrophe", plain("O'Liver or 'B c'"), "O'Liver OR 'B c'"],
  ["a literal with a keyword", plain('name value "salt and pepper"'), 'name VALUE "salt and pepper"'],
  [
    "names that the server explains",
    { ...plain("Pizza or Pasta"), names: { Pizza: { iri: iri("P1"), type: "class", label: "Pizza" } } },
    "[Pizza] OR Pasta",
  ],
])("%s", (_, axiom, text) => expect(marked(manchesterPieces(axiom, known))).toBe(text))

test("a name leads to the data property before the object property", () => {
  expect(manchesterPieces(plain("price"), known)[0]?.entity?.type).toBe("dataProperty")
})

// Keywords count only as whole tokens, so the "and" within "command" stays plain. "that" is left
// out of the words this function highlights.
test.each([
  ["A AND B", "A AND B"],
  ["command", "command"],
  ["not (x that y)", "NOT (x that y)"],
  ["", ""],
])("the keywords of %j", (text, expected) => {
  expect(marked(highlightManchesterKeywords(text))).toBe(expected)
})

// "has" is missing from the names, so its label is the short form of its IRI. An entry that is
// neither an entity nor a chain of them is scanned as an expression, and a token ends before "[",
// which keeps the facets out of the datatype's link.
test.each([
  ["http://x.org/menu#Pizza", "[Pizza pie]"],
  ["inverse(http://x.org/menu#has)", "INVERSE ([has])"],
  ["http://x.org/menu#has o inverse(http://x.org/menu#has)", "[has] o INVERSE ([has])"],
  ["'Pizza pie' or Soup", "['Pizza pie'] OR Soup"],
  ["xsd:integer[>= 0, <= 150]", "[xsd:integer][>= 0, <= 150]"],
  ['{"red", "green"}', '{"red", "green"}'],
])("an entry of a section: %s", (item, expected) => {
  const pizza = { iri: iri("Pizza"), type: "class", label: "Pizza pie" } as const
  const integer = {
    iri: "http://www.w3.org/2001/XMLSchema#integer",
    type: "datatype",
    label: "xsd:integer",
  } as const
  // Entries that are IRIs are looked up by IRI, those within an expression by the exact token,
  // quotes included; hence the two keys for one class.
  const names = { [pizza.iri]: pizza, "'Pizza pie'": pizza, "xsd:integer": integer }
  expect(marked(itemPieces(item, names))).toBe(expected)
})
