import type { OntologyFormat } from "../owl/formats.ts"
import { Ontology, type PackedOntology } from "../owl/Ontology.ts"
import { bufferOn } from "../owl/ontologyTasks.ts"
import { tasksOf } from "../owl/runInThread.ts"
import { patchText, saysTheSame } from "./patchText.ts"
import type { TextEdit } from "./TextEdit.ts"

const inThread = tasksOf<typeof threadTasks>(new URL("./changeText.ts", import.meta.url))

/** Texts up to this size are changed before another thread could begin. */
const longestAtOnce = 50_000
/** Reading more to prove a change takes longer than writing everything. */
const longestPatched = 300_000

export const threadTasks = {
  patch(text: Uint8Array, format: OntologyFormat, ontology: PackedOntology, changed: readonly number[]) {
    return patchText(bufferOn(text), format, new Ontology(ontology), changed)
  },
  compare(text: Uint8Array, format: OntologyFormat, ontology: PackedOntology): boolean {
    return saysTheSame(bufferOn(text), format, new Ontology(ontology))
  },
}

/**
 * The edits, round after round, that make a text say what the ontology says at the moment of the call; undefined when it has to
 * be written anew. See `patchText`.
 */
export async function changeText(
  text: Buffer,
  format: OntologyFormat,
  ontology: Ontology,
  changed: ReadonlySet<number>,
): Promise<readonly (readonly TextEdit[])[] | undefined> {
  if (text.length > longestPatched) return undefined
  return text.length <= longestAtOnce
    ? patchText(text, format, ontology, changed)
    : inThread("patch", Uint8Array.from(text), format, ontology.pack(false), [...changed])
}

/** Whether a text says what the ontology says at the moment of the call. */
export async function isTextOf(text: Buffer, format: OntologyFormat, ontology: Ontology): Promise<boolean> {
  return text.length <= longestAtOnce
    ? saysTheSame(text, format, ontology)
    : inThread("compare", Uint8Array.from(text), format, ontology.pack(false))
}
