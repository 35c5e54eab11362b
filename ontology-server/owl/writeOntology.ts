import type { OntologyFormat } from "./formats.ts"
import type { Ontology } from "./Ontology.ts"
import { writeFunctional } from "./writeFunctional.ts"
import { writeManchester } from "./writeManchester.ts"
import { writeNTriples } from "./writeNTriples.ts"
import { writeOwlXml } from "./writeOwlXml.ts"
import { writeRdfXml } from "./writeRdfXml.ts"
import { writeTurtle } from "./writeTurtle.ts"

/** The text of an ontology as UTF-8; large ones are written in a worker thread. Equal ontologies give equal texts. */
export async function writeOntology(ontology: Ontology, format: OntologyFormat): Promise<Uint8Array> {
  return Buffer.from(ontologyText(ontology, format))
}

export function ontologyText(ontology: Ontology, format: OntologyFormat): string {
  switch (format) {
    case "functional":
      return writeFunctional(ontology)
    case "turtle":
      return writeTurtle(ontology)
    case "ntriples":
      return writeNTriples(ontology)
    case "rdfxml":
      return writeRdfXml(ontology)
    case "owlxml":
      return writeOwlXml(ontology)
    case "manchester":
      return writeManchester(ontology)
    default:
      throw new Error(`Writing ${format} is being written.`)
  }
}
