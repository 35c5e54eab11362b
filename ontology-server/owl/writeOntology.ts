import type { OntologyFormat } from "./formats.ts"
import type { Ontology } from "./Ontology.ts"
import { ontologyBytes } from "./ontologyText.ts"
import { runInThread } from "./runInThread.ts"

/** Ontologies with fewer axioms are written before another thread could begin. */
const mostAtOnce = 3000

/**
 * The text of an ontology as it is now, in UTF-8; a large one is written in a thread of its own, while edits go on. Equal
 * ontologies give equal texts. Throws an `UnwritableFault` when the format cannot hold the ontology.
 */
export async function writeOntology(ontology: Ontology, format: OntologyFormat): Promise<Uint8Array> {
  if (ontology.size <= mostAtOnce) return ontologyBytes(ontology, format)
  return runInThread("write", ontology.pack(false), format)
}
