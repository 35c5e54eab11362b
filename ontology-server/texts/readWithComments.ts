import type { CommentLine } from "../owl/axioms.ts"
import { inUtf8 } from "../owl/decodeText.ts"
import type { OntologyFormat } from "../owl/formats.ts"
import { Ontology, type PackedOntology } from "../owl/Ontology.ts"
import { parseOntology, type ReadOntology } from "../owl/parseOntology.ts"
import { tasksOf } from "../owl/runInThread.ts"
import { atOnce } from "../timeSlices.ts"
import { signsOf } from "./commentSigns.ts"
import { patchers } from "./patchers.ts"
import { TextComments } from "./TextComments.ts"

const inThread = tasksOf<typeof threadTasks>(new URL("./readWithComments.ts", import.meta.url))

/** Shorter texts are read before another thread could begin. */
const longestAtOnce = 300_000

export const threadTasks = {
  read(
    source: Uint8Array,
    format?: OntologyFormat,
  ): Omit<ReadOntology, "ontology"> & { readonly ontology: PackedOntology } {
    const read = parseWithComments(source, format)
    return { ...read, ontology: read.ontology.pack(true) }
  },
}

/** Reads the text of an ontology that people edit: its comments are a part of that. A large one takes over the memory of `source`. */
export async function readWithComments(source: Uint8Array, format?: OntologyFormat): Promise<ReadOntology> {
  if (source.length <= longestAtOnce) return parseWithComments(source, format)
  const read = await inThread("read", source, format)
  return { ...read, ontology: new Ontology(read.ontology) }
}

/** The same at once, in this thread. */
export function parseWithComments(source: string | Uint8Array, format?: OntologyFormat): ReadOntology {
  const bytes = inUtf8(source)
  const read = parseOntology(bytes, format)
  for (const line of commentsIn(bytes, read.format, read.ontology)) read.ontology.add(line)
  return read
}

/** The comments of a text, which says what the ontology says. */
export function commentsIn(
  bytes: Buffer,
  format: OntologyFormat,
  ontology: Ontology,
): readonly CommentLine[] {
  const patcher = patchers[format]
  // Finding the blocks of a large text takes a while.
  if (!patcher || !signsOf[format]?.mayHave(bytes)) return []
  try {
    return [...new TextComments(atOnce(patcher(bytes)), ontology).axioms()]
  } catch (error) {
    // No fault in here may keep anybody from an ontology that can be read.
    console.error("The comments of a text could not be read:", error)
    return []
  }
}
