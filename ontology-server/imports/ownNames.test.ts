/*
 * Tests `namesIn` on text alone, without files: its running time on repetitive input, and which
 * names it finds in JSON and behind XML entities.
 */
import { expect, test } from "vitest"
import { growth } from "../testGrowth.ts"
import { namesIn } from "./ownNames.ts"

test.each([
  "a",
  "x:y a ,",
  `x:y a ${" ".repeat(500)}`,
  '"@id":"a","@type":',
  '"@type":"@id":',
  'about="x" ',
  '<rdf:Description rdf:about="x">',
])("a file of nothing but “%s” keeps nobody waiting", part => {
  // Every part fills about the same length, whatever its own: `repeat` drops the fraction, so 506
  // characters are repeated 118 times for 60,000.
  const read = (length: number) => namesIn(`<rdf:Description ${part.repeat(length / part.length)}`)
  expect(growth(read, 60_000)).toBeLessThan(15)
})

test("an ontology in JSON calls itself by its id, on whichever side of its type that stands", () => {
  const type = '"@type": ["http://www.w3.org/2002/07/owl#Ontology"]'
  for (const text of [`"@id": "http://x.org/pets", ${type}`, `${type}, "@id": "http://x.org/pets"`])
    expect(namesIn(`[{"@id": "http://x.org/Cat"}, {${text}}]`)).toContain("http://x.org/pets")
})

test("an entity in a comment declares nothing, and of two declarations the first holds", () => {
  const entities = [
    '<!-- don\'t: <!ENTITY x "http://x.org/old/"> -->',
    '<!ENTITY x "http://x.org/">',
    "<!ENTITY x 'http://x.org/late/'>",
  ]
  const head = `<!DOCTYPE rdf:RDF [ ${entities.join(" ")} ]><rdf:RDF><owl:Ontology rdf:about="&x;pets"/>`
  expect([...namesIn(head)]).toEqual(["http://x.org/pets"])
})
