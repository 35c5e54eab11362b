import type { OntologyFormat } from "./formats.ts"
import type { Ontology } from "./Ontology.ts"
import { writeObo } from "./obo/writeObo.ts"
import { writeJsonLd } from "./rdf/writeJsonLd.ts"
import { writeNTriples } from "./rdf/writeNTriples.ts"
import { writeRdfXml } from "./rdf/writeRdfXml.ts"
import { writeTurtle } from "./rdf/writeTurtle.ts"
import { TextBuilder } from "./TextBuilder.ts"
import { writeFunctional } from "./writeFunctional.ts"
import { writeManchester } from "./writeManchester.ts"
import { writeOwlXml } from "./writeOwlXml.ts"
import { UnwritableFault } from "./xmlText.ts"

/** Each adds the body of a text and returns its head. */
const writers: Readonly<Record<OntologyFormat, (ontology: Ontology, body: TextBuilder) => string>> = {
  turtle: writeTurtle,
  rdfxml: writeRdfXml,
  ntriples: writeNTriples,
  jsonld: writeJsonLd,
  owlxml: writeOwlXml,
  functional: writeFunctional,
  manchester: writeManchester,
  obo: writeObo,
}

/** Most texts need fewer for an axiom; memory that stays unused costs nothing, growing does. */
const bytesOfAxiom = 250

/** These know no escapes for control characters; the writers of XML look at each text by themselves. */
const plainFormats: readonly OntologyFormat[] = ["functional", "manchester", "obo"]

function hasControls(text: Buffer): boolean {
  for (let index = 0; index < text.length; index++) {
    const code = text[index]!
    if (code < 32 && code !== 9 && code !== 10 && code !== 13) return true
  }
  return false
}

/** Writes an ontology at once, in this thread. */
export function ontologyBytes(ontology: Ontology, format: OntologyFormat): Buffer {
  const body = new TextBuilder(ontology.size * bytesOfAxiom)
  const text = body.behind(writers[format](ontology, body))
  if (plainFormats.includes(format) && hasControls(text))
    throw new UnwritableFault("This format cannot hold the control characters of a text in this ontology.")
  return text
}

export function ontologyText(ontology: Ontology, format: OntologyFormat): string {
  return ontologyBytes(ontology, format).toString()
}
