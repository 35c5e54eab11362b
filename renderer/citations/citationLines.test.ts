/*
 * Checks insertion and removal of citation blocks against a small document in each format. The
 * main test cites at every line in turn, parses the result and compares the axioms as a set, then
 * removes the citation and expects the original text to the character. Further tests cover two
 * citations with similar keys and a Turtle document that ends in an unfinished statement.
 */
import { expect, test } from "vitest"
import type { Axiom } from "../../ontology-server/owl/axioms.ts"
import { parseOntology } from "../../ontology-server/owl/parseOntology.ts"
import { toCitationFields } from "./citationFields.ts"
import { citationBlockLines, withCitationAt, withoutCitation } from "./citationLines.ts"
import { type StatementFormat, statementFinders } from "./sourceStatements.ts"

/**
 * The title holds quotes, a backslash, a double hyphen and a line break, and the DOI, address and
 * journal hold characters special to IRIs or XML, so missing escapes would break parsing. The key
 * "AB_1" loses its underscore in the citation's IRI, which is why the tests remove "AB1".
 */
const item = {
  key: "AB_1",
  data: {
    title: 'On "soup"\\ --\nand more',
    creators: [{ firstName: "Ann", lastName: "Lee" }, { name: "Food Office" }],
    date: "May 2021",
    DOI: "10.1/x<y",
    url: "https://x.org/a b",
    publicationTitle: "Food & Co",
    abstractNote: "Short",
  },
}
const fields = toCitationFields(item)

const iri = "http://x.org/m"
/**
 * Several texts hold traps for finding statement ends: " . " within Turtle strings, "Class: none"
 * in a Manchester string and "1)" in a functional one. The RDF/XML binds dc to another namespace,
 * so that prefix cannot be reused for the citation. Some end without a line break, which removal
 * has to preserve.
 */
const documents: Record<StatementFormat, string> = {
  turtle: `@prefix : <${iri}#> .
@prefix owl: <http://www.w3.org/2002/07/owl#> .
<${iri}> a owl:Ontology .

:Soup a owl:Class ;
  owl:versionInfo "a . b", """two
lines. """ .
:Stew a owl:Class . # the end`,
  ntriples: `<${iri}> <http://www.w3.org/1999/02/22-rdf-syntax-ns#type> <http://www.w3.org/2002/07/owl#Ontology> .
<${iri}#Soup> <http://www.w3.org/1999/02/22-rdf-syntax-ns#type> <http://www.w3.org/2002/07/owl#Class> .
`,
  rdfxml: `<?xml version="1.0"?>
<rdf:RDF xmlns:rdf="http://www.w3.org/1999/02/22-rdf-syntax-ns#" xmlns:dc="http://other.org/"
  xmlns:owl="http://www.w3.org/2002/07/owl#">
  <owl:Ontology rdf:about="${iri}"/>
  <owl:Class rdf:about="${iri}#Soup">
    <owl:versionInfo>1</owl:versionInfo>
  </owl:Class>
</rdf:RDF>`,
  owlxml: `<?xml version="1.0"?>
<Ontology xmlns="http://www.w3.org/2002/07/owl#" ontologyIRI="${iri}">
  <Prefix name="xsd" IRI="http://www.w3.org/2001/XMLSchema#"/>
  <Declaration>
    <Class IRI="${iri}#Soup"/>
  </Declaration>
</Ontology>
`,
  manchester: `Prefix: owl: <http://www.w3.org/2002/07/owl#>
Ontology: <${iri}>

Class: <${iri}#Soup>
    Annotations: owl:versionInfo "Class: none"

Class: <${iri}#Stew>
`,
  functional: `Prefix(owl:=<http://www.w3.org/2002/07/owl#>)
Ontology(<${iri}>
Annotation(owl:versionInfo "1)")
Declaration(Class(<${iri}#Soup>))
)
`,
  obo: `format-version: 1.2
ontology: m

[Term]
id: X:1
name: Soup
`,
}

const formats = Object.keys(documents) as StatementFormat[]
const parse = (text: string, format: StatementFormat) => parseOntology(Buffer.from(text), format)
/**
 * Makes axioms comparable as sorted texts. Prefixes are left out and order is ignored, because
 * both may differ with the place of the citation without changing what is said.
 */
const plain = (axioms: Iterable<Axiom>) =>
  [...axioms]
    .filter(({ type }) => type !== "Prefix")
    .map(axiom => JSON.stringify(axiom))
    .sort()

test.each(formats)(
  "%s: a press on any line leaves a text that can be read, and removing gives back the same text",
  format => {
    const text = documents[format]
    const before = new Set(plain(parse(text, format).ontology.axioms()))
    const said = text.split("\n").map((_, line) => {
      // The index counts from 0 and includes lines inside a statement or a string, where the block
      // has to move to a place that keeps the text readable.
      const cited = withCitationAt(text, format, fields, line)
      expect(withoutCitation(cited, format, "AB1")).toBe(text)
      return plain(parse(cited, format).ontology.axioms()).filter(axiom => !before.has(axiom))
    })
    // The axioms added must be the same for every line, so the place affects the layout but not
    // the meaning.
    expect(said.every(axioms => axioms.join("\n") === said[0]!.join("\n"))).toBe(true)
    expect(said[0]!.length).toBeGreaterThan(5)
    expect(said[0]!.join("\n")).toContain("2021")
    // Only one format needs declarations for what a citation says.
    const others = said[0]!.filter(axiom => !/urn:citation:AB1"|prov#Entity/.test(axiom))
    expect(others.every(axiom => axiom.includes('"Declaration"'))).toBe(true)
    expect(others.length > 0).toBe(format === "manchester")
  },
)

test.each(formats)("%s: only the statements of the citation go", format => {
  // The key "AB12" begins with "AB1", so a removal that matched by prefix alone would take this
  // citation as well.
  const other = toCitationFields({ key: "AB12", data: { title: "Other" } })
  // As line indexes start at 0, the number of lines is one past the last and tests a position
  // beyond the end.
  const line = documents[format].split("\n").length
  const cited = withCitationAt(withCitationAt(documents[format], format, fields, line), format, other, line)
  const left = withoutCitation(cited, format, "AB1")
  expect(left).toContain("urn:citation:AB12")
  // Between "1" and "2" there is no word boundary, so AB12 does not match and only a remnant of
  // AB1 would fail here.
  expect(left).not.toMatch(/urn:citation:AB1\b/)
  expect(citationBlockLines(left, format).size).toBeGreaterThan(3)
})

test("a half-typed statement does not keep a citation from its place", () => {
  const text = `${documents.turtle}\n:Half a owl:Class ;`
  expect(withCitationAt(text, "turtle", fields, 4).split("\n").slice(-1)).toEqual([":Half a owl:Class ;"])
  // Two prefixes, the ontology, Soup and Stew make five; the statement without its closing dot is
  // not counted.
  expect(statementFinders.turtle(text)).toHaveLength(5)
})
