import { type CommentLine, type Iri, wholeFile } from "../owl/axioms.ts"
import { inComment, inHead } from "../owl/comments.ts"
import type { Ontology } from "../owl/Ontology.ts"
import type { WrittenComment } from "./commentSigns.ts"
import type { TextRange } from "./comments.ts"
import { headerOf } from "./rdfStatements.ts"
import type { BlockText } from "./TextBlock.ts"

/** A comment with its place between the blocks of its text. */
export interface PlacedComment extends WrittenComment {
  /** From the beginning of its first line to that of the next one. */
  readonly rows: TextRange
  /** Nothing else stands on its lines. */
  readonly isAlone: boolean
  /** The block that it stands in or behind, else the next one. */
  readonly block: number
  /** It stands in a block, on its last line or right above its first one. */
  readonly isOwn: boolean
}

/** A line of comment where it stands. */
export interface FoundLine extends TextRange {
  readonly subject: Iri
  readonly text: string
  readonly comment: PlacedComment
}

type NumberedLine = FoundLine & { readonly copy: number }

/** Whether a comment of its own lines goes on with another one about the same. */
function areTogether(one: FoundLine, next: FoundLine): boolean {
  const isNext = one.comment.rows.end === next.comment.rows.start
  return isNext && one.subject === next.subject && one.comment.isAlone && next.comment.isAlone
}

/** Lines of comment that say the same about the same. */
export function keyOf({ subject, text }: Pick<CommentLine, "subject" | "text">): string {
  return `${subject}\n${text}`
}

/** The comments of a text, by the blocks around them. */
export class TextComments {
  readonly lines: readonly FoundLine[]
  /** These only name what stands below them: they are written and renamed with that, and say nothing. */
  readonly titles: ReadonlyMap<PlacedComment, Iri>
  readonly #text: BlockText
  readonly #header: Iri | undefined
  readonly #subjects: ReadonlyMap<number, Iri>
  /** By where a line begins: the first comment there. */
  readonly #byRow = new Map<number, PlacedComment>()
  /** By where the line below begins. */
  readonly #byEnd = new Map<number, PlacedComment>()

  constructor(text: BlockText, ontology: Ontology) {
    const { outline } = text
    const comments = placed(text)
    const blocks = [...new Set(comments.flatMap(({ block }) => [block - 1, block]))].filter(
      block => block >= 0 && block < outline.starts.length,
    )
    const names = outline.subjectsOf(blocks, ontology)
    this.#text = text
    this.#subjects = new Map(blocks.map((block, index) => [block, names[index]!]))
    this.#header = headerOf(ontology)?.iri
    const titles = new Map<PlacedComment, Iri>()
    const lines: FoundLine[] = []
    for (const comment of comments) {
      if (!this.#byRow.has(comment.rows.start)) this.#byRow.set(comment.rows.start, comment)
      this.#byEnd.set(comment.rows.end, comment)
      const name = this.#subjects.get(comment.block) ?? ""
      const subject = comment.isOwn ? this.subjectOf(name) : wholeFile
      const [first, ...others] = comment.lines
      if (comment.isAlone && others.length === 0 && outline.isTitle(first!.text, name))
        titles.set(comment, name)
      else for (const line of comment.lines) lines.push({ ...line, subject, comment })
    }
    this.lines = lines
    this.titles = titles
  }

  /** Whom comments of a block about this name are about. */
  subjectOf(name: Iri): Iri {
    return name === "" || name.startsWith("_:") || name === this.#header ? wholeFile : name
  }

  /** The same as parts of an ontology, each with its number among equal ones. */
  *axioms(): Generator<CommentLine> {
    const copies = new Map<string, number>()
    const lines = this.lines.map(line => {
      const copy = (copies.get(keyOf(line)) ?? 0) + 1
      copies.set(keyOf(line), copy)
      return { ...line, copy }
    })
    const below = this.#codeBelow()
    for (const [index, line] of lines.entries()) {
      const { subject, text, copy, comment } = line
      const near = this.#wishes(line, lines[index - 1], lines[index + 1], below.get(comment)).join("\n")
      yield { type: "Comment", subject, text, copy, ...(near !== "" && { near }) }
    }
  }

  /** What tells the place of a line, the best first: see `placeComments`. */
  #wishes(
    line: FoundLine,
    before: NumberedLine | undefined,
    next: NumberedLine | undefined,
    codeBelow = "",
  ): string[] {
    const { bytes, outline } = this.#text
    const { comment } = line
    const wishes: string[] = []
    if (before?.comment === comment) wishes.push(`${inComment}${before.copy} ${before.text}`)
    else if (!comment.isAlone) return [`on ${this.codeAt(comment.rows.start)}`]
    else if (before && areTogether(before, line)) wishes.push(`after ${before.copy} ${before.text}`)
    else if (next && areTogether(line, next)) wishes.push(`over ${next.copy} ${next.text}`)
    const { block, rows, start } = comment
    if (start < outline.head) return [...wishes, inHead]
    const isLast = block === outline.starts.length
    // Below others, a line stays the last one.
    if (codeBelow !== "" && !isLast)
      return [...wishes, `${wishes[0]?.startsWith("after") ? "upon" : "above"} ${codeBelow}`]
    const above = startOfRow(bytes, rows.start - 1)
    if (comment.isOwn) return [...wishes, `under ${this.codeAt(above)}`]
    const isBehind = block > 0 && above < outline.ends[block - 1]!
    if (isBehind) wishes.push(`behind ${this.#subjects.get(block - 1)} ${this.codeAt(above)}`)
    if (!isLast) wishes.push(`before ${this.#subjects.get(block)}`)
    return wishes
  }

