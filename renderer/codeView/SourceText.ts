/** A run of whole lines, as every piece but the last ends with a line feed. */
interface Piece {
  readonly text: string
  readonly lineCount: number
  /** Where its rows begin, if a long line makes more of them than there are lines. */
  readonly rowStarts?: readonly number[] | undefined
}

const pieceLength = 65_536
/** A browser needs seconds to lay out a line of some megabytes: a longer one is shown in rows. */
const longLine = 5_000
const rowLength = 120

/**
 * A text with quick access to its lines, and to the rows in which they are shown: one for each line, but for long ones. It is held in pieces, so that a key press in a text of 60 MB copies
 * no more than one of them.
 */
export class SourceText {
  readonly lineCount: number
  readonly length: number
  readonly rowCount: number
  readonly hasLongLines: boolean
  readonly #pieces: readonly Piece[]
  /** The line and the offset at which each piece begins. */
  readonly #firstLines: readonly number[]
  readonly #firstRows: readonly number[]
  readonly #offsets: readonly number[]
  #text: string | undefined

  constructor(text: string | readonly Piece[]) {
    this.#pieces = typeof text === "string" ? piecesOf(text) : text
    if (typeof text === "string") this.#text = text
    const firstLines: number[] = []
    const firstRows: number[] = []
    const offsets: number[] = []
    let line = 0
    let row = 0
    let offset = 0
    for (const piece of this.#pieces) {
      firstLines.push(line)
      firstRows.push(row)
      offsets.push(offset)
      line += piece.lineCount
      row += piece.rowStarts?.length ?? piece.lineCount
      offset += piece.text.length
    }
    this.#firstLines = firstLines
    this.#firstRows = firstRows
    this.#offsets = offsets
    this.lineCount = line
    this.rowCount = row
    this.hasLongLines = row !== line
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

  startOfRow(row: number): number {
    if (row >= this.rowCount) return this.length
    const index = lastUpTo(this.#firstRows, row)
    const { text, rowStarts } = this.#pieces[index]!
    const inside = row - this.#firstRows[index]!
    return this.#offsets[index]! + (rowStarts?.[inside] ?? startInside(text, inside))
  }

  rowAt(offset: number): number {
    const index = lastUpTo(this.#offsets, offset)
    const { text, rowStarts } = this.#pieces[index]!
    const inside = offset - this.#offsets[index]!
    const row = rowStarts ? lastUpTo(rowStarts, inside) : countLineFeeds(text.slice(0, inside))
    return this.#firstRows[index]! + row
  }

  /** The rows from `first` up to, but not including, `end`. */
  rows(first: number, end: number): readonly string[] {
    if (!this.hasLongLines) return this.lines(first, end)
    return Array.from({ length: end - first }, (_, index) =>
      this.slice(this.startOfRow(first + index), this.startOfRow(first + index + 1)).replace(/\n$/, ""),
    )
  }

  rowOfLine(line: number): number {
    return this.hasLongLines ? this.rowAt(this.startOf(line)) : line
  }

  lineOfRow(row: number): number {
    return this.hasLongLines ? this.lineAt(this.startOfRow(row)) : row
  }

  /** Whether a row goes on with the line of the row before it. */
  isContinued(row: number): boolean {
    const start = this.hasLongLines && row < this.rowCount ? this.startOfRow(row) : 0
    return start > 0 && this.slice(start - 1, start) !== "\n"
  }

  replace(start: number, end: number, replacement: string): SourceText {
    const first = lastUpTo(this.#offsets, start)
    let last = lastUpTo(this.#offsets, end)
    const before = this.#pieces[first]!.text.slice(0, start - this.#offsets[first]!)
    const behind = end - this.#offsets[last]!
    const moved = before.length + replacement.length - behind
    // The other rows stay as they are: a word that is being composed would be lost with them.
    const formerRows = [
      ...(this.#pieces[first]!.rowStarts?.filter(at => at <= before.length) ?? []),
      ...(this.#pieces[last]!.rowStarts?.filter(at => at > behind || (at === behind && start < end)).map(
        at => at + moved,
      ) ?? []),
    ]
    let text = before + replacement + this.#pieces[last]!.text.slice(behind)
    // A piece that has lost its last line feed goes on in the next one.
    if (last + 1 < this.#pieces.length && !text.endsWith("\n")) text += this.#pieces[++last]!.text
    return new SourceText([
      ...this.#pieces.slice(0, first),
      ...piecesOf(text, last + 1 < this.#pieces.length, formerRows),
      ...this.#pieces.slice(last + 1),
    ])
  }
}

/** `isFollowed` when the text ends with a line feed behind which other pieces go on. */
function piecesOf(text: string, isFollowed = false, formerRows: readonly number[] = []): readonly Piece[] {
  const pieces: Piece[] = []
  let start = 0
  while (text.length - start > pieceLength * 2) {
    const end = text.indexOf("\n", start + pieceLength) + 1
    if (end === 0 || end === text.length) break
    pieces.push(pieceOf(text.slice(start, end), true, []))
    start = end
  }
  const rest = pieceOf(text.slice(start), isFollowed, start === 0 ? formerRows : [])
  if (rest.lineCount > 0) pieces.push(rest)
  return pieces
}

function pieceOf(text: string, isFollowed: boolean, formerRows: readonly number[]): Piece {
  let lineCount = isFollowed ? 0 : 1
  let hasLongLine = false
  let start = 0
  for (let end = text.indexOf("\n"); end >= 0; end = text.indexOf("\n", start)) {
    lineCount++
    hasLongLine ||= end - start > longLine
    start = end + 1
  }
  hasLongLine ||= text.length - start > longLine
  return { text, lineCount, rowStarts: hasLongLine ? rowStartsOf(text, lineCount, formerRows) : undefined }
}

/** Rows that were there before stay, until they are twice as long as new ones. */
function rowStartsOf(text: string, lineCount: number, formerRows: readonly number[]): readonly number[] {
  const longest = formerRows.length > 0 ? 2 * rowLength : rowLength
  const starts: number[] = []
  let next = 0
  let start = 0
  for (let line = 0; line < lineCount; line++) {
    const feed = text.indexOf("\n", start)
    const end = feed < 0 ? text.length : feed
    for (let at = start; at < end || at === start; ) {
      starts.push(at)
      while (formerRows[next]! <= at) next++
      const former = formerRows[next] ?? end
      if (end - start <= longLine) break
      if (former < end && former - at <= longest) at = former
      else if (end - at > longest) at += rowLength
      else break
      // Two halves of one sign.
      if (/[\uDC00-\uDFFF]/.test(text[at]!)) at++
    }
    start = end + 1
  }
  return starts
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
