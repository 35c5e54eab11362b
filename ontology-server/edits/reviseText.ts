import type { OntologyFormat } from "../owl/formats.ts"
import { tasksOf } from "../owl/runInThread.ts"
import { EditedText } from "../texts/EditedText.ts"
import { type Revision, threadTasks } from "./revisions.ts"

const inThread = tasksOf<typeof threadTasks>(new URL("./revisions.ts", import.meta.url))

const longestAtOnce = 100_000

/**
 * Compares an ontology's text with the one that somebody has made of it. What a format cannot hold, and what writing
 * rounds off, is missing on both sides and so is no change. `stored` is the format of the ontology's file. Throws a `SyntaxFault` when the new text cannot be read.
 */
export async function reviseText(
  before: Uint8Array,
  after: Uint8Array,
  format: OntologyFormat,
  stored: OntologyFormat,
): Promise<Revision> {
  if (after.length <= longestAtOnce && before.length <= longestAtOnce)
    return threadTasks.revise(before, after, format, stored)
  // Whatever is not shared goes over for good.
  const isShared = before.buffer instanceof SharedArrayBuffer
  return inThread(
    "revise",
    isShared ? before : await EditedText.of(before).copy(),
    await EditedText.of(after).copy(),
    format,
    stored,
  )
}
