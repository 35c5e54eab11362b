import type { OntologyFormat } from "./formats.ts"
import { type Ontology, packInSlices } from "./Ontology.ts"
import { ontologyBytes } from "./ontologyText.ts"
import { runInThread } from "./runInThread.ts"

/** Ontologies with fewer axioms are written before another thread could begin. */
const mostAtOnce = 3000

/**
 * The text of an ontology as it is now, in UTF-8; a large one is written in a thread of its own, while edits go on. Equal
 * ontologies give equal texts. Throws an `UnwritableFault` when the format cannot hold the ontology.
 *
 * With `begin` it is the ontology as it is a little later, when that is called: others do not wait for the copy of a large one.
 */
export async function writeOntology(
  ontology: Ontology,
  format: OntologyFormat,
  begin?: () => void,
): Promise<Uint8Array> {
  if (ontology.size <= mostAtOnce) {
    begin?.()
    return ontologyBytes(ontology, format)
  }
  return runInThread("write", begin ? await packInSlices(ontology, begin) : ontology.pack(false), format)
}
