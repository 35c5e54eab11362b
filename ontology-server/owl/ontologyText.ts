import type { ExportFormat } from "./formats.ts"
import type { Ontology } from "./Ontology.ts"
import { writeFunctional } from "./writeFunctional.ts"
import { writeJsonLd } from "./writeJsonLd.ts"
import { writeManchester } from "./writeManchester.ts"
import { writeNTriples } from "./writeNTriples.ts"
import { writeObo } from "./writeObo.ts"
import { writeOwlXml } from "./writeOwlXml.ts"
import { writeRdfXml } from "./writeRdfXml.ts"
import { writeTurtle } from "./writeTurtle.ts"

/** Writes an ontology at once, in this thread. */
export function ontologyText(ontology: Ontology, format: ExportFormat): string {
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
    case "obo":
      return writeObo(ontology)
    case "jsonld":
      return writeJsonLd(ontology)
  }
}
