import { type AxiomOf, type Iri, wholeFile } from "../owl/axioms.ts"
import { inHead } from "../owl/comments.ts"
import type { Ontology } from "../owl/Ontology.ts"
import { lineEndOf } from "./lineEndOf.ts"
import { addTo, lastUpTo } from "./mentioning.ts"
import type { BlockText } from "./TextBlock.ts"
import {
  endOfRow,
  type FoundLine,
  keyOf,
  type PlacedComment,
  startOfRow,
  type TextComments,
} from "./TextComments.ts"
import type { TextEdit } from "./TextEdit.ts"

type Comment = AxiomOf<"Comment">

/**
 * The edits that make the comments of a text those of the ontology, and leave all else as it is. What is there already is not written
 * again, so it does no harm to do this too often.
 */
export function placeComments(text: BlockText, comments: TextComments, ontology: Ontology): TextEdit[] {
  const { missing, surplus, torn } = compareComments(text, comments, ontology)
  if (missing.length + surplus.size + torn.size === 0) return []
  const edits = [
    ...setApart(text.bytes, comments, torn),
    ...cutLines(text, surplus),
    ...new Insertions(text, comments, { missing, surplus, torn }, ontology).edits(),
  ]
  return edits.sort((one, other) => one.at - other.at || one.removed.length - other.removed.length)
}

/** What a text lacks of the ontology's comments, and what it has too much. */
function compareComments(text: BlockText, comments: TextComments, ontology: Ontology) {
  const { writable = line => line } = text.outline.signs
  const here = new Map<string, FoundLine[]>()
  for (const line of comments.lines.toReversed()) addTo(here, keyOf(line), line)
  const all = ontology.count("Comment") === 0 ? [] : [...ontology.axioms("Comment")]
  const wanted = text.outline.signs.writable ? all.filter(({ text }) => writable(text) !== "") : all
  const lacking = wanted.filter(
    ({ subject, text }) => !here.get(keyOf({ subject, text: writable(text) }))?.pop(),
  )
  const blocks = blocksOf(text, new Set(lacking.map(({ subject }) => subject)), ontology)
  // What is about something that has no block stands there as a comment of the file.
  const isStray = ({ subject, text }: Comment) =>
    subject !== wholeFile &&
    !blocks.has(subject) &&
    here.get(keyOf({ subject: wholeFile, text: writable(text) }))?.pop()
  const missing = lacking.filter(line => !isStray(line))
  const surplus = new Set([...here.values()].flat())
  // What stood between a comment of the file and the next block is gone.
  const torn = new Set<PlacedComment>()
  for (const line of [...surplus].sort((one, other) => one.start - other.start)) {
    const { comment, text: words } = line
    if (comment.start > text.outline.starts[comment.block]!) continue
    // Those above would go with it.
    const above = comments.aloneAbove(comment.rows.start)
    if (above?.isOwn && !torn.has(above)) continue
    const index = missing.findIndex(({ subject, text }) => subject === wholeFile && writable(text) === words)
    if (index < 0) continue
    missing.splice(index, 1)
    surplus.delete(line)
    torn.add(comment)
  }
  return { missing, surplus, torn }
}

/** Blank lines below comments, so that they do not belong to what has come up to them. */
function setApart(bytes: Buffer, comments: TextComments, torn: ReadonlySet<PlacedComment>): TextEdit[] {
  return [...torn].flatMap(comment => {
    const next = comments.commentAt(comment.rows.end)
    if (next && torn.has(next)) return []
    return { at: comment.rows.end, removed: "", added: lineEndOf(bytes) }
  })
}

/** The blocks about each of these names that has some. */
export function blocksOf(
  { outline }: BlockText,
  names: ReadonlySet<Iri>,
  ontology: Ontology,
): ReadonlyMap<Iri, readonly number[]> {
  const blocks = new Map<Iri, number[]>()
  if (names.size === 0) return blocks
  const likely = outline.about(names)
  for (const [index, subject] of outline.subjectsOf(likely, ontology).entries()) {
    if (names.has(subject)) addTo(blocks, subject, likely[index]!)
  }
  return blocks
}

