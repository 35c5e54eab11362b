import type { OntologyFormat } from "./formats.ts"
import { Ontology } from "./Ontology.ts"
import { parseOntology, type ReadOntology } from "./parseOntology.ts"
import { runInThread } from "./runInThread.ts"

export type { ReadOntology }

/** Shorter texts are read before another thread could begin. */
const longestAtOnce = 300_000

/**
 * Reads an ontology text in any format; a large one in a thread of its own, which takes over the memory of
 * `source`. Throws a `SyntaxFault` for a text that cannot be read.
 */
export async function readOntology(
  source: string | Uint8Array,
  format?: OntologyFormat,
): Promise<ReadOntology> {
  if (source.length <= longestAtOnce) return parseOntology(source, format)
  const read = await runInThread("read", source, format)
  return { ontology: new Ontology(read.ontology), format: read.format }
}
