import type { OntologyFormat } from "../owl/formats.ts"
import { Ontology, type PackedOntology } from "../owl/Ontology.ts"
import { bufferOn } from "../owl/ontologyTasks.ts"
import { tasksOf } from "../owl/runInThread.ts"
import { inSlices } from "../timeSlices.ts"
import { patchers } from "./patchers.ts"
import { patchBlocks, patchText } from "./patchText.ts"
import { saysTheSame } from "./readBack.ts"
import type { BlockText } from "./TextBlock.ts"
import type { TextEdit } from "./TextEdit.ts"

const inThread = tasksOf<typeof threadTasks>(new URL("./changeText.ts", import.meta.url))

/** Texts up to this size are changed before another thread could begin. */
const longestAtOnce = 50_000
/** The edits for more axioms than that take a while in a long text. */
const mostAtOnce = 1_000

export const threadTasks = {
  patch(text: Uint8Array, format: OntologyFormat, ontology: PackedOntology, changed: readonly number[]) {
    return patchText(bufferOn(text), format, new Ontology(ontology), changed)
  },
  compare(text: Uint8Array, format: OntologyFormat, ontology: PackedOntology): boolean {
    return saysTheSame(bufferOn(text), format, new Ontology(ontology))
  },
}

/** A text that is ready to be changed. */
export interface PreparedText {
  readonly text: Buffer
  readonly format: OntologyFormat
  /** Looking for them takes a while in long texts; a thread that changes one does so itself. */
  readonly blocks: BlockText | undefined
}

/** `expected` is how many axioms will have changed, more or less. */
export async function prepareText(
  text: Buffer,
  format: OntologyFormat,
  expected: number,
): Promise<PreparedText> {
  const patcher = text.length > longestAtOnce && expected <= mostAtOnce ? patchers[format] : undefined
  return { text, format, blocks: patcher && (await inSlices(patcher(text))) }
}

/**
 * The edits, round after round, that make a text say what the ontology says at the moment of the call; undefined when it has to
 * be written anew. See `patchText`.
 */
export async function changeText(
  { text, format, blocks }: PreparedText,
  ontology: Ontology,
  changed: ReadonlySet<number>,
): Promise<readonly (readonly TextEdit[])[] | undefined> {
  if (changed.size === 0) return []
  if (!patchers[format]) return undefined
  if (text.length <= longestAtOnce) return patchText(text, format, ontology, changed)
  const edits =
    blocks && changed.size <= mostAtOnce ? patchBlocks(blocks, format, ontology, changed) : undefined
  return edits
    ? [edits]
    : inThread("patch", Uint8Array.from(text), format, ontology.pack(false), [...changed])
}

/** Whether a text says what the ontology says at the moment of the call. */
export async function isTextOf(text: Buffer, format: OntologyFormat, ontology: Ontology): Promise<boolean> {
  return text.length <= longestAtOnce
    ? saysTheSame(text, format, ontology)
    : inThread("compare", Uint8Array.from(text), format, ontology.pack(false))
}
