import type { AxiomOf } from "../owl/axioms.ts"
import type { OntologyFormat } from "../owl/formats.ts"
import { entityKinds, Ontology, type PackedOntology } from "../owl/Ontology.ts"
import { bufferOn } from "../owl/ontologyTasks.ts"
import { ontologyBytes } from "../owl/ontologyText.ts"
import { tasksOf } from "../owl/runInThread.ts"
import { SyntaxFault } from "../owl/SyntaxFault.ts"
import { inSlices } from "../timeSlices.ts"
import { EditedText } from "./EditedText.ts"
import { findOnlyRename } from "./findRenames.ts"
import { patchers } from "./patchers.ts"
import { completeText, patchBlocks, patchText, split } from "./patchText.ts"
import { namesIn, saysTheSame } from "./readBack.ts"
import { parseWithComments } from "./readWithComments.ts"
import { withRelativeLinks } from "./relativeLinks.ts"
import type { BlockText } from "./TextBlock.ts"
import type { TextEdit } from "./TextEdit.ts"
import { withTitles } from "./titles.ts"
import { undeclaredIn } from "./undeclaredIn.ts"

const inThread = tasksOf<typeof threadTasks>(new URL("./changeText.ts", import.meta.url))

/** Texts up to this size are changed before another thread could begin. */
export const longestAtOnce = 50_000
/** The edits for more axioms than that take a while in a long text. */
const mostAtOnce = 1_000
const mostUses = 10_000

export const threadTasks = {
  patch(text: Uint8Array, format: OntologyFormat, ontology: PackedOntology, changed: readonly number[]) {
    return patchText(bufferOn(text), format, new Ontology(ontology), changed)
  },
  layOut(text: Uint8Array, format: OntologyFormat, ontology: PackedOntology): LaidOutText {
    return layOut(bufferOn(text), format, new Ontology(ontology))
  },
  compare(text: Uint8Array, format: OntologyFormat, ontology: PackedOntology): boolean {
    return saysTheSame(bufferOn(text), format, new Ontology(ontology))
  },
  undeclared(text: Uint8Array, format: OntologyFormat, declarations: readonly AxiomOf<"Declaration">[]) {
    return undeclaredIn(bufferOn(text), format, declarations)
  },
}

/** A text that is ready to be changed. */
interface PreparedText {
  readonly text: Buffer
  readonly format: OntologyFormat
  /** Looking for them takes a while in long texts; a thread that changes one does so itself. */
  readonly blocks?: BlockText
  /** The edits for an ontology with this fingerprint. */
  readonly known?: { readonly fingerprint: string; readonly edits: readonly TextEdit[] }
}

/** `changed` are the axioms in which ontology and text differ by now. */
export async function prepareText(
  text: Buffer,
  format: OntologyFormat,
  ontology: Ontology,
  changed: ReadonlySet<number>,
): Promise<PreparedText> {
  const patcher = patchers[format]
  // All of a JSON text is gone through, which would keep others waiting here.
  if (text.length <= longestAtOnce || !patcher || format === "jsonld") return { text, format }
  if (changed.size <= mostAtOnce) return { text, format, blocks: await inSlices(patcher(text)) }
  const { fingerprint } = ontology
  const names = await inSlices(findOnlyRename(ontology, split(ontology, changed)))
  if (!names) return { text, format }
  const blocks = await inSlices(patcher(text))
  return blocks.hidesNames
    ? { text, format }
    : { text, format, known: { fingerprint, edits: blocks.rename(names) } }
}

type Rounds = readonly (readonly TextEdit[])[]

/**
 * The edits, round after round, that make a text say what the ontology says at the moment of the call; undefined when it has to
 * be written anew. See `patchText`.
 */
export async function changeText(
  prepared: PreparedText,
  ontology: Ontology,
  changed: ReadonlySet<number>,
): Promise<Rounds | undefined> {
  try {
    return await findRounds(prepared, ontology, changed)
  } catch (error) {
    // No fault in here may keep anybody from saving, nor from the source of a draft.
    console.error("A text could not be changed piece by piece:", error)
    return undefined
  }
}

