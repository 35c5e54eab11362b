import type { OntologyFormat } from "../owl/formats.ts"
import { writeOntology } from "../owl/writeOntology.ts"
import type { OpenOntology } from "./OpenOntology.ts"

/** An ontology's text in one format, with quick access to its lines. */
export class SourceText {
  readonly bytes: Buffer
  readonly sourceVersion: number
  /** Somebody put it there in place of the written one. */
  readonly isReplaced: boolean
  #lineStarts: readonly number[] | undefined

  constructor(bytes: Uint8Array, sourceVersion: number, isReplaced = false) {
    this.bytes = Buffer.from(bytes.buffer, bytes.byteOffset, bytes.byteLength)
    this.sourceVersion = sourceVersion
    this.isReplaced = isReplaced
  }

  get lineCount(): number {
    return this.#starts.length
  }

  lines(first: number, count: number): string {
    const start = this.#starts[first]
    if (start === undefined || count <= 0) return ""
    const end = this.#starts[first + count] ?? this.bytes.length
    return this.bytes.toString("utf8", start, end).replace(/\n$/, "")
  }

  get #starts(): readonly number[] {
    if (this.#lineStarts) return this.#lineStarts
    const starts: number[] = []
    for (let start = 0; start < this.bytes.length; ) {
      starts.push(start)
      const end = this.bytes.indexOf(10, start)
      start = end < 0 ? this.bytes.length : end + 1
    }
    this.#lineStarts = starts
    return starts
  }
}

/** The texts of one ontology may take this much; older ones are written again when they are asked for. */
const mostBytes = 256 * 1024 * 1024

interface Texts {
  readonly written: Map<OntologyFormat, Promise<SourceText>>
  readonly replaced: Map<OntologyFormat, { readonly text: SourceText; readonly saveCount: number }>
}

/** The texts of open ontologies as they are now. Each is written once for a version and format. */
export class SourceTexts {
  readonly #texts = new WeakMap<OpenOntology, Texts>()

  /** What the server itself writes. */
  written(open: OpenOntology, format: OntologyFormat): Promise<SourceText> {
    const { written } = this.#textsOf(open)
    const known = written.get(format)
    if (known) return known
    const { sourceVersion } = open
    const text = writeOntology(open.ontology, format).then(bytes => new SourceText(bytes, sourceVersion))
    written.set(format, text)
    text.then(
      () => dropOldest(written),
      () => written.get(format) === text && written.delete(format),
    )
    return text
  }

  /** What is shown: a text that somebody put in its place since the last change and save, else the written one. */
  async shown(open: OpenOntology, format: OntologyFormat): Promise<SourceText> {
    const replaced = this.#textsOf(open).replaced.get(format)
    return replaced?.saveCount === open.saveCount ? replaced.text : this.written(open, format)
  }

  replace(open: OpenOntology, format: OntologyFormat, content: string): void {
    const text = new SourceText(Buffer.from(content), open.sourceVersion, true)
    this.#textsOf(open).replaced.set(format, { text, saveCount: open.saveCount })
  }

  /** Shows the written texts again, in every format. */
  dropReplaced(open: OpenOntology): void {
    this.#textsOf(open).replaced.clear()
  }

  #textsOf(open: OpenOntology): Texts {
    const known = this.#texts.get(open)
    if (known) return known
    const texts: Texts = { written: new Map(), replaced: new Map() }
    this.#texts.set(open, texts)
    open.onChange(() => {
      texts.written.clear()
      texts.replaced.clear()
    })
    return texts
  }
}

async function dropOldest(written: Map<OntologyFormat, Promise<SourceText>>): Promise<void> {
  let size = 0
  for (const [format, text] of [...written].reverse()) {
    size += (await text.catch(() => undefined))?.bytes.length ?? 0
    if (size > mostBytes && written.get(format) === text) written.delete(format)
  }
}