  /** What stands right below comments that have lines of their own. */
  #codeBelow(): ReadonlyMap<PlacedComment, string> {
    const below = new Map<PlacedComment, string>()
    for (const comment of [...this.#byRow.values()].reverse()) {
      const next = this.#byRow.get(comment.rows.end)
      if (comment.isAlone)
        below.set(comment, next?.isAlone ? (below.get(next) ?? "") : this.codeAt(comment.rows.end))
    }
    return below
  }

  /** What a line says beside its comment and the sign at its end, however it is laid out. */
  codeAt(row: number): string {
    const { bytes } = this.#text
    const end = this.#byRow.get(row)?.start ?? endOfRow(bytes, row)
    const line = bytes.toString("utf8", row, end).replace(/(?<![\s;,.])[\s;,.]+$/, "")
    return line.trim().replace(/\s+/g, " ")
  }

  /** The comment right above a line, when nothing else stands there. */
  aloneAbove(row: number): PlacedComment | undefined {
    const above = this.#byEnd.get(row)
    return above?.isAlone ? above : undefined
  }

  /** The first comment that begins on a line. */
  commentAt(row: number): PlacedComment | undefined {
    return this.#byRow.get(row)
  }
}

export function startOfRow(bytes: Buffer, place: number): number {
  return place <= 0 ? 0 : bytes.lastIndexOf(10, place - 1) + 1
}

export function endOfRow(bytes: Buffer, place: number): number {
  const end = bytes.indexOf(10, place)
  return end < 0 ? bytes.length : end
}

function isBlank(bytes: Buffer, start: number, end: number): boolean {
  for (let place = start; place < end; place++) if (bytes[place]! > 32) return false
  return true
}

function placed({ bytes, outline }: BlockText): PlacedComment[] {
  const { starts, ends } = outline
  let next = 0
  const comments = outline.signs.find(bytes).map((comment): PlacedComment => {
    const { start, end } = comment
    while (next < starts.length && starts[next]! <= start) next++
    const rows = { start: startOfRow(bytes, start), end: Math.min(endOfRow(bytes, end) + 1, bytes.length) }
    // Texts may begin with a mark of their encoding.
    const first = rows.start === 0 && bytes[0] === 0xef ? 3 : rows.start
    const isAlone = isBlank(bytes, first, start) && isBlank(bytes, end, rows.end)
    const last = next - 1
    const isOwn = last >= 0 && (start < ends[last]! || (!isAlone && rows.start < ends[last]!))
    return { ...comment, rows, isAlone, block: isOwn ? last : next, isOwn }
  })
  // Those right above a block belong to it.
  for (let index = comments.length - 1; index >= 0; index--) {
    const comment = comments[index]!
    const { block, rows, isOwn, isAlone, start } = comment
    if (isOwn || !isAlone || block >= starts.length || start < outline.spaceStart(block)) continue
    const below = comments[index + 1]
    const isAbove = rows.end === startOfRow(bytes, starts[block]!)
    const isWithNext = below?.isOwn && below.block === block && below.rows.start === rows.end && below.isAlone
    if (isAbove || (isWithNext && below.start < starts[block]!)) comments[index] = { ...comment, isOwn: true }
  }
  return comments
}
