/*
 * Opens an ontology in functional syntax for editing by finding where its prefixes, head and rows
 * lie, without parsing the axioms. openFunctional walks the bytes once: prefixes, then the names
 * behind the opening bracket, then one range for each row up to the closing bracket. These ranges
 * and a NameScope built from the prefixes go into functionalFormat, whose functions read, write
 * and rename within the text. Places are byte offsets throughout, so text is decoded as latin1
 * wherever an index must serve as one.
 */
import type { Axiom, Iri } from "../owl/axioms.ts"
import { readFunctional } from "../owl/readFunctional.ts"
import { functionalWriter } from "../owl/writeFunctional.ts"
import { functionalSigns } from "./commentSigns.ts"
import type { TextRange } from "./comments.ts"
import { editWords } from "./editWords.ts"
import { NameScope } from "./NameScope.ts"
import { type NamePlace, type RowFormat, type Rows, RowText } from "./RowText.ts"
import type { TextPatcher } from "./TextBlock.ts"
import { bytesOf } from "./TurtleLayout.ts"

const rowsAtOnce = 2000
const prefixLine = /Prefix\s*\(\s*([^\s:=]*):?\s*=\s*<([^>]*)>\s*\)/y
/** With a letter for each byte: what else looks like a blank there is half a letter. */
const name = /<[^<> \t\r\n]*>|"(?:[^"\\]|\\.)*"|#[^\n]*|[^ \t\r\n()[\]{},"<>=^@#]+/gs
/**
 * Matches a comment that only names something, such as "# Class: :Dog (dog)": the first group is
 * ":Dog", the second " (dog)".
 */
const title = /^#+(?!#)\s*(?:[A-Z][A-Za-z ]*:\s*)?(<[^<>\s]*>|[^\s()]*:[^\s()]*)(\s*\(.*\))?\s*$/

