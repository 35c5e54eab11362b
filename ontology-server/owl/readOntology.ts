import type { OntologyFormat } from "./formats.ts"
import { Ontology } from "./Ontology.ts"
import { parseOntology, type ReadOntology } from "./parseOntology.ts"
import { runInThread } from "./runInThread.ts"

export type { ReadOntology }

/** Shorter texts are read before another thread could begin. */
const longestAtOnce = 300_000

/**
 * Reads an ontology text in any format; a large one in a thread of its own, which takes over the memory of
 * `source`. `address` is where it comes from, when that is known. Throws a `SyntaxFault` for a text that cannot be read.
 */
export async function readOntology(
  source: string | Uint8Array,
  format?: OntologyFormat,
  address?: string,
): Promise<ReadOntology> {
  if (source.length <= longestAtOnce) return parseOntology(source, format, address)
  const read = await runInThread("read", source, format, address)
  return { ontology: new Ontology(read.ontology), format: read.format }
}
