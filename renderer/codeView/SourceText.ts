/** A run of whole lines, as every piece but the last ends with a line feed. */
interface Piece {
  readonly text: string
  readonly lineCount: number
}

const PIECE_LENGTH = 65_536

/**
 * A text with quick access to its lines. It is held in pieces, so that a key press in a text of 60 MB copies
 * no more than one of them.
 */
export class SourceText {
  readonly lineCount: number
  readonly length: number
  readonly #pieces: readonly Piece[]
  /** The line and the offset at which each piece begins. */
  readonly #firstLines: readonly number[]
  readonly #offsets: readonly number[]
  #text: string | undefined

  constructor(text: string | readonly Piece[]) {
    this.#pieces = typeof text === "string" ? piecesOf(text) : text
    if (typeof text === "string") this.#text = text
    const firstLines: number[] = []
    const offsets: number[] = []
    let line = 0
    let offset = 0
    for (const piece of this.#pieces) {
      firstLines.push(line)
      offsets.push(offset)
      line += piece.lineCount
      offset += piece.text.length
    }
    this.#firstLines = firstLines
    this.#offsets = offsets
    this.lineCount = line
    this.length = offset
  }

  /** The whole text. The browser joins the pieces only when somebody reads it. */
  get text(): string {
    this.#text ??= this.#pieces.reduce((text, piece) => text + piece.text, "")
    return this.#text
  }

  /** Quick for texts that were made from one another: they share most pieces. */
  equals(other: SourceText): boolean {
    return (
      this.length === other.length &&
      this.#pieces.every(({ text }, index) => {
        const start = this.#offsets[index]!
        return other.slice(start, start + text.length) === text
      })
    )
  }

  /** Where a line begins; for the line behind the last one, where the text ends. */
  startOf(line: number): number {
    if (line >= this.lineCount) return this.length
    const index = lastUpTo(this.#firstLines, line)
    return this.#offsets[index]! + startInside(this.#pieces[index]!.text, line - this.#firstLines[index]!)
  }

  /** The line that an offset lies in. */
  lineAt(offset: number): number {
    const index = lastUpTo(this.#offsets, offset)
    const before = this.#pieces[index]!.text.slice(0, offset - this.#offsets[index]!)
    return this.#firstLines[index]! + countLineFeeds(before)
  }

  slice(start: number, end: number): string {
    const first = lastUpTo(this.#offsets, start)
    const last = lastUpTo(this.#offsets, end)
    const from = start - this.#offsets[first]!
    const to = end - this.#offsets[last]!
    if (first === last) return this.#pieces[first]!.text.slice(from, to)
    const between = this.#pieces.slice(first + 1, last).map(piece => piece.text)
    return [this.#pieces[first]!.text.slice(from), ...between, this.#pieces[last]!.text.slice(0, to)].join("")
  }

  /** The lines from `first` up to, but not including, `end`. */
  lines(first: number, end: number): readonly string[] {
    if (first >= end) return []
    const text = this.slice(this.startOf(first), this.startOf(end))
    return (end < this.lineCount ? text.slice(0, -1) : text).split("\n")
  }

  line(line: number): string {
    return this.lines(line, line + 1)[0] ?? ""
  }

  replace(start: number, end: number, replacement: string): SourceText {
    const first = lastUpTo(this.#offsets, start)
    let last = lastUpTo(this.#offsets, end)
    const before = this.#pieces[first]!.text.slice(0, start - this.#offsets[first]!)
    let text = before + replacement + this.#pieces[last]!.text.slice(end - this.#offsets[last]!)
    // A piece that has lost its last line feed goes on in the next one.
    if (last + 1 < this.#pieces.length && !text.endsWith("\n")) text += this.#pieces[++last]!.text
    return new SourceText([
      ...this.#pieces.slice(0, first),
      ...piecesOf(text, last + 1 < this.#pieces.length),
      ...this.#pieces.slice(last + 1),
    ])
  }
}

/** `isFollowed` when the text ends with a line feed behind which other pieces go on. */
function piecesOf(text: string, isFollowed = false): readonly Piece[] {
  const pieces: Piece[] = []
  let start = 0
  while (text.length - start > PIECE_LENGTH * 2) {
    const end = text.indexOf("\n", start + PIECE_LENGTH) + 1
    if (end === 0 || end === text.length) break
    const piece = text.slice(start, end)
    pieces.push({ text: piece, lineCount: countLineFeeds(piece) })
    start = end
  }
  const rest = text.slice(start)
  const lineCount = countLineFeeds(rest) + (isFollowed ? 0 : 1)
  if (lineCount > 0) pieces.push({ text: rest, lineCount })
  return pieces
}

export function countLineFeeds(text: string, from = 0): number {
  let count = 0
  for (let at = text.indexOf("\n", from); at >= 0; at = text.indexOf("\n", at + 1)) count++
  return count
}

function startInside(text: string, line: number): number {
  let start = 0
  for (let count = 0; count < line; count++) start = text.indexOf("\n", start) + 1
  return start
}

/** The last entry of an ascending list, beginning with 0, that is not above the value. */
function lastUpTo(list: readonly number[], value: number): number {
  let low = 0
  let high = list.length - 1
  while (low < high) {
    const middle = (low + high + 1) >> 1
    if (list[middle]! <= value) low = middle
    else high = middle - 1
  }
  return low
}