function cutLines({ bytes, outline }: BlockText, surplus: ReadonlySet<FoundLine>): TextEdit[] {
  const edits: TextEdit[] = []
  const cut = (from: number, to: number) =>
    edits.push({ at: from, removed: bytes.toString("utf8", from, to), added: "" })
  const byComment = new Map<PlacedComment, FoundLine[]>()
  for (const line of surplus) byComment.set(line.comment, [...(byComment.get(line.comment) ?? []), line])
  const rows: { start: number; end: number }[] = []
  for (const [comment, lines] of [...byComment].sort(([one], [other]) => one.start - other.start)) {
    const { start, end, isAlone } = comment
    if (lines.length < comment.lines.length) {
      const gone = new Set(lines.map(line => line.start))
      const firstKept = comment.lines.findIndex(line => !gone.has(line.start))
      for (const [index, line] of comment.lines.entries())
        if (gone.has(line.start))
          if (index > firstKept) cut(comment.lines[index - 1]!.end, line.end)
          else cut(line.start, comment.lines[index + 1]!.start)
    } else if (outline.signs.isInText?.(bytes, comment)) cut(start, end)
    else if (!isAlone) {
      const before = /[ \t]*$/.exec(bytes.toString("latin1", comment.rows.start, start))![0]
      cut(start - before.length, end)
    } else if (rows.at(-1)?.end === comment.rows.start) rows.at(-1)!.end = comment.rows.end
    else rows.push({ ...comment.rows })
  }
  for (const { start, end } of rows) {
    const from = start === 0 && bytes[0] === 0xef ? 3 : start
    const isBlank = (row: number) => row < bytes.length && /^\s*$/.test(rowAt(bytes, row))
    // Two blank lines become one.
    const isDouble = (start === 0 || isBlank(startOfRow(bytes, start - 1))) && isBlank(end)
    cut(from, isDouble ? Math.min(endOfRow(bytes, end) + 1, bytes.length) : end)
  }
  return edits
}

function rowAt(bytes: Buffer, row: number): string {
  return bytes.toString("latin1", row, endOfRow(bytes, row))
}

/** A place where lines of comment come into a text. */
interface Spot {
  readonly at: number
  /** Lines of their own, behind something on the same line, or more lines of a comment that is there. */
  readonly kind: "alone" | "behind" | "within"
  readonly indent: string
  /** With a blank line below: else they would belong to what stands there. */
  readonly isApart?: boolean
}

interface FilledSpot extends Spot {
  /** Each with its lines. */
  readonly comments: string[][]
}

/** So many places with the same word are looked at for a line of the text. */
const mostTries = 1_000

/** Finds a place for each line that a text lacks, by the notes that tell where it stood. */
class Insertions {
  readonly #text: BlockText
  readonly #comments: TextComments
  readonly #missing = new Map<string, Comment[]>()
  readonly #kept = new Map<string, FoundLine[]>()
  readonly #gone: ReadonlySet<PlacedComment>
  readonly #torn: ReadonlySet<PlacedComment>
  readonly #blocks: ReadonlyMap<Iri, readonly number[]>
  readonly #spots = new Map<string, FilledSpot>()
  readonly #placed = new Map<string, { readonly spot: FilledSpot; readonly comment: string[] }>()
  readonly #writable: (line: string) => string
  readonly #ontology: Ontology

