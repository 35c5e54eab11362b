import type { AxiomChanges } from "../owl/axioms.ts"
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
    this.#typings = typing.head.isForgotten ? [] : [...this.#typings, typing]
  }

  /** The draft's text differs from the shared one in more than axioms. */
  get isTyped(): boolean {
    return this.isTypedAfter(this.#publishedUpTo())
  }

  isTypedAfter(time: string): boolean {
    return (this.#typings.at(-1)?.head.time ?? "") > time
  }

  async read(): Promise<DraftTyping | undefined> {
    return this.isTyped ? this.#readTyping(this.#typings.length - 1) : undefined
  }

  async #readTyping(last: number): Promise<DraftTyping> {
    const begin = this.#beginOf(last)
    const base = await this.#baseAt(begin)
    const typedAt = async (index: number) => applyEdits(base, [(await this.#read(index)).edit])
    const typed = await typedAt(last)
    // What came after a published text goes on from that.
    const published = this.#typings.findLastIndex(({ head }) => head.time <= this.#publishedUpTo())
    if (published >= begin && published < last)
      return {
        base: await typedAt(published),
        typed,
        version: Date.parse(this.#typings[published]!.head.time),
      }
    return { base, typed, version: this.#typings[begin]?.head.version ?? 0 }
  }

  #beginOf(last: number): number {
    return this.#typings.findLastIndex(({ head }, index) => index <= last && head.version !== undefined)
  }

  async #baseAt(begin: number): Promise<Buffer> {
    return Buffer.from((await this.#read(begin)).base ?? "")
  }

  #read(index: number): Promise<LoggedTyping> {
    return readBody(this.#logPath, this.#typings[index]!.body)
  }

  /** Goes on from a text that was typed into the former one, or else into `base`. */
  async type(text: Buffer, time: string, base?: KnownText): Promise<void> {
    const former = base?.text ?? (await this.#baseAt(this.#beginOf(this.#typings.length - 1)))
    const edit = textEdit(0, former.toString(), text.toString())
    const typing: LoggedTyping = { ...(base && { base: base.text.toString() }), edit }
    await this.#write({ type: "draftText", time, ...(base && { version: base.version }) }, typing)
  }

  /** Takes up again what was typed up to some time, though it has been public since. */
  async takeUpAgain(upTo: string, time: string): Promise<void> {
    const last = this.#typings.findLastIndex(({ head }) => head.time <= upTo)
    if (last < 0 || this.isTyped) return
    const { base, typed, version } = await this.#readTyping(last)
    await this.type(typed, time, { text: base, version })
  }

  /** But for its axioms, the draft's text is the shared one again. */
  async forget(time: string): Promise<void> {
    if (this.#typings.length > 0) await this.#write({ type: "draftText", time, isForgotten: true })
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
