import type { AxiomChanges } from "../owl/axioms.ts"
import type { ChangesSince } from "../owl/ChangesSince.ts"
import { textFor } from "../texts/changeText.ts"
import { mergeTexts } from "../texts/mergeTexts.ts"
import type { AppendLog } from "./AppendLog.ts"
import type { LogRecord } from "./ChangeSet.ts"
import type { DraftBase } from "./DraftBase.ts"
import { DraftTypings, type KnownText } from "./DraftTypings.ts"
import type { OpenOntology } from "./OpenOntology.ts"

/** What only the open draft itself can do. */
export interface TextHands {
  readonly log: AppendLog<LogRecord, readonly AxiomChanges[]>
  readonly logPath: string
  /** One text after the other. */
  readonly inTurn: (work: () => Promise<void>) => Promise<void>
  /** Gives the time from which on the draft has another text. */
  readonly newVersion: () => string
}

/**
 * The source of a private draft, in the format of the shared file: that file's text with what the draft says, until its author types
 * comments or layout. From then on it is what was typed, and changes with the draft's axioms.
 */
export class DraftText {
  readonly #draft: OpenOntology
  readonly #base: DraftBase
  readonly #hands: TextHands
  readonly typings: DraftTypings
  /**
   * What has changed since the draft said what was typed last. Nobody knows that after a restart: then the text is read again, and the
   * one that it becomes is kept.
   */
  #known: { readonly since: ChangesSince; readonly text?: Buffer } | undefined

  constructor(draft: OpenOntology, base: DraftBase, hands: TextHands) {
    this.#draft = draft
    this.#base = base
    this.#hands = hands
    this.typings = new DraftTypings(hands.log, hands.logPath, before =>
      base.shared.textPublishedUpTo(base.author, before),
    )
  }

  /** `begin` is called at the moment whose state the text has. */
  async now(begin: () => void): Promise<Buffer> {
    const { format, ontology } = this.#draft
    const { latest } = this.typings
    const typing = await this.typings.read()
    if (latest !== this.typings.latest) return this.now(begin)
    if (!typing) return this.#fromShared(begin)
    if (this.#known) {
      const { since, text = typing.typed } = this.#known
      return textFor(text, format, () => {
        begin()
        return { ontology, changed: since.changed }
      })
    }
    begin()
    const since = ontology.changesFromNow()
    const text = await mergeTexts(typing, format, ontology)
    if (latest === this.typings.latest) this.#known ??= { since, text }
    return text
  }

  async #fromShared(begin: () => void): Promise<Buffer> {
    const { format, ontology } = this.#draft
    await this.#base.shared.typingEnded()
    const { text, since } = await this.#base.shared.storedText()
    return textFor(text, format, () => {
      begin()
      const { mine, theirs } = this.#base
      // In a table that both share, what differs twice is the same again.
      const changed = new Set(since.changed)
      for (const axiom of [...mine, ...theirs]) if (!changed.delete(axiom)) changed.add(axiom)
      return { ontology, changed }
    })
  }

  /** Others have typed comments or layout that are not in here yet. */
  get isBehind(): boolean {
    return this.typings.isTyped && this.#base.shared.textVersion > this.typings.version
  }

  /** Goes on from a text that was typed `into` the one that was shown. */
  async type(text: Buffer, into: KnownText, since: ChangesSince, time: string): Promise<void> {
    await this.typings.type(text, time, this.typings.isTyped ? undefined : into)
    this.#known = { since }
  }

  /** Brings comments and layout of the shared text into what was typed. */
  async pull(): Promise<void> {
    const { shared } = this.#base
    if (!this.isBehind) return
    await this.#hands.inTurn(async () => {
      const typing = await this.typings.read()
      await shared.typingEnded()
      const version = shared.sourceVersion
      if (!typing) return
      const { text: latest } = await shared.storedText()
      await this.#goOn({ ...typing, latest }, { text: latest, version })
    })
  }

  /** Takes up again what was published up to some time, and is public no more. */
  async restore(upTo: string): Promise<void> {
    const { shared, author } = this.#base
    if (!shared.hasTextOf(author, upTo)) return
    await this.#hands.inTurn(async () => {
      const former = await this.typings.readPublished(upTo)
      if (!former) return
      await shared.typingEnded()
      const version = shared.sourceVersion
      const { text: latest } = await shared.storedText()
      const typing = await this.typings.read()
      const now = typing
        ? { ...typing, version: this.typings.version }
        : { base: latest, typed: latest, version }
      const without = { base: former.typed, typed: former.base, latest: now.base }
      const base = await mergeTexts(without, this.#draft.format, this.#draft.ontology)
      await this.#goOn({ ...former, latest: now.typed }, { text: base, version: now.version })
    })
  }

  async #goOn(texts: Parameters<typeof mergeTexts>[0], into: KnownText): Promise<void> {
    const { format, ontology } = this.#draft
    const since = ontology.changesFromNow()
    const text = await mergeTexts(texts, format, ontology)
    await this.typings.type(text, this.#hands.newVersion(), into)
    this.#known = { since }
  }

  /** But for its axioms, the draft has the shared text again. */
  async forget(): Promise<void> {
    if (this.typings.isTyped) await this.#hands.inTurn(() => this.typings.forget(this.#hands.newVersion()))
  }
}
