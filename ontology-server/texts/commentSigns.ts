import { hashLine } from "../owl/comments.ts"
import type { OntologyFormat } from "../owl/formats.ts"
import { oboComment } from "../owl/obo/writeObo.ts"
import { prefixComment } from "../owl/parseOntology.ts"
import { commentLine, xmlComment } from "../owl/xmlText.ts"
import type { TextRange } from "./comments.ts"
import { endOfToken } from "./turtleStatements.ts"
import { nextTag } from "./xmlElements.ts"

/** A comment with its signs; its lines without. */
export interface WrittenComment extends TextRange {
  readonly lines: readonly (TextRange & { readonly text: string })[]
}

/** How a format writes comments. */
export interface CommentSigns {
  /** A quick look: false when a text has none for certain. */
  readonly mayHave: (bytes: Buffer) => boolean
  /** All comments of a text, in their order. */
  readonly find: (bytes: Buffer) => WrittenComment[]
  /** One comment of these lines, which ends a line. */
  readonly write: (lines: readonly string[], indent: string, lineEnd: string) => string
  /** Whether one can stand at a place, seen from another one before it where that is so. */
  readonly isFree: (bytes: Buffer, start: number, place: number) => boolean
  /** Whether a comment stands within a text, all of whose blanks count. */
  readonly isInText?: (bytes: Buffer, comment: TextRange) => boolean
  /** Whether one comment can have several lines. */
  readonly hasLines?: boolean
  /** A line as it can be written; an empty one cannot. */
  readonly writable?: (line: string) => string
}

const [QUOTE, HASH, APOSTROPHE, LESS, GREATER, BACKSLASH] = [34, 35, 39, 60, 62, 92] as const

/** Signs before a "#" in an IRI: back to "<" or to another "#", and none that hardly any IRI has. */
const notInIri = new Uint8Array(256).fill(1, 0, 33)
for (const sign of "#<>\"'()[]{},;") notInIri[sign.charCodeAt(0)] = 1

/** Comments that go from "#" to the end of the line. */
function hashSigns(quotes: readonly number[], isOther: (comment: string) => boolean): CommentSigns {
  const stops = new Uint8Array(256)
  for (const code of [HASH, LESS, BACKSLASH, ...quotes]) stops[code] = 1

  /** The end of the token, text or comment that begins at a place. */
  function next(bytes: Buffer, place: number): number {
    const code = bytes[place]!
    if (code === BACKSLASH) return place + 2
    if (code !== LESS) return Math.max(endOfToken(bytes, place), place + 1)
    let end = place + 1
    while (bytes[end]! > 32 && bytes[end] !== GREATER) end++
    return bytes[end] === GREATER ? end + 1 : place + 1
  }

  return {
    mayHave(bytes) {
      for (let place = bytes.indexOf(HASH); place >= 0; place = bytes.indexOf(HASH, place + 1)) {
        let start = place - 1
        while (start >= 0 && notInIri[bytes[start]!] === 0) start--
        if (bytes[start] !== LESS && bytes[start] !== HASH) return true
      }
      return false
    },
    find(bytes) {
      const comments: WrittenComment[] = []
      for (let place = 0; place < bytes.length; ) {
        if (stops[bytes[place]!] === 0) {
          place++
          continue
        }
        const end = next(bytes, place)
        if (bytes[place] === HASH) {
          const comment = bytes.toString("utf8", place, end).trimEnd()
          const range = { start: place, end: place + Buffer.byteLength(comment) }
          const text = comment.replace(/^# ?(?!#)|^#/, "")
          if (!isOther(comment)) comments.push({ ...range, lines: [{ ...range, text }] })
        }
        place = end
      }
      return comments
    },
    write: (lines, indent, lineEnd) => lines.map(hashLine).join(lineEnd + indent),
    isFree(bytes, start, place) {
      let at = start
      while (at < place) at = stops[bytes[at]!] === 0 ? at + 1 : next(bytes, at)
      return at === place
    },
  }
}

export const turtleSigns = hashSigns([QUOTE, APOSTROPHE], () => false)
export const nTriplesSigns = hashSigns([QUOTE], comment => prefixComment.test(comment))
export const functionalSigns = hashSigns([QUOTE], () => false)
/** What only this system reads stands in lines that are comments to all others. */
export const manchesterSigns = hashSigns([QUOTE], comment => comment.startsWith("#| "))

export const oboSigns: CommentSigns = {
  mayHave: bytes => bytes.includes("!"),
  find(bytes) {
    const comments: WrittenComment[] = []
    const top = bytes[0] === 0xef ? 3 : 0
    for (let start = bytes.indexOf("!"); start >= 0; start = bytes.indexOf("!", start + 1)) {
      let line = start
      while (bytes[line - 1] === 32 || bytes[line - 1] === 9) line--
      if (line > top && bytes[line - 1] !== 10) continue
      const lineEnd = bytes.indexOf(10, start)
      const comment = bytes.toString("utf8", start, lineEnd < 0 ? bytes.length : lineEnd).trimEnd()
      const range = { start, end: start + Buffer.byteLength(comment) }
      comments.push({ ...range, lines: [{ ...range, text: comment.replace(/^! ?/, "") }] })
    }
    return comments
  },
  write: (lines, indent, lineEnd) => lines.map(oboComment).join(lineEnd + indent),
  isFree: () => true,
}

function linesIn(bytes: Buffer, from: number, to: number): WrittenComment["lines"] {
  const lines = bytes.toString("latin1", from, to).matchAll(/[^ \t\r\n](?:.*[^ \t\r\n])?/g)
  return Array.from(lines, ({ 0: line, index }) => {
    const start = from + index
    const end = start + line.length
    return { start, end, text: bytes.toString("utf8", start, end) }
  })
}

export const xmlSigns: CommentSigns = {
  mayHave: bytes => bytes.includes("<!--"),
  find(bytes) {
    const comments: WrittenComment[] = []
    for (let start = bytes.indexOf("<!"); start >= 0; start = bytes.indexOf("<!", start + 2)) {
      const isValue = bytes.toString("latin1", start, start + 9) === "<![CDATA["
      const sign = isValue ? "]]>" : "-->"
      if (!isValue && bytes.toString("latin1", start, start + 4) !== "<!--") continue
      const end = bytes.indexOf(sign, start + 4)
      if (end < 0) break
      if (!isValue) comments.push({ start, end: end + 3, lines: linesIn(bytes, start + 4, end) })
      start = end
    }
    return comments.filter(({ lines }) => lines.length > 0)
  },
  write: xmlComment,
  isFree(bytes, start, place) {
    let end = start
    let tag = nextTag(bytes, start)
    while (tag && tag.end <= place) {
      end = tag.end
      tag = nextTag(bytes, end)
    }
    // Within a text it would part the text.
    return (!tag || tag.start >= place) && !/[^ \t\r\n]/.test(bytes.toString("latin1", end, tag?.start))
  },
  isInText(bytes, { start, end }) {
    const isBlank = (place: number) => bytes[place]! <= 32
    let [before, behind] = [start - 1, end]
    while (isBlank(before)) before--
    while (isBlank(behind)) behind++
    return (before >= 0 && bytes[before] !== GREATER) || (behind < bytes.length && bytes[behind] !== LESS)
  },
  hasLines: true,
  writable: commentLine,
}

export const signsOf: Readonly<Partial<Record<OntologyFormat, CommentSigns>>> = {
  turtle: turtleSigns,
  ntriples: nTriplesSigns,
  functional: functionalSigns,
  manchester: manchesterSigns,
  obo: oboSigns,
  rdfxml: xmlSigns,
  owlxml: xmlSigns,
}
