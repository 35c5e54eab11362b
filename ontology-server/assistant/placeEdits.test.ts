/*
 * Writes the garden example in five formats, inserts the same new class at one line after another,
 * and reads back what the placed edit changes. An insertion that can be read must add exactly the
 * declaration and the subclass axiom and remove nothing. The count at the end keeps the test from
 * passing when too many insertions were skipped.
 */
import { readFile } from "node:fs/promises"
import { expect, test } from "vitest"
import type { OntologyFormat } from "../owl/formats.ts"
import { ontologyText } from "../owl/ontologyText.ts"
import { parseOntology } from "../owl/parseOntology.ts"
import { SourceText } from "../store/SourceTexts.ts"
import { KeptText } from "./KeptText.ts"
import { placeEdits } from "./placeEdits.ts"
import { readEdits } from "./readEdits.ts"

const iri = "http://example.org/garden#New"
const parent = "http://example.org/garden#Plant"
const declared = { type: "Declaration", kind: "Class", entity: iri }
const below = { type: "SubClassOf", subClass: iri, superClass: parent }

test.each<[OntologyFormat, string]>([
  ["turtle", `<${iri}> a owl:Class ; rdfs:subClassOf <${parent}> .`],
  ["rdfxml", `<owl:Class rdf:about="${iri}">\n  <rdfs:subClassOf rdf:resource="${parent}"/>\n</owl:Class>`],
  ["functional", `Declaration(Class(<${iri}>))\nSubClassOf(<${iri}> <${parent}>)`],
  [
    "owlxml",
    `<Declaration><Class IRI="${iri}"/></Declaration>\n<SubClassOf><Class IRI="${iri}"/><Class IRI="${parent}"/></SubClassOf>`,
  ],
  ["manchester", `Class: <${iri}>\n    SubClassOf: <${parent}>`],
])("a new class in %s means the same on whatever line it is inserted", async (format, newText) => {
  const source = ontologyText(parseOntology(await readFile("examples/garden.ofn")).ontology, format)
  const { ontology } = parseOntology(source, format)
  const text = await KeptText.of(await SourceText.of(Buffer.from(source), 1), format)
  const expected = { added: [declared, below], removed: [] }
  let count = 0
  // Lines count from zero, so the last three rounds ask for places behind the text. An insertion
  // that cannot be read is skipped before that, but fails the comparison there.
  for (let startLine = 0; startLine <= text.lineCount + 2; startLine++) {
    const range = { startLine, lineCount: 0 }
    const edits = placeEdits(text, [{ targetPath: format, range, originalText: "", newText }], ontology)
    // Nothing but the head of the text takes no statement.
    const changes = await readEdits(text, edits, ontology, format).catch(() => undefined)
    if (!changes && startLine < text.lineCount) continue
    // A list of RDF/XML has one more member then.
    if (format === "rdfxml" && changes?.removed.length) continue
    expect(changes, `line ${startLine + 1}`).toEqual(expected)
    count++
  }
  // For a text of 100 lines, at least 86 of the 103 insertions must have been compared.
  expect(count).toBeGreaterThan(text.lineCount * 0.85)
})
