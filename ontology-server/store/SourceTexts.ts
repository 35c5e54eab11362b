import type { AxiomTable } from "../owl/AxiomTable.ts"
import type { Axiom } from "../owl/axioms.ts"
import type { OntologyFormat } from "../owl/formats.ts"
import { IntList } from "../owl/IntList.ts"
import { writeOntology } from "../owl/writeOntology.ts"
import { changeText, prepareText, withRounds } from "../texts/changeText.ts"
import { timeSlices } from "../timeSlices.ts"
import { asShown } from "./lineEnds.ts"
import type { OpenOntology } from "./OpenOntology.ts"

/** An ontology's text in one format, with quick access to its lines. */
export class SourceText {
  /** With line feeds only, as text fields know them. */
  readonly bytes: Buffer
  /** The same with the line ends of the stored file. */
  readonly own: Buffer
  readonly sourceVersion: number
  /** Somebody put it there in place of the written one. */
  readonly isReplaced: boolean
  #lineStarts: Promise<Int32Array> | undefined

  static async of(text: Uint8Array, sourceVersion: number, isReplaced = false): Promise<SourceText> {
    const own = Buffer.from(text.buffer, text.byteOffset, text.byteLength)
    return new SourceText(own, await asShown(own), sourceVersion, isReplaced)
  }

  private constructor(own: Buffer, bytes: Buffer, sourceVersion: number, isReplaced: boolean) {
    this.own = own
    this.bytes = bytes
    this.sourceVersion = sourceVersion
    this.isReplaced = isReplaced
  }

  /** Some of the lines, and how many there are. */
  async lines(first: number, count: number): Promise<{ readonly text: string; readonly total: number }> {
    this.#lineStarts ??= this.#findLines()
    const starts = await this.#lineStarts
    const start = starts[first]
    const end = starts[first + count] ?? this.bytes.length
    const isNothing = start === undefined || count <= 0
    const text = isNothing ? "" : this.bytes.toString("utf8", start, end).replace(/\n$/, "")
    return { text, total: starts.length }
  }

  async #findLines(): Promise<Int32Array> {
    const pause = timeSlices()
    // Room that is not used costs nothing, growing does.
    const starts = new IntList(64 + this.bytes.length / 16)
    for (let start = 0; start < this.bytes.length; ) {
      starts.push(start)
      const end = this.bytes.indexOf(10, start)
      start = end < 0 ? this.bytes.length : end + 1
      if (starts.length % 1000 === 0 && pause.isDue) await pause.take()
    }
    return starts.items.subarray(0, starts.length)
  }
}

/**
 * The texts of one ontology and its drafts may take this much; older ones are written again when they are asked for. So may what one
 * account has put in their place, whatever ontologies it belongs to.
 */
export const textRoom = { bytes: 256 * 1024 * 1024 }

interface Texts {
  /** In which the source view was last shown. */
  shownFormat?: OntologyFormat
  /** Of the ontology that they tell of. */
  version: number
  readonly written: Map<OntologyFormat, Promise<SourceText>>
  /** What people have put in the place of written texts, each for themselves. */
  readonly replaced: Map<string, Replacement>
}

interface Replacement {
  readonly saveCount: number
  readonly texts: Map<OntologyFormat, Promise<SourceText>>
  /** What such a text says beyond the ontology; it stands in all other formats too. */
  readonly added: Axiom[]
}

/** The texts of open ontologies as they are now. Each is written once for a version and format. */
export class SourceTexts {
  readonly #texts = new WeakMap<OpenOntology, Texts>()
  /** By account, in all ontologies; the oldest comes first. */
  readonly #replacements = new Map<string, readonly WeakRef<Replacement>[]>()
  /** Those of an ontology and its drafts, which share a table, with what drops them; the oldest comes first. */
  readonly #kept = new WeakMap<AxiomTable, Map<Promise<SourceText>, () => void>>()

  /** What the server itself writes. */
  written(open: OpenOntology, format: OntologyFormat): Promise<SourceText> {
    const { written } = this.#textsOf(open)
    const known = written.get(format)
    if (known) return known
    const text = this.#write(open, format)
    const drop = () => {
      if (written.get(format) === text) written.delete(format)
      kept.delete(text)
    }
    const kept = this.#keptOf(open)
    written.set(format, text)
    kept.set(text, drop)
    text.then(() => dropOldest(kept), drop)
    return text
  }

