import type { AxiomTable } from "../owl/AxiomTable.ts"
import type { OntologyFormat } from "../owl/formats.ts"
import { writeOntology } from "../owl/writeOntology.ts"
import { timeSlices } from "../timeSlices.ts"
import { withLineFeeds } from "./lineEnds.ts"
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
  #lineStarts: Promise<readonly number[]> | undefined

  constructor(text: Uint8Array, sourceVersion: number, isReplaced = false) {
    this.own = Buffer.from(text.buffer, text.byteOffset, text.byteLength)
    this.bytes = withLineFeeds(this.own)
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

  async #findLines(): Promise<readonly number[]> {
    const pause = timeSlices()
    const starts: number[] = []
    for (let start = 0; start < this.bytes.length; ) {
      starts.push(start)
      const end = this.bytes.indexOf(10, start)
      start = end < 0 ? this.bytes.length : end + 1
      if (starts.length % 1000 === 0 && pause.isDue) await pause.take()
    }
    return starts
  }
}

/** The texts of one ontology and its drafts may take this much; older ones are written again when they are asked for. */
const mostBytes = 256 * 1024 * 1024

interface Texts {
  /** In which the source view was last shown. */
  shownFormat?: OntologyFormat
  readonly written: Map<OntologyFormat, Promise<SourceText>>
  readonly replaced: Map<OntologyFormat, { readonly text: SourceText; readonly saveCount: number }>
}

/** The texts of open ontologies as they are now. Each is written once for a version and format. */
export class SourceTexts {
  readonly #texts = new WeakMap<OpenOntology, Texts>()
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
      const { bytes, version } = await open.text()
      return new SourceText(bytes, version)
    }
    const { sourceVersion } = open
    return new SourceText(await writeOntology(open.ontology, format), sourceVersion)
  }

  /** What the source view shows: a text that somebody put in its place since the last change and save, else the written one. */
  shown(open: OpenOntology, format: OntologyFormat): Promise<SourceText> {
    this.#textsOf(open).shownFormat = format
    return this.latest(open, format)
  }

  /** The format in which the source view was last shown; undefined when it never was. */
  shownFormat(open: OpenOntology): OntologyFormat | undefined {
    return this.#textsOf(open).shownFormat ?? (open.base && this.shownFormat(open.base.shared))
  }

  /** What the source view would show. */
  async latest(open: OpenOntology, format: OntologyFormat): Promise<SourceText> {
    const replaced = this.#textsOf(open).replaced.get(format)
    return replaced?.saveCount === open.saveCount ? replaced.text : this.written(open, format)
  }

  replace(open: OpenOntology, format: OntologyFormat, content: Uint8Array): void {
    const text = new SourceText(content, open.sourceVersion, true)
    this.#textsOf(open).replaced.set(format, { text, saveCount: open.saveCount })
  }

  /** Forgets what was shown: somebody has saved a text. */
  drop(open: OpenOntology): void {
    const { written, replaced } = this.#textsOf(open)
    const kept = this.#keptOf(open)
    for (const text of written.values()) kept.get(text)?.()
    replaced.clear()
  }

  #textsOf(open: OpenOntology): Texts {
    const known = this.#texts.get(open)
    if (known) return known
    const texts: Texts = { written: new Map(), replaced: new Map() }
    this.#texts.set(open, texts)
    open.onChange(() => this.drop(open))
    return texts
  }

  #keptOf({ ontology: { table } }: OpenOntology): Map<Promise<SourceText>, () => void> {
    const kept = this.#kept.get(table) ?? new Map()
    this.#kept.set(table, kept)
    return kept
  }
}

async function dropOldest(kept: ReadonlyMap<Promise<SourceText>, () => void>): Promise<void> {
  let size = 0
  for (const [text, drop] of [...kept].reverse()) {
    size += (await text.catch(() => undefined))?.bytes.length ?? 0
    if (size > mostBytes) drop()
  }
}
