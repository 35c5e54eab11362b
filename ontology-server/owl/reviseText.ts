import type { OntologyFormat } from "./formats.ts"
import { ontologyTasks, type Revision } from "./ontologyTasks.ts"
import { runInThread } from "./runInThread.ts"

export type { Revision }

const longestAtOnce = 100_000

/**
 * Compares an ontology's text with the one that somebody has made of it. What a format cannot hold, and what writing
 * rounds off, is missing on both sides and so is no change. `stored` is the format of the ontology's file. Throws a `SyntaxFault` when the new text cannot be read.
 */
export async function reviseText(
  before: Uint8Array,
  after: string | Uint8Array,
  format: OntologyFormat,
  stored: OntologyFormat,
): Promise<Revision> {
  if (after.length <= longestAtOnce && before.length <= longestAtOnce)
    return ontologyTasks.revise(before, after, format, stored)
  // Whatever is not shared goes over for good.
  const isShared = before.buffer instanceof SharedArrayBuffer
  return runInThread("revise", isShared ? before : Uint8Array.from(before), after, format, stored)
}
