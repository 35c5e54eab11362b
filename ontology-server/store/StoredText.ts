import { readdir, readFile, rm } from "node:fs/promises"
import { dirname, join } from "node:path"
import { crc32 } from "node:zlib"
import type { BodyPosition } from "../disk/AppendLog.ts"
import { isMissing } from "../disk/isMissing.ts"
import { replaceFile } from "../disk/replaceFile.ts"
import type { ChangesSince } from "../owl/ChangesSince.ts"
import { inUtf8 } from "../owl/decodeText.ts"
import type { OntologyFormat } from "../owl/formats.ts"
import type { Ontology } from "../owl/Ontology.ts"
import { writeOntology } from "../owl/writeOntology.ts"
import { changeText, isTextOf, layOutText, prepareText, withRounds } from "../texts/changeText.ts"
import { EditedText } from "../texts/EditedText.ts"
import { commentsBetween, differenceFrom } from "../texts/readBack.ts"
import { readWithComments } from "../texts/readWithComments.ts"
import { opposite, type TextEdit, textEdit } from "../texts/TextEdit.ts"
import { timeSlices } from "../timeSlices.ts"
import { untouched } from "./ChangeHistory.ts"

/** A text of the file, and which change sets it holds. Both are short signs of much longer things. */
export interface TextVersion {
  readonly text: string
  readonly changes: string
}

/** By these the change log knows a text again, and what is left of it when its end is missing. */
export interface TextSigns {
  readonly sign: string
  readonly beginnings: readonly string[]
}

/** What the change log keeps of a text that lies beside the file; `changes` when the way back ends at it. */
export interface TypedText {
  readonly text: string
  readonly changes?: string
  /** Comments stand in the change sets; before they did, only the text had them. */
  readonly hasComments?: true
}

/** A text beside the file, as somebody has typed it since the last save. */
interface TypedBeside {
  readonly path: string
  /** The change sets in force at that moment, when more than axioms was typed: no undo takes that back. */
  readonly changes: string | undefined
  /** Those that came with it, or with the typed texts from which it goes on. */
  readonly by: readonly string[]
  /** In which axioms the ontology differs from it. */
  readonly since: ChangesSince
}

/** What the change log keeps of a save: the way back to the text before it. */
export interface SavedText {
  readonly from: TextVersion
  readonly to: TextVersion
}

/** Round after round, each on the text that the one before it has made. */
export type SavedEdits = readonly (readonly TextEdit[])[]

export interface KnownSave extends SavedText {
  readonly edits: BodyPosition
}

/** Texts that are written anew are kept for the way back up to this size. */
const longestKept = 5_000_000
/** So many saves are taken back in one. */
const mostSteps = 100

/** The ontology at one moment of a save, while others go on with it. */
interface Moment {
  readonly changes: string
  readonly fingerprint: string
  readonly since: ChangesSince
}

interface NewText {
  readonly text: EditedText
  readonly edits: SavedEdits
  /** In another layout than the text before. */
  readonly isLaidOut?: boolean
}

interface FinishedSave {
  readonly saved: SavedText
  readonly edits: SavedEdits
  /** The file has another layout now. */
  readonly isLaidOut: boolean
}

/** What the text needs to know of its ontology's change log. */
export interface KnownChanges {
  /** A sign for the change sets in force, the same whenever it is these. */
  readonly inForce: () => string
  readonly isInForce: (changeSetId: string) => boolean
  /** Waits until everything that the ontology says is on disk: the file must not hold an edit that the log then fails to keep. */
  readonly isWriting: () => boolean
  readonly settled: () => Promise<void>
  readonly readEdits: (position: BodyPosition) => Promise<SavedEdits>
  /** Resolves when the log knows that the file, whose text has the sign `from`, gets another one next. */
  readonly expect: (from: string, to: TextSigns) => Promise<unknown>
}

/**
 * The text of an ontology's file. A save changes it only where the ontology has changed; when the same change sets are in force
 * as at an earlier save, it gets that text back.
 */
