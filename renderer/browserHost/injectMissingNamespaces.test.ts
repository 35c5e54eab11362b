/*
 * Checks which namespace declarations are added to RDF/XML, where they are placed, and which texts
 * must come back untouched. Most cases read the added declarations back out of the result as pairs
 * of prefix and namespace.
 */
import { expect, test } from "vitest"
import { growth } from "../../ontology-server/testGrowth.ts"
import { injectMissingNamespaces } from "./injectMissingNamespaces.ts"

const rdf = 'xmlns:rdf="http://www.w3.org/1999/02/22-rdf-syntax-ns#"'

/**
 * Relies on the line break and nine spaces that precede an added declaration, so those the text
 * had already are not counted.
 */
const declarations = (text: string) =>
  Array.from(injectMissingNamespaces(text).matchAll(/\n {9}xmlns:(\w+)="([^"]*)"/g), ([, ...found]) => found)

test("a known prefix is declared once, before the end of the start tag", () => {
  const text = `<rdf:RDF ${rdf}><a skos:prefLabel="x"/><skos:Concept skos:note="y"/></rdf:RDF>`
  const skos = "http://www.w3.org/2004/02/skos/core#"
  expect(injectMissingNamespaces(text)).toBe(text.replace('#">', `#"\n         xmlns:skos="${skos}">`))
  // The ">" inside the quoted title must not be taken for the end of the tag, and "/>" has to stay
  // together.
  expect(injectMissingNamespaces(`<rdf:RDF ${rdf} dc:title="a > b"/>`)).toMatch(
    /dc:title="a > b"\n {9}xmlns:dc="[^"]+"\/>$/,
  )
})

test("an unknown prefix gets the namespace of its names, else the document's own", () => {
  // wine:Red finds its namespace through the IRI ending in "red", as case is ignored. Nothing ends
  // in "y", so x falls back to xml:base with a "#" added.
  const wine = `<wine:Red rdf:about="http://w.org/wine#red"/>`
  expect(declarations(`<rdf:RDF ${rdf} xml:base="http://b.org">${wine}<x:Y/></rdf:RDF>`)).toEqual([
    ["wine", "http://w.org/wine#"],
    ["x", "http://b.org#"],
  ])
})

test.each(["<owl:Class/>", `<rdf:RDF ${rdf}><rdf:Description/></rdf:RDF>`])("%s stays as it is", text =>
  expect(injectMissingNamespaces(text)).toBe(text),
)

test("many names are found in one pass", () => {
  const find = (length: number) => {
    const classes = Array.from(
      { length },
      (_, n) => `<my:C${n} rdf:about="http://x.org/a#C${n}" my:p${n}="1"/>`,
    )
    const text = `<rdf:RDF ${rdf}>${classes.join("\n")}</rdf:RDF>`
    expect(declarations(text)).toEqual([["my", "http://x.org/a#"]])
  }
  expect(growth(find, 20_000)).toBeLessThan(10)
})
