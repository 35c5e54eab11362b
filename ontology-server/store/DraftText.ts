import type { AxiomChanges } from "../owl/axioms.ts"
import { Refusal } from "../Refusal.ts"
import type { TextsToMerge } from "../texts/mergeTexts.ts"
import { applyEdits, type TextEdit, textEdit } from "../texts/TextEdit.ts"
import { type AppendLog, type LogEntry, readBody } from "./AppendLog.ts"
import type { DraftTextRecord, LogRecord } from "./ChangeSet.ts"

/** A text that others have made, and the version of it. */
export interface KnownText {
  readonly text: Buffer
  readonly version: number
}

interface DraftTyping extends Pick<TextsToMerge, "base" | "typed"> {
  /** What others have done to the base later is not in these texts. */
  readonly version: number
}

/** What the log keeps of a typed text: where it differs from its base, and that when it is a new one. */
interface LoggedTyping {
  readonly base?: string
  readonly edit: TextEdit
}

/**
 * What the author of a private draft has typed into its source view, with comments and layout. Only the log has these texts, so that
 * a pull request finds the one that belongs to it, and drafts without any cost nothing.
 */
export class DraftText {
  readonly #log: AppendLog<LogRecord, readonly AxiomChanges[]>
  readonly #logPath: string
  /** What was typed up to this time is public. */
  readonly #publishedUpTo: () => string
  #typings: readonly LogEntry<DraftTextRecord>[] = []
  #forgottenAt = ""

  constructor(
    log: AppendLog<LogRecord, readonly AxiomChanges[]>,
    logPath: string,
    publishedUpTo: () => string,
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

  async read(): Promise<DraftTyping | undefined> {
    if (!this.isTyped) return undefined
    const last = this.#typings.length - 1
    const typing = await this.#typingAt(last)
    // What came after a published text goes on from that.
    const published = this.#typings.findLastIndex(({ head }) => head.time <= this.#publishedUpTo())
    if (published < this.#beginOf(last)) return typing
    const { typed: base } = await this.#typingAt(published)
    return { ...typing, base, version: Date.parse(this.#typings[published]!.head.time) }
  }

  /** The last text that was typed up to some time, though it may be public since. */
  async readUpTo(time: string): Promise<DraftTyping | undefined> {
    const last = this.#typings.findLastIndex(({ head }) => head.time <= time)
    return last < 0 ? undefined : this.#typingAt(last)
  }

  async #typingAt(index: number): Promise<DraftTyping> {
    const begin = this.#beginOf(index)
    const base = await this.#baseAt(begin)
    const typed = applyEdits(base, [(await this.#read(index)).edit])
    return { base, typed, version: this.#typings[begin]?.head.version ?? 0 }
  }

  #beginOf(last: number): number {
    return this.#typings.findLastIndex(({ head }, index) => index <= last && head.version !== undefined)
  }

  async #baseAt(begin: number): Promise<Buffer> {
    return Buffer.from((await this.#read(begin)).base ?? "")
  }

  async #read(index: number): Promise<LoggedTyping> {
    const typing = this.#typings[index]
    if (!typing) throw new Refusal("failed", "What was typed into this draft's source is not in its log.")
    return readBody(this.#logPath, typing.body)
  }

  /** Goes on from a text that was typed into the former one, or else into `base`. */
  async type(text: Buffer, time: string, base?: KnownText): Promise<void> {
    const former = base?.text ?? (await this.#baseAt(this.#beginOf(this.#typings.length - 1)))
    const edit = textEdit(0, former.toString(), text.toString())
    const typing: LoggedTyping = { ...(base && { base: base.text.toString() }), edit }
    await this.#write({ type: "draftText", time, ...(base && { version: base.version }) }, typing)
  }

  /** But for its axioms, the draft's text is the shared one again. */
  forget(time: string): Promise<void> {
    return this.#write({ type: "draftText", time, isForgotten: true })
  }

  async #write(head: DraftTextRecord, typing?: LoggedTyping): Promise<void> {
    const body = typing && Buffer.from(JSON.stringify(typing))
    this.follow({ head, body: await this.#log.append(head, body, () => {}) })
  }

  /** Somebody has deleted the log. */
  lose(): void {
    this.#typings = []
  }
}