async function findRounds(
  { text, format, blocks, known }: PreparedText,
  ontology: Ontology,
  changed: ReadonlySet<number>,
): Promise<Rounds | undefined> {
  if (changed.size === 0) return []
  if (!patchers[format]) return undefined
  if (known && known.edits.length > 0 && known.fingerprint === ontology.fingerprint) return [known.edits]
  if (text.length <= longestAtOnce && changed.size <= mostAtOnce)
    return patchText(text, format, ontology, changed)
  const isQuick = blocks && changed.size <= mostAtOnce && !isUsedMuch(ontology, changed)
  const edits = isQuick ? patchBlocks(blocks, format, ontology, changed) : undefined
  if (edits) return [edits]
  const packed = ontology.pack(false)
  const numbers = [...changed]
  return inThread("patch", await EditedText.of(text).copy(), format, packed, numbers)
}

/** Whether something was changed that very many axioms name: the text is read wherever it names that. */
function isUsedMuch(ontology: Ontology, changed: ReadonlySet<number>): boolean {
  return [...namesIn(ontology, split(ontology, changed), false)].some(name =>
    entityKinds.some(kind => ontology.countUses(name, kind) > mostUses),
  )
}

/** The text after all rounds. */
export function withRounds(text: Buffer, rounds: Rounds): EditedText {
  return rounds.reduce((now, edits) => now.with(edits), EditedText.of(text))
}

/** What an ontology says by now, and in which axioms the text differs. */
interface ChangedOntology {
  readonly ontology: Ontology
  readonly changed: ReadonlySet<number>
}

/** The text for an ontology that others go on with: `read` is called at the moment whose state that is. */
export async function textFor(
  text: Buffer,
  format: OntologyFormat,
  read: () => ChangedOntology,
): Promise<EditedText> {
  const before = read()
  const prepared = await prepareText(text, format, before.ontology, before.changed)
  const { ontology, changed } = read()
  const edits = await changeText(prepared, ontology, changed)
  if (edits) return withRounds(text, edits)
  return EditedText.of((await layOutText(text, format, read().ontology)).text)
}

/** What a text says may be little, and what it is to say very much. */
function isShort(text: Buffer, { size }: Ontology): boolean {
  return text.length <= longestAtOnce && size <= mostAtOnce
}

interface LaidOutText {
  readonly text: Uint8Array
  /** People will want to know: the old text looked otherwise, if only in its order. */
  readonly isUnlike: boolean
}

/** What the ontology says at the moment of the call in a layout of our own, with the comments of its text. */
export async function layOutText(
  text: Buffer,
  format: OntologyFormat,
  ontology: Ontology,
): Promise<LaidOutText> {
  if (isShort(text, ontology)) return layOut(text, format, ontology)
  const packed = ontology.pack(false)
  return inThread("layOut", await EditedText.of(text).copy(), format, packed)
}

export function layOut(text: Buffer, format: OntologyFormat, ontology: Ontology): LaidOutText {
  return { text: inOwnLayout(text, format, ontology), isUnlike: !isInOwnLayout(text, format) }
}

function inOwnLayout(text: Buffer, format: OntologyFormat, ontology: Ontology): Buffer {
  const now = withRelativeLinks(text, Buffer.from(ontologyBytes(ontology, format)), format)
  try {
    return completeText(withTitles(text, now, format, ontology), format, ontology)
  } catch (error) {
    console.error("The comments of a text could not be kept:", error)
    return now
  }
}

function isInOwnLayout(text: Buffer, format: OntologyFormat): boolean {
  try {
    return inOwnLayout(text, format, parseWithComments(text, format).ontology).equals(text)
  } catch (error) {
    if (error instanceof SyntaxFault) return false
    throw error
  }
}

/** Whether a text says what the ontology says at the moment of the call. */
export async function isTextOf(text: Buffer, format: OntologyFormat, ontology: Ontology): Promise<boolean> {
  if (isShort(text, ontology)) return saysTheSame(text, format, ontology)
  const packed = ontology.pack(false)
  return inThread("compare", await EditedText.of(text).copy(), format, packed)
}

/** Which of some declarations a text leaves out. */
export async function findUndeclared(
  text: Buffer,
  format: OntologyFormat,
  declarations: readonly AxiomOf<"Declaration">[],
): Promise<readonly AxiomOf<"Declaration">[]> {
  if (declarations.length === 0 || text.length <= longestAtOnce)
    return declarations.length === 0 ? [] : undeclaredIn(text, format, declarations)
  return inThread("undeclared", await EditedText.of(text).copy(), format, declarations)
}