export class StoredText {
  readonly #path: string
  readonly #format: OntologyFormat
  readonly #ontology: Ontology
  readonly #changes: KnownChanges
  #typed: TypedBeside | undefined
  /** In which axioms the ontology differs from the file. */
  #since: ChangesSince
  readonly #saves: KnownSave[] = []
  /** What the ontology says by the signs of its texts, of which the first is only known when it is read. */
  readonly #fingerprints = new Map<string, string>()
  #firstFingerprint: string | undefined

  /** For an ontology that says what its file says. */
  constructor(path: string, format: OntologyFormat, ontology: Ontology, changes: KnownChanges) {
    this.#path = path
    this.#format = format
    this.#ontology = ontology
    this.#changes = changes
    this.#since = ontology.changesFromNow()
    this.#firstFingerprint = ontology.fingerprint
  }

  /** The file lacks a text that somebody has typed. */
  get isTyped(): boolean {
    return this.#inUse !== undefined
  }

  /** The typed text, unless all that came with it is undone: then the file still has the text from before. */
  get #inUse(): TypedBeside | undefined {
    const typed = this.#typed
    return typed && (typed.changes !== undefined || typed.by.some(this.#changes.isInForce))
      ? typed
      : undefined
  }

  /**
   * Goes on from a text as somebody has typed it, once `keep` has written the record into the log: until then the former one counts.
   * `since` knows what has changed after the ontology said the same. Comments that came without a change set are no undo step and stay
   * when others are undone. No save may run meanwhile.
   */
  async type(
    text: Buffer,
    since: ChangesSince,
    changeSetId: string | undefined,
    keep: (typed: TypedText) => Promise<unknown>,
  ): Promise<void> {
    const sign = await signOf(EditedText.of(text))
    const path = this.#typedPath(sign)
    await replaceFile(path, text)
    const former = this.#typed
    const endsWay = changeSetId === undefined || this.#inUse?.changes !== undefined
    const changes = endsWay ? this.#changes.inForce() : undefined
    await keep({ text: sign, ...(changes !== undefined && { changes }) })
    const by = [...(this.#inUse?.by ?? []), ...(changeSetId === undefined ? [] : [changeSetId])]
    this.#typed = { path, changes, by, since }
    if (former && former.path !== path) await rm(former.path, { force: true })
  }

  /**
   * The same after a restart. The ontology may say more than the text: others had changed it meanwhile, or a kill has cut off a save
   * that had replaced the file already.
   */
  async resume({ text: sign, changes, hasComments }: TypedText, by: readonly string[]): Promise<void> {
    const path = this.#typedPath(sign)
    const text = await readFile(path).catch(() => undefined)
    if (!text || (await signOf(EditedText.of(text))) !== sign) return
    const { ontology: said } = await readWithComments(text, this.#format)
    const comments = commentsBetween(this.#ontology, said)
    if (!hasComments) this.#ontology.apply(comments)
    const since = this.#ontology.changesFromNow()
    this.#typed = { path, changes, by, since }
    const { added, removed } = differenceFrom(said, this.#format, this.#ontology)
    const differing = [...added, ...removed, ...(hasComments ? [...comments.added, ...comments.removed] : [])]
    for (const axiom of differing) since.toggle(this.#ontology.table.intern(axiom))
  }

  /** Removes typed texts of which a kill has kept the log from knowing. */
  async removeUnknown(): Promise<void> {
    const folder = dirname(this.#path)
    for (const name of await readdir(folder)) {
      const path = join(folder, name)
      if (path.startsWith(this.#typedPath("")) && path !== this.#typed?.path) await rm(path, { force: true })
    }
  }

  #typedPath(sign: string): string {
    return `${this.#path}.typed-${sign}`
  }

  /** Takes note of a save that the log has kept, the oldest first. */
  remember(save: KnownSave): void {
    this.#saves.push(save)
  }

  /** Brings the file up to date. `begin` is called at the moment whose state the file will hold. */
  async save(begin: () => void): Promise<FinishedSave> {
    const { from, moment, made, typedChanges } = await this.#next(begin)
    const typed = this.#typed
    const signs = await signsOf(made.text)
    const { sign: to } = signs
    await this.#changes.expect(await signOfFile(this.#path), signs)
    await replaceFile(this.#path, made.text.blocks())
    this.#since = moment.since
    this.#typed = undefined
    this.#fingerprints.set(to, moment.fingerprint)
    if (typed) await rm(typed.path, { force: true })
    const known = this.#saves.findLast(({ to }) => to.text === from)
    return {
      saved: {
        from: {
          text: from,
          changes: typedChanges ?? known?.to.changes ?? (this.#saves.length === 0 ? untouched : ""),
        },
        to: { text: to, changes: moment.changes },
      },
      edits: made.edits,
      isLaidOut: made.isLaidOut === true,
    }
  }

  /** The typed text, else that of the file, and what has changed since the ontology said the same. */
  async read(): Promise<{ readonly text: Buffer; readonly since: ChangesSince }> {
    const { path, since } = this.#shown
    const bytes = await readFile(path).catch(error => {
      if (since === this.#shown.since && !isMissing(error)) throw error
    })
    // A save may have come in between.
    if (since !== this.#shown.since) return this.read()
    if (bytes) return { text: inUtf8(bytes), since }
    // Somebody has deleted the file.
    const sinceNow = this.#ontology.changesFromNow()
    return { text: inUtf8(await writeOntology(this.#ontology, this.#format)), since: sinceNow }
  }

  get #shown(): Pick<TypedBeside, "path" | "since"> {
    return this.#inUse ?? { path: this.#path, since: this.#since }
  }

  /** What a save would write now. `begin` is called at the moment whose state that is. */
  async now(begin: () => void): Promise<EditedText> {
    const { since } = this.#shown
    const next = await this.#next(begin).catch(error => {
      if (since === this.#shown.since) throw error
    })
    // After a save that came in between, the text before it would lack what has been saved.
    return next && since === this.#shown.since ? next.made.text : this.now(begin)
  }

  async #next(begin: () => void): Promise<NextText> {
    const typed = this.#inUse
    const { since } = typed ?? { since: this.#since }
    const file = await readExisting(this.#path)
    if (!file && !typed) return { from: noText, ...(await this.#replaceLost(begin)) }
    // A text in another encoding is in UTF-8 from now on.
    const stored = inUtf8(file ?? Buffer.alloc(0))
    const from = await signOf(EditedText.of(stored))
    if (this.#firstFingerprint !== undefined) this.#fingerprints.set(from, this.#firstFingerprint)
    this.#firstFingerprint = undefined
    if (typed) {
      const text = await readExisting(typed.path)
      // Somebody has deleted it; the ontology is still here.
      if (!text) return { from, ...(await this.#writeAnew(stored, begin)) }
      const { moment, made } = (await this.#patch(text, since, begin)) ?? (await this.#writeAnew(text, begin))
      const { changes } = typed
      if (changes !== undefined)
        return { from: await signOf(EditedText.of(text)), typedChanges: changes, moment, made }
      const isShort = stored.length + text.length <= longestKept
      const edits = isShort ? [[textEdit(0, stored.toString(), text.toString())], ...made.edits] : []
      return { from, moment, made: { ...made, edits } }
    }
    const next =
      (await this.#takeBack(stored, from, begin)) ??
      (await this.#patch(stored, since, begin)) ??
      (await this.#writeAnew(stored, begin))
    return { from, ...next }
  }

  /** Brings the file up to date when there is no way back any more to its earlier texts. */
  async saveForGood(): Promise<void> {
    this.#saves.length = 0
    await this.save(() => {})
  }

  async #takeBack(text: Buffer, from: string, begin: () => void): Attempt {
    const inForce = this.#changes.inForce()
    const earlier = await this.#earlierText(text, from, inForce)
    if (!earlier) return undefined
    const whole = await earlier.text.joined()
    return this.#attempt(begin, async moment => {
      const isSame = moment.changes === inForce
      const isKnown = moment.fingerprint === this.#fingerprints.get(earlier.sign)
      return isSame && (isKnown || (await isTextOf(whole, this.#format, this.#ontology)))
        ? earlier
        : undefined
    })
  }

  /** What the file said when the same change sets were in force. */
  async #earlierText(text: Buffer, from: string, inForce: string) {
    const way: KnownSave[] = []
    let sign = from
    let isFound = false
    for (const save of this.#saves.toReversed()) {
      if (save.to.text !== sign) continue
      way.push(save)
      sign = save.from.text
      // A save that took others back leads to where the way has been.
      const before = way.findIndex(({ to }) => to.text === sign)
      if (before >= 0) way.length = before
      isFound = save.from.changes === inForce
      if (isFound || way.length === mostSteps) break
    }
    if (!isFound) return undefined
    const edits: TextEdit[][] = []
    for (const save of way) {
      // A damaged record ends the way back, and no save.
      const made = await this.#changes.readEdits(save.edits).catch(() => undefined)
      if (!made) return undefined
      edits.push(...made.toReversed().map(round => opposite(round)))
    }
    const earlier = withRounds(text, edits)
    return (await signOf(earlier)) === sign ? { text: earlier, sign, edits } : undefined
  }

  async #patch(text: Buffer, since: ChangesSince, begin: () => void): Attempt {
    const prepared = await prepareText(text, this.#format, this.#ontology, since.changed)
    return this.#attempt(begin, async () => {
      const edits = await changeText(prepared, this.#ontology, new Set(since.changed))
      return edits && { text: withRounds(text, edits), edits }
    })
  }

  async #writeAnew(text: Buffer, begin: () => void) {
    const attempt = await this.#attempt(begin, async () => {
      const { text: written, isUnlike } = await layOutText(text, this.#format, this.#ontology)
      const now = Buffer.from(written)
      const isShort = text.length + now.length <= longestKept
      const edits = isShort ? [[textEdit(0, text.toString(), now.toString())]] : []
      return { text: EditedText.of(now), edits, isLaidOut: isUnlike }
    })
    return attempt!
  }

  /** Somebody has deleted the file; the ontology is still here. */
  async #replaceLost(begin: () => void) {
    const attempt = await this.#attempt(begin, async () => {
      return { text: EditedText.of(await writeOntology(this.#ontology, this.#format)), edits: [] }
    })
    return attempt!
  }

  /** `work` begins with the ontology as it is at the moment, and must have taken from it all that it needs when it first waits. */
  async #attempt(begin: () => void, work: (moment: Moment) => Promise<NewText | undefined>): Attempt {
    while (this.#changes.isWriting()) await this.#changes.settled()
    begin()
    const moment = {
      changes: this.#changes.inForce(),
      fingerprint: this.#ontology.fingerprint,
      since: this.#ontology.changesFromNow(),
    }
    const made = await work(moment)
    return made && { moment, made }
  }
}

interface Attempted {
  readonly moment: Moment
  readonly made: NewText
}

type Attempt = Promise<Attempted | undefined>

interface NextText extends Attempted {
  /** The sign of the text before it, and what was in force when that was typed. */
  readonly from: string
  readonly typedChanges?: string
}

async function readExisting(path: string): Promise<Buffer | undefined> {
  return readFile(path).catch(error => {
    if (!isMissing(error)) throw error
    return undefined
  })
}

const noText = "0-0"

export async function signOfFile(path: string): Promise<string> {
  return signOf(EditedText.of(inUtf8((await readExisting(path)) ?? Buffer.alloc(0))))
}

export async function signOf(text: EditedText): Promise<string> {
  return (await signsOf(text)).sign
}

export async function signsOf(text: EditedText): Promise<TextSigns> {
  const beginnings = await beginningsOf(text)
  return { sign: `${text.length}-${beginnings.at(-1) ?? 0}`, beginnings }
}

/** Checksums of a text's first twentieth, its first two and so on. What is left of a longer text has fewer of them. */
export async function beginningsOf(text: EditedText, length = text.length): Promise<readonly string[]> {
  const pause = timeSlices()
  const sums: string[] = []
  let sum = 0
  let place = 0
  for (const block of text.blocks()) {
    const start = place
    for (let next = place; next === place; ) {
      next = Math.ceil(((sums.length + 1) * length) / 20)
      const end = Math.min(next, start + block.length)
      sum = crc32(block.subarray(place - start, end - start), sum)
      place = end
      if (next === place) sums.push(sum.toString(36))
    }
    if (pause.isDue) await pause.take()
  }
  return sums
}

export function lengthBySign(sign: string): number {
  return Number.parseInt(sign, 10)
}
