import type { AxiomChanges } from "../owl/axioms.ts"
import type { ChangesSince } from "../owl/ChangesSince.ts"
import { textFor } from "../texts/changeText.ts"
import { mergeTexts, textOf } from "../texts/mergeTexts.ts"
import { inSlices } from "../timeSlices.ts"
import type { AppendLog } from "./AppendLog.ts"
import type { LogRecord } from "./ChangeSet.ts"
import type { DraftBase } from "./DraftBase.ts"
import { DraftTypings, type KnownText } from "./DraftTypings.ts"
import type { OpenOntology } from "./OpenOntology.ts"

/** What only the open draft itself can do. */
export interface TextHands {
  readonly log: AppendLog<LogRecord, readonly AxiomChanges[]>
  readonly logPath: string
  /** No other change of the text may run, which is for the caller to see to (`OpenOntology.withText`). */
  readonly change: (work: () => Promise<void>) => Promise<void>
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
    const { text, since } = await this.#base.shared.storedText()
    if (this.#base.mine.size > 0 && this.#base.theirs.size > 0) return this.#inSteps(text, since, begin)
    return textFor(text, format, () => {
      begin()
      const { mine, theirs } = this.#base
      return { ontology, changed: differing(since.changed, [...mine, ...theirs]) }
    })
  }

  /**
   * First what the draft does not know of others, then its own changes: in one, a class that others have added could be taken for the
   * former name of a new one here, which would get its comments.
   */
  async #inSteps(text: Buffer, { changed }: ChangesSince, begin: () => void): Promise<Buffer> {
    const { format, ontology } = this.#draft
    const { mine, theirs } = this.#base
    const unknown = differing(changed, theirs)
    const own = new Set(mine)
    const known = ontology.copy()
    const since = ontology.changesFromNow()
    await inSlices(known.toggle(own))
    const before = await textFor(text, format, () => ({ ontology: known, changed: unknown }))
    return textFor(before, format, () => {
      begin()
      return { ontology, changed: differing(own, since.changed) }
    })
  }

  /** Others have typed comments or layout that are not in here yet. */
  get isBehind(): boolean {
    return this.typings.isTyped && this.#base.shared.textVersion > this.typings.version
  }

  /** Goes on from a text that was typed `into` the one that was shown. */
  async type(text: Buffer, into: KnownText, since: ChangesSince, time: string): Promise<void> {
    await this.typings.type(text, time, this.typings.isTyped ? undefined : await this.#sharedIn(into))
    this.#known = { since }
  }

  /** What others have made of a text that was shown: the draft's own changes are nothing that they could have taken away. */
  async #sharedIn({ text, version }: KnownText): Promise<KnownText> {
    const { format, ontology } = this.#draft
    const { mine, theirs, version: knownVersion } = this.#base
    // Comments of what the draft does not know yet were not shown.
    const latest = theirs.size === 0 ? version : Math.min(knownVersion, version)
    if (mine.size === 0) return { text, version: latest }
    const known = ontology.copy()
    await inSlices(known.toggle([...mine]))
    return { text: (await textOf(text, format, known)) ?? text, version: latest }
  }

  /** Brings comments and layout of the shared text into what was typed. */
  async pull(): Promise<void> {
    const { shared } = this.#base
    if (!this.typings.isTyped || shared.sourceVersion <= this.typings.version) return
    await this.#hands.change(async () => {
      const typing = await this.typings.read()
      const version = shared.sourceVersion
      if (!typing) return
      const latest = await shared.textInTurn()
      await this.#goOn({ ...typing, latest }, { text: latest, version })
    })
  }

  /** Takes up again what was published up to some time, and is public no more. */
  async restore(upTo: string): Promise<void> {
    const { shared, author } = this.#base
    if (!shared.hasTextOf(author, upTo)) return
    await this.#hands.change(async () => {
      const former = await this.typings.readPublished(upTo)
      if (!former) return
      const version = shared.sourceVersion
      const latest = await shared.textInTurn()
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
    if (this.typings.isTyped) await this.#hands.change(() => this.typings.forget(this.#hands.newVersion()))
  }
}

/** In a table that all share, what differs twice is the same again. */
function differing(one: Iterable<number>, other: Iterable<number>): ReadonlySet<number> {
  const changed = new Set(one)
  for (const axiom of other) if (!changed.delete(axiom)) changed.add(axiom)
  return changed
}
