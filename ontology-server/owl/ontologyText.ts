import type { OntologyFormat } from "./formats.ts"
import type { Ontology } from "./Ontology.ts"
import { TextBuilder } from "./TextBuilder.ts"
import { writeFunctional } from "./writeFunctional.ts"
import { writeJsonLd } from "./writeJsonLd.ts"
import { writeManchester } from "./writeManchester.ts"
import { writeNTriples } from "./writeNTriples.ts"
import { writeObo } from "./writeObo.ts"
import { writeOwlXml } from "./writeOwlXml.ts"
import { writeRdfXml } from "./writeRdfXml.ts"
import { writeTurtle } from "./writeTurtle.ts"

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

/** Writes an ontology at once, in this thread. */
export function ontologyBytes(ontology: Ontology, format: OntologyFormat): Buffer {
  const body = new TextBuilder(ontology.size * bytesOfAxiom)
  return body.behind(writers[format](ontology, body))
}

export function ontologyText(ontology: Ontology, format: OntologyFormat): string {
  return ontologyBytes(ontology, format).toString()
}
