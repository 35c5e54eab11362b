import type { OntologyFormat } from "../owl/formats.ts"
import { IntList } from "../owl/IntList.ts"
import { readOntology } from "../owl/readOntology.ts"
import { SyntaxFault } from "../owl/SyntaxFault.ts"
import type { SourceText } from "../store/SourceTexts.ts"
import type { TextRange } from "../texts/comments.ts"
import { EditedText } from "../texts/EditedText.ts"
import { lastUpTo } from "../texts/mentioning.ts"
import { patchers } from "../texts/patchers.ts"
import type { BlockText, TextPatcher } from "../texts/TextBlock.ts"
import { inSlices, type Steps } from "../timeSlices.ts"

interface LineRange {
  readonly startLine: number
  readonly lineCount: number
}

const linesAtOnce = 20_000
const newline = 10

/**
 * An ontology's text as it was at some time, with quick access to its lines and statements. Lines count from 0, places are bytes. It
 * has the line ends of the stored file, which stand in values too.
 */
export class KeptText {
  readonly bytes: Buffer
  readonly format: OntologyFormat
  readonly sourceVersion: number
  /** Missing for formats whose statements cannot be told from each other, and for a text that cannot be read. */
  readonly blocks: BlockText | undefined
  readonly #lineStarts: IntList

  /** The same one for everybody who asks of the same text. */
  static of(source: SourceText, format: OntologyFormat): Promise<KeptText> {
    const text = known.get(source) ?? prepare(source, format)
    known.set(source, text)
    return text
  }

  constructor(
    { own, sourceVersion }: SourceText,
    format: OntologyFormat,
    lineStarts: IntList,
    blocks: BlockText | undefined,
  ) {
    this.bytes = own
    this.format = format
    this.sourceVersion = sourceVersion
    this.#lineStarts = lineStarts
    this.blocks = blocks
  }

  get lineCount(): number {
    return this.#lineStarts.length
  }

  /** Behind the last line stands the end of the text. */
  startOf(line: number): number {
    return line < this.lineCount ? this.#lineStarts.items[line]! : this.bytes.length
  }

  /** Behind the end of the text begins another line. */
  lineAt(place: number): number {
    if (place >= this.bytes.length) return this.lineCount
    return lastUpTo(this.#lineStarts.items.subarray(0, this.lineCount), place)
  }

  /** The lines on which some parts of the text stand; what follows each other is one range. */
  linesOf(parts: readonly TextRange[]): LineRange[] {
    const ranges: { startLine: number; lineCount: number }[] = []
    for (const { start, end } of parts.toSorted((one, other) => one.start - other.start)) {
      const space = /^\s*/.exec(this.bytes.toString("latin1", start, end))![0].length
      const startLine = this.lineAt(start + space)
      const lineCount = this.lineAt(end - 1) - startLine + 1
      const last = ranges.at(-1)
      if (last && startLine <= last.startLine + last.lineCount)
        last.lineCount = Math.max(last.lineCount, startLine + lineCount - last.startLine)
      else ranges.push({ startLine, lineCount })
    }
    return ranges
  }

  lines(first: number, count: number): string {
    return this.bytes.toString("utf8", this.startOf(first), this.startOf(first + count))
  }
}

const known = new WeakMap<SourceText, Promise<KeptText>>()

async function prepare(source: SourceText, format: OntologyFormat): Promise<KeptText> {
  // What somebody has put there in place of the ontology's text may be anything.
  const isWhole = !source.isReplaced || (await isReadable(source.own, format))
  return inSlices(read(source, format, isWhole ? patchers[format] : undefined))
}

async function isReadable(text: Uint8Array, format: OntologyFormat): Promise<boolean> {
  try {
    await readOntology(await EditedText.of(text).copy(), format)
    return true
  } catch (error) {
    if (error instanceof SyntaxFault) return false
    throw error
  }
}

function* read(
  source: SourceText,
  format: OntologyFormat,
  patcher: TextPatcher | undefined,
): Steps<KeptText> {
  const bytes = source.own
  const starts = new IntList(bytes.length / 30)
  for (let start = 0; start < bytes.length; ) {
    starts.push(start)
    const end = bytes.indexOf(newline, start)
    start = end < 0 ? bytes.length : end + 1
    if (starts.length % linesAtOnce === 0) yield
  }
  const blocks = yield* patcher?.(bytes) ?? nothing()
  return new KeptText(source, format, starts, blocks)
}

function* nothing(): Steps<undefined> {}