  constructor(
    text: BlockText,
    comments: TextComments,
    { missing, surplus, torn }: ReturnType<typeof compareComments>,
    ontology: Ontology,
  ) {
    this.#text = text
    this.#comments = comments
    this.#ontology = ontology
    this.#writable = text.outline.signs.writable ?? (line => line)
    this.#torn = torn
    this.#gone = new Set([...surplus].map(({ comment }) => comment))
    for (const line of comments.lines) if (!surplus.has(line)) addTo(this.#kept, keyOf(line), line)
    const names = new Set<Iri>()
    for (const line of missing) {
      addTo(this.#missing, keyOf(line), line)
      names.add(line.subject)
      for (const [, name] of line.near?.matchAll(/^(?:before|behind) (\S+)/gm) ?? []) names.add(name!)
    }
    this.#blocks = blocksOf(text, names, ontology)
  }

  edits(): TextEdit[] {
    for (const lines of this.#missing.values()) while (lines.length > 0) this.#place(lines.shift()!)
    const { bytes, outline } = this.#text
    const { write } = outline.signs
    const lineEnd = lineEndOf(bytes)
    return [...this.#spots.values()].map(({ at, kind, indent, isApart, comments }) => {
      if (kind === "behind")
        return { at, removed: "", added: comments.map(lines => ` ${write(lines, "", lineEnd)}`).join("") }
      if (kind === "within")
        return {
          at,
          removed: "",
          added: comments
            .flat()
            .map(line => lineEnd + indent + line)
            .join(""),
        }
      const whole = comments.map(lines => indent + write(lines, indent, lineEnd) + lineEnd).join("")
      const isOpen = at > outline.top && bytes[at - 1] !== 10
      return { at, removed: "", added: (isOpen ? lineEnd : "") + whole + (isApart ? lineEnd : "") }
    })
  }

  #place(line: Comment): void {
    for (const wish of line.near?.split("\n") ?? []) {
      const [word = ""] = wish.split(" ", 1)
      const value = wish.slice(word.length + 1)
      const isNext = word === "after" || word === "in"
      if (isNext && this.#placeBehind(value, line, word === "in")) return
      const spot = isNext ? undefined : this.#spotFor(word, value, line)
      if (spot) {
        this.#put(spot, line)
        return
      }
    }
    const [first] = this.#blocks.get(line.subject) ?? []
    this.#put(first === undefined ? this.#end : this.#above(this.#text.outline.starts[first]!), line)
  }

  #put(wanted: Spot, line: Comment): void {
    // A mark of the encoding, or the declaration of XML, stays above everything.
    const spot = { ...wanted, at: Math.max(wanted.at, this.#text.outline.top) }
    const key = `${spot.at} ${spot.kind} ${spot.isApart === true}`
    const filled = this.#spots.get(key) ?? { ...spot, comments: [] }
    this.#spots.set(key, filled)
    const comment = [this.#writable(line.text)]
    filled.comments.push(comment)
    this.#placed.set(keyOf({ ...line, text: comment[0]! }), { spot: filled, comment })
  }

  /** Puts a line below another one about the same, also when that is only on its way into the text. */
  #placeBehind(other: string, line: Comment, isSameComment: boolean): boolean {
    const key = this.#keyOf(other, line)
    const kept = this.#keptLine(other, line)
    const waiting = this.#placed.has(key) || kept ? undefined : this.#missing.get(key)?.shift()
    if (waiting) this.#place(waiting)
    const placed = this.#placed.get(key)
    const text = this.#writable(line.text)
    if (placed) {
      const { spot, comment } = placed
      const added = isSameComment ? comment : [text]
      if (isSameComment) comment.push(text)
      else if (spot.kind !== "alone") return false
      else spot.comments.splice(spot.comments.lastIndexOf(comment) + 1, 0, added)
      this.#placed.set(keyOf({ ...line, text }), { spot, comment: added })
      return true
    }
    if (!kept) return false
    const { bytes, outline } = this.#text
    const { rows, isAlone, lines } = kept.comment
    const column = bytes.toString("utf8", startOfRow(bytes, kept.start), kept.start)
    if (isSameComment && outline.signs.hasLines && (lines.length > 1 || isAlone))
      this.#put({ at: kept.end, kind: "within", indent: column.replace(/[^\t]/g, " ") }, line)
    else if (!isAlone) return false
    else this.#put({ at: rows.end, kind: "alone", indent: this.#indentAt(rows.start) }, line)
    return true
  }

  /** Another line about the same, by its number and its text. */
  #keyOf(other: string, { subject }: Comment): string {
    return keyOf({ subject, text: this.#writable(other.slice(other.indexOf(" ") + 1)) })
  }

  #keptLine(other: string, line: Comment): FoundLine | undefined {
    const same = this.#kept.get(this.#keyOf(other, line))
    return same?.[Number.parseInt(other, 10) - 1] ?? same?.at(-1)
  }

  #spotFor(word: string, value: string, line: Comment): Spot | undefined {
    const { bytes, outline } = this.#text
    const { starts, ends, top, head } = outline
    if (word === "over") {
      const below = this.#keptLine(value, line)?.comment
      if (!below?.isAlone) return undefined
      return { at: below.rows.start, kind: "alone", indent: this.#indentAt(below.rows.start) }
    }
    if (word === inHead)
      return {
        at: top,
        kind: "alone",
        indent: "",
        isApart: this.#ownerOf(startOfRow(bytes, head)) !== wholeFile,
      }
    if (word === "before") {
      const [below] = this.#blocks.get(value) ?? []
      return below === undefined ? undefined : { ...this.#above(starts[below]!, true), isApart: true }
    }
    if (word === "behind") {
      const [name = ""] = value.split(" ", 1)
      const blocks = this.#blocks.get(name) ?? []
      const lastCode = (block: number) => this.#comments.codeAt(startOfRow(bytes, ends[block]! - 1))
      return this.#behind(blocks.find(block => `${name} ${lastCode(block)}` === value) ?? blocks.at(-1))
    }
    for (const row of this.#rowsFor(value, line.subject)) {
      if (this.#comments.codeAt(row) !== value || this.#ownerOf(row) !== line.subject) continue
      if (word === "above" && this.#isFree(row)) return this.#above(row)
      if (word === "upon" && this.#isFree(row)) return { at: row, kind: "alone", indent: this.#indentAt(row) }
      const next = endOfRow(bytes, row) + 1
      if (word === "under" && this.#isFree(next) && this.#ownerOf(next) === line.subject)
        return { at: next, kind: "alone", indent: this.#indentAt(row) }
      if (word !== "on") continue
      const at = row + rowAt(bytes, row).replace(/(?<![ \t\r])[ \t\r]+$/, "").length
      const there = this.#comments.commentAt(row)
      const isTaken = (there && !this.#gone.has(there)) || this.#spots.has(`${at} behind false`)
      if (!isTaken && this.#isFree(at)) return { at, kind: "behind", indent: "" }
    }
    return undefined
  }

  /** The lines that may be the wanted one: those about the subject, for comments of the whole file all that have its longest word. */
  *#rowsFor(code: string, subject: Iri): Generator<number> {
    const { bytes, outline } = this.#text
    if (subject !== wholeFile) {
      for (const block of this.#blocks.get(subject) ?? [])
        for (let row = startOfRow(bytes, outline.starts[block]!); row < outline.ends[block]!; ) {
          yield row
          row = endOfRow(bytes, row) + 1
        }
      return
    }
    const [word = ""] = code.split(" ").sort((one, other) => other.length - one.length)
    if (word === "") return
    let place = bytes.indexOf(word)
    for (let tries = 0; place >= 0 && tries < mostTries; tries++) {
      yield startOfRow(bytes, place)
      place = bytes.indexOf(word, endOfRow(bytes, place))
    }
  }

  #isFree(place: number): boolean {
    const { bytes, outline } = this.#text
    const { starts, signs, top } = outline
    const start = starts[lastUpTo(starts, place)] ?? top
    return signs.isFree(bytes, start <= place ? start : top, place)
  }

  /** Above the comments that stand right above a line, and below the one that names what stands there, unless that is passed, too. */
  #above(place: number, passesTitle = false): Spot {
    const { bytes } = this.#text
    const row = startOfRow(bytes, place)
    const indent = bytes.toString("latin1", row, place)
    // Something else stands on the same line.
    if (/[^ \t]/.test(indent)) return { at: place, kind: "alone", indent: "" }
    const { titles } = this.#comments
    let at = row
    for (;;) {
      const above = this.#comments.aloneAbove(at)
      if (above && !this.#torn.has(above) && (passesTitle || !titles.has(above))) {
        at = above.rows.start
        continue
      }
      let blank = at
      while (passesTitle && blank > 0 && rowAt(bytes, startOfRow(bytes, blank - 1)).trim() === "")
        blank = startOfRow(bytes, blank - 1)
      const title = blank < at ? this.#comments.aloneAbove(blank) : undefined
      if (!title || !titles.has(title)) break
      at = title.rows.start
    }
    return { at, kind: "alone", indent: this.#indentAt(row) }
  }

  /** On the line below a block. */
  #behind(block: number | undefined): Spot | undefined {
    const { bytes, outline } = this.#text
    const { starts, ends } = outline
    if (block === undefined) return undefined
    const at = Math.min(endOfRow(bytes, ends[block]!) + 1, bytes.length)
    // Something else ends on that line, or stands on it.
    if (at > (starts[block + 1] ?? outline.end)) return undefined
    const next = this.#comments.commentAt(at)
    const isApart =
      block + 1 < starts.length && (next?.isAlone ? next.isOwn : at === startOfRow(bytes, starts[block + 1]!))
    return { at, kind: "alone", indent: this.#indentAt(starts[block]!), isApart }
  }

  get #end(): Spot {
    const { bytes, outline } = this.#text
    const row = startOfRow(bytes, outline.end)
    const isBlank = !/[^ \t]/.test(bytes.toString("latin1", row, outline.end))
    const last = outline.starts[outline.starts.length - 1]
    const indent = last === undefined ? "" : this.#indentAt(last)
    return { at: isBlank ? row : outline.end, kind: "alone", indent }
  }

  #indentAt(place: number): string {
    const { bytes } = this.#text
    return /^[ \t]*/.exec(rowAt(bytes, startOfRow(bytes, place)))![0]
  }

  /** Whom a comment on a line would be about. */
  #ownerOf(row: number): Iri {
    const { bytes, outline } = this.#text
    const { starts, ends } = outline
    const block = lastUpTo(starts, endOfRow(bytes, row))
    if (starts.length === 0 || starts[block]! > endOfRow(bytes, row) || ends[block]! < row) return wholeFile
    return this.#comments.subjectOf(outline.subjectsOf([block], this.#ontology)[0]!)
  }
}