  async #write(open: OpenOntology, format: OntologyFormat): Promise<SourceText> {
    if (format === open.format) {
      const { text, version } = await open.text()
      return SourceText.of(await text.joined(), version)
    }
    let { sourceVersion } = open
    const text = await writeOntology(open.ontology, format, () => {
      sourceVersion = open.sourceVersion
    })
    return SourceText.of(text, sourceVersion)
  }

  /** What the source view shows: a text that somebody put in its place since the last change and save, else the written one. */
  async shown(open: OpenOntology, format: OntologyFormat, userId: string): Promise<SourceText> {
    this.#textsOf(open).shownFormat = format
    const replacement = this.#replacementOf(open, userId)
    if (!replacement) return this.written(open, format)
    const { texts, added } = replacement
    const known = texts.get(format)
    if (known) return known
    if (added.length === 0) return this.written(open, format)
    const text = this.#writeWith(open, format, added)
    texts.set(format, text)
    text.catch(() => texts.delete(format))
    return text
  }

  /** The format in which the source view was last shown; undefined when it never was. */
  shownFormat(open: OpenOntology): OntologyFormat | undefined {
    return this.#textsOf(open).shownFormat ?? (open.isDraft ? this.shownFormat(open.shared) : undefined)
  }

  /** Until the next change or save, the user gets this text, which says `added` beyond the ontology. */
  replace(
    open: OpenOntology,
    format: OntologyFormat,
    content: Uint8Array,
    userId: string,
    added: readonly Axiom[] = [],
  ): void {
    this.add(open, userId, added)
    const replacement = this.#replacementOf(open, userId)!
    replacement.texts.set(format, SourceText.of(content, open.sourceVersion, true))
    const others = (this.#replacements.get(userId) ?? []).filter(each => each.deref())
    const own = [...others, new WeakRef(replacement)]
    this.#replacements.set(userId, own)
    void dropReplaced(own)
  }

  /** Until then, all texts that the user gets say this beyond the ontology. */
  add(open: OpenOntology, userId: string, added: readonly Axiom[]): void {
    const former = this.#replacementOf(open, userId)
    this.#textsOf(open).replaced.set(userId, {
      saveCount: open.shared.saveCount,
      texts: new Map(),
      added: [...(former?.added ?? []), ...added],
    })
  }

  /** The user gets the ontology's own texts again. */
  forget(open: OpenOntology, userId: string): void {
    this.#textsOf(open).replaced.delete(userId)
  }

  #replacementOf(open: OpenOntology, userId: string): Replacement | undefined {
    const found = this.#textsOf(open).replaced.get(userId)
    return found?.saveCount === open.shared.saveCount ? found : undefined
  }

  async #writeWith(open: OpenOntology, format: OntologyFormat, added: readonly Axiom[]): Promise<SourceText> {
    const { own, sourceVersion } = await this.written(open, format)
    const ontology = open.ontology.copy()
    const changed = new Set<number>()
    for (const axiom of added) if (ontology.add(axiom)) changed.add(ontology.table.find(axiom))
    const rounds = await changeText(await prepareText(own, format, ontology, changed), ontology, changed)
    const text = rounds ? await withRounds(own, rounds).joined() : await writeOntology(ontology, format)
    return SourceText.of(text, sourceVersion, true)
  }

  /** Forgets what was shown: somebody has saved a text. */
  drop(open: OpenOntology): void {
    const { written, replaced } = this.#textsOf(open)
    const kept = this.#keptOf(open)
    for (const text of written.values()) kept.get(text)?.()
    replaced.clear()
  }

  #textsOf(open: OpenOntology): Texts {
    const texts = this.#texts.get(open) ?? this.#begin(open)
    if (texts.version === open.sourceVersion) return texts
    texts.version = open.sourceVersion
    this.drop(open)
    return texts
  }

  #begin(open: OpenOntology): Texts {
    const texts: Texts = { version: open.sourceVersion, written: new Map(), replaced: new Map() }
    this.#texts.set(open, texts)
    // An edit that is refused, or only tried, is taken back at once, and then nothing has changed.
    open.onChange(() => queueMicrotask(() => this.#textsOf(open)))
    return texts
  }

  #keptOf({ ontology: { table } }: OpenOntology): Map<Promise<SourceText>, () => void> {
    const kept = this.#kept.get(table) ?? new Map()
    this.#kept.set(table, kept)
    return kept
  }
}

async function dropReplaced(own: readonly WeakRef<Replacement>[]): Promise<void> {
  let size = 0
  for (const [index, each] of own.toReversed().entries()) {
    const texts = each.deref()?.texts ?? new Map<OntologyFormat, Promise<SourceText>>()
    for (const text of texts.values()) size += (await text.catch(() => undefined))?.bytes.length ?? 0
    if (index > 0 && size > textRoom.bytes) texts.clear()
  }
}

async function dropOldest(kept: ReadonlyMap<Promise<SourceText>, () => void>): Promise<void> {
  let size = 0
  for (const [index, [text, drop]] of [...kept].reverse().entries()) {
    size += (await text.catch(() => undefined))?.bytes.length ?? 0
    // Whoever reads on in a very large one would else wait for each page.
    if (index > 0 && size > textRoom.bytes) drop()
  }
}