export const openFunctional: TextPatcher = function* (bytes) {
  const prefixes: (TextRange & { prefix: string; namespace: string })[] = []
  // A UTF-8 byte order mark takes three bytes and starts with 0xef.
  let place = skipSpace(bytes, bytes[0] === 0xef ? 3 : 0)
  const firstPrefix = place
  for (;;) {
    const text = bytes.toString("utf8", place, place + 2000)
    prefixLine.lastIndex = 0
    const found = prefixLine.exec(text)
    if (!found) break
    // The match is counted in characters, but places are in bytes, and a namespace may hold
    // letters of several bytes.
    const end = place + Buffer.byteLength(found[0])
    prefixes.push({ start: place, end, prefix: found[1]!, namespace: found[2]! })
    place = skipSpace(bytes, end)
  }
  const scope = new NameScope(
    () => bytes.includes("<file:///"),
    0,
    "",
    new Map(prefixes.map(({ prefix, namespace }) => [prefix, namespace])),
  )
  const head = { start: place, end: place }
  head.end = endOfHead(bytes, place)
  const starts: number[] = []
  const ends: number[] = []
  let headerCount = 0
  // Stops at the bracket that closes the ontology. Brackets within rows are never seen here, as
  // endOfRow steps over them.
  for (place = skipSpace(bytes, head.end); bytes[place] !== CLOSE && place < bytes.length; ) {
    starts.push(place)
    if (/^(?:Import|Annotation)\s*\(/.test(bytes.toString("latin1", place, place + 20))) headerCount++
    place = endOfRow(bytes, place)
    ends.push(place)
    place = skipSpace(bytes, place)
    // Gives other work a turn after every 2000 rows.
    if (starts.length % rowsAtOnce === 0) yield
  }
  return new RowText(
    bytes,
    functionalFormat(bytes, { starts, ends, headerCount, prefixes, head, end: place }, scope, firstPrefix),
  )
}

function functionalFormat(bytes: Buffer, rows: Rows, scope: NameScope, firstPrefix: number): RowFormat {
  // A name written in full stays in full, and a short one becomes whatever the scope makes of the
  // new IRI.
  const nameLike = (old: string, iri: Iri) => (old.startsWith("<") ? `<${iri}>` : scope.nameOf(iri))
  const writer = functionalWriter({ shorten: iri => scope.shortNameOf(iri) })
  const prefixes = [...scope.declared].map(([prefix, iri]) => `Prefix(${prefix}:=<${iri}>)\n`).join("")
  return {
    rows,
    shortened: [...scope.declared.values()],
    firstPrefix,
    declaration: "Declaration(",
    // A few rows cannot be read alone, so they get the declared prefixes and an ontology around
    // them.
    document: text => Buffer.concat([Buffer.from(`${prefixes}Ontology(\n`), text, Buffer.from(")")]),
    read: (text, ontology) => readFunctional(text, "", ontology),
    namesIn(start, end) {
      const names: NamePlace[] = []
      const text = bytes.toString("latin1", start, end)
      for (const { 0: word, index } of text.matchAll(name)) {
        // Strings and comments are matched whole so that names inside them are passed over. A word
        // without a colon is a keyword or the like.
        if (!word.startsWith("<") && (!word.includes(":") || /^["#]/.test(word))) continue
        const iri = scope.resolve(word)
        if (iri !== undefined)
          names.push({ start: start + index, end: start + index + word.length, iri, rename: scope.nameOf })
      }
      return names
    },
    write: axiom => writeRow(axiom, writer),
    edit: editWords,
    // The bracket stays open, since the rows follow and the closing one stands behind them.
    writeHead: (iri, version) =>
      iri === undefined ? "Ontology(" : `Ontology(<${iri}>${version === undefined ? "" : `\n<${version}>`}`,
    signs: functionalSigns,
    top: bytes[0] === 0xef ? 3 : 0,
    isComment: line => line.trimStart().startsWith("#"),
    titleIn(comment) {
      const found = title.exec(comment.trim())?.[1]
      return found === undefined ? undefined : scope.resolve(bytesOf(found))
    },
    // The comment must match the title pattern. With the label "cat", "# Class: :Dog (dog)"
    // becomes "# Class: :Cat (cat)" if the scope shortens the IRI to ":Cat". A blank label gives
    // way to the name, and line breaks in a label turn into blanks because the comment has to stay
    // on one line.
    titleLike(comment, iri, label) {
      const [, old = "", shown] = title.exec(comment.trim())!
      const named = nameLike(old, iri)
      const now = label?.replace(/\s+/g, " ").trim() || named
      return comment.slice(0, comment.indexOf(old)) + named + (shown === undefined ? "" : ` (${now})`)
    },
    renamedTitle(comment, iri) {
      const [, old = ""] = title.exec(comment.trim())!
      // The name may be repeated in the brackets, so each occurrence changes. A function supplies
      // the new one because "$" has a meaning in a replacement string.
      return comment.replaceAll(old, () => nameLike(old, iri))
    },
  }
}

function writeRow(axiom: Axiom, { annotation, axiom: write }: ReturnType<typeof functionalWriter>): string {
  switch (axiom.type) {
    case "Prefix":
      return `Prefix(${axiom.prefix}:=<${axiom.namespace}>)`
    case "Import":
      return `Import(<${axiom.iri}>)`
    case "OntologyAnnotation":
      return annotation(axiom)
    default:
      return write(axiom)
  }
}

const [LINE, QUOTE, HASH, OPEN, CLOSE, LESS, GREATER, BACKSLASH] = [10, 34, 35, 40, 41, 60, 62, 92] as const

function skipSpace(bytes: Buffer, start: number): number {
  let place = start
  for (; place < bytes.length; place++) {
    if (bytes[place] === HASH) while (place < bytes.length && bytes[place] !== LINE) place++
    else if (bytes[place]! > 32) break
  }
  // A comment that runs to the end of the bytes leaves the place one too far.
  return Math.min(place, bytes.length)
}

/** Behind the names of the ontology. */
function endOfHead(bytes: Buffer, start: number): number {
  const open = bytes.indexOf(OPEN, start) + 1
  let end = open
  // At most two names follow the bracket, the ontology's IRI and its version.
  for (let count = 0; count < 2; count++) {
    const place = skipSpace(bytes, end)
    if (bytes[place] === LESS) end = bytes.indexOf(GREATER, place) + 1
    else {
      // The name must be followed by a blank, a closing bracket or the end.
      // "Annotation(rdfs:label" does not match, as a bracket comes before the colon, so the first
      // row is not taken for a name.
      const word = /^[^ \t\r\n()[\]{},"<>=^@#]*:[^ \t\r\n()[\]{},"<>=^@#]*(?![^ \t\r\n)])/.exec(
        bytes.toString("latin1", place, place + 500),
      )
      if (!word) break
      end = place + word[0].length
    }
  }
  return end
}

/**
 * Counts brackets until the first one is closed again, skipping IRIs, comments and strings, whose
 * brackets mean nothing. In A(B(x) ")") the depth goes 1, 2, 1, 0. Math.max keeps a "<" that is
 * never closed from sending the place back to the start.
 */
function endOfRow(bytes: Buffer, start: number): number {
  let depth = 0
  for (let place = start; place < bytes.length; place++) {
    const code = bytes[place]
    if (code === OPEN) depth++
    else if (code === CLOSE) {
      if (--depth === 0) return place + 1
    } else if (code === LESS) place = Math.max(bytes.indexOf(GREATER, place), place)
    else if (code === HASH) while (place < bytes.length && bytes[place] !== LINE) place++
    else if (code === QUOTE)
      for (place++; place < bytes.length && bytes[place] !== QUOTE; place++)
        if (bytes[place] === BACKSLASH) place++
  }
  // A row that is never closed reaches to the end, which also ends the loop in openFunctional.
  return bytes.length
}
