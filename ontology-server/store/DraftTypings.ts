import type { AxiomChanges } from "../owl/axioms.ts"
import { bufferOn } from "../owl/ontologyTasks.ts"
import { tasksOf } from "../owl/runInThread.ts"
import { Refusal } from "../Refusal.ts"
import type { TextsToMerge } from "../texts/mergeTexts.ts"
import { applyEdits, type TextEdit, textEdit } from "../texts/TextEdit.ts"
import { type AppendLog, type BodyPosition, type LogEntry, lengthOf, readBody } from "./AppendLog.ts"
import type { DraftTextRecord, LogRecord } from "./ChangeSet.ts"
import { longestAtOnce } from "./LoggedContent.ts"

/** A text that others have made, and the version of it. */
export interface KnownText {
  readonly text: Buffer
  readonly version: number
}

type DraftTyping = Pick<TextsToMerge, "base" | "typed">

/** What the log keeps of a typed text: where it differs from its base, and that when it is a new one. */
interface LoggedTyping {
  readonly base?: string
  readonly edit: TextEdit
}

export const threadTasks = {
  async read(
    log: string,
    begin: BodyPosition,
    typing: BodyPosition,
  ): Promise<Record<"base" | "typed", Uint8Array>> {
    const { base: text = "" } = await readBody<LoggedTyping>(log, begin)
    const { edit } = await readBody<LoggedTyping>(log, typing)
    const base = Buffer.from(text)
    return { base, typed: applyEdits(base, [edit]) }
  },

  async write(text: Uint8Array, former: Uint8Array, isNewBase: boolean): Promise<Uint8Array> {
    const base = bufferOn(former).toString()
    const edit = textEdit(0, base, bufferOn(text).toString())
    const typing: LoggedTyping = { ...(isNewBase && { base }), edit }
    return Buffer.from(JSON.stringify(typing))
  },
}

const inThread = tasksOf<typeof threadTasks>(new URL("./DraftTypings.ts", import.meta.url))

/** Others need not wait for long texts. */
function tasksFor(length: number): typeof threadTasks {
  if (length <= longestAtOnce) return threadTasks
  return {
    read: (...args) => inThread("read", ...args),
    // The thread keeps what it gets.
    write: (text, former, isNewBase) =>
      inThread("write", Uint8Array.from(text), Uint8Array.from(former), isNewBase),
  }
}

/**
 * The texts that the author of a private draft has typed. Only the log has them, so that a pull request finds the one that belongs to
 * it, and drafts without any cost nothing.
 */
export class DraftTypings {
  readonly #log: AppendLog<LogRecord, readonly AxiomChanges[]>
  readonly #logPath: string
  /** What was typed up to this time is public, and was before some other time. */
  readonly #publishedUpTo: (before?: string) => string
  #typings: readonly LogEntry<DraftTextRecord>[] = []
  #forgottenAt = ""

  constructor(
    log: AppendLog<LogRecord, readonly AxiomChanges[]>,
    logPath: string,
    publishedUpTo: (before?: string) => string,
  ) {
    this.#log = log
    this.#logPath = logPath
    this.#publishedUpTo = publishedUpTo
  }

  /** Takes note of a line in the log, the oldest first. */
  follow(typing: LogEntry<DraftTextRecord>): void {
    if (typing.head.isForgotten) this.#forgottenAt = typing.head.time
    else this.#typings = [...this.#typings, typing]
  }

  /** The draft's text differs from the shared one in more than axioms. */
  get isTyped(): boolean {
    return this.isTypedAfter(this.#publishedUpTo())
  }

  isTypedAfter(time: string): boolean {
    const latest = this.#typings.at(-1)?.head.time ?? ""
    return latest > time && latest > this.#forgottenAt
  }

  /** Another one after each typing. */
  get latest(): LogEntry<DraftTextRecord> | undefined {
    return this.#typings.at(-1)
  }

  /** What is not public yet. */
  async read(): Promise<DraftTyping | undefined> {
    return this.isTyped ? this.#readFrom(this.#typings.length - 1, this.#publishedUpTo()) : undefined
  }

  /** What was published of it up to some time. */
  async readPublished(upTo: string): Promise<DraftTyping | undefined> {
    const last = this.#typings.findLastIndex(({ head }) => head.time <= upTo)
    return last < 0 ? undefined : this.#readFrom(last, this.#publishedUpTo(upTo))
  }

  async #readFrom(last: number, publishedUpTo: string): Promise<DraftTyping> {
    const typing = await this.#typingAt(last)
    const published = this.#publishedBefore(last, publishedUpTo)
    return published < 0 ? typing : { ...typing, base: (await this.#typingAt(published)).typed }
  }

  /** The last version of the shared text that is in the latest one. */
  get version(): number {
    const last = this.#typings.length - 1
    const published = this.#typings[this.#publishedBefore(last, this.#publishedUpTo())]
    return published
      ? Date.parse(published.head.time)
      : (this.#typings[this.#beginOf(last)]?.head.version ?? 0)
  }

  /** A text goes on from the last one that was published, unless it was typed into another one; -1 when there is none such. */
  #publishedBefore(last: number, upTo: string): number {
    const published = this.#typings.findLastIndex(({ head }, index) => index < last && head.time <= upTo)
    return published < this.#beginOf(last) ? -1 : published
  }

  async #typingAt(index: number): Promise<DraftTyping> {
    const begin = this.#typings[this.#beginOf(index)]
    const typing = this.#typings[index]
    if (!begin || !typing) throw new Refusal("failed", "A typed text is missing in this draft's log.")
    const bodies = [begin.body, typing.body] as const
    const { base, typed } = await tasksFor(lengthOf(bodies)).read(this.#logPath, ...bodies)
    return { base: bufferOn(base), typed: bufferOn(typed) }
  }

  #beginOf(last: number): number {
    return this.#typings.findLastIndex(({ head }, index) => index <= last && head.version !== undefined)
  }

  /** Goes on from a text that was typed into the former one, or else into `base`. */
  async type(text: Buffer, time: string, base?: KnownText): Promise<void> {
    const former = base?.text ?? (await this.#typingAt(this.#typings.length - 1)).base
    const typing = await tasksFor(text.length).write(text, former, base !== undefined)
    await this.#write({ type: "draftText", time, ...(base && { version: base.version }) }, typing)
  }

  /** But for its axioms, the draft's text is the shared one again. */
  forget(time: string): Promise<void> {
    return this.#write({ type: "draftText", time, isForgotten: true })
  }

  async #write(head: DraftTextRecord, typing?: Uint8Array): Promise<void> {
    this.follow({ head, body: await this.#log.append(head, typing, () => {}) })
  }

  /** Somebody has deleted the log. */
  lose(): void {
    this.#typings = []
  }
}
