/*
 * Parses the text by recursive descent straight over its bytes and adds each statement to the
 * graph as soon as its object is read, so a fault leaves the earlier ones there. All inner
 * functions share one position: `next` moves it to the coming sign without taking that sign, and
 * the readers move it past what they accept. Statements split into subject, verbs and objects, and
 * brackets and lists lead back into the same functions. Two more shared variables carry results on
 * the side: `inverse` turns a statement around, and `isNTriples` falls to false at the first short
 * form.
 */
import { nodeKinds } from "../AxiomTable.ts"
import { languageTag } from "../languageTag.ts"
import { Prefixes } from "../Prefixes.ts"
import { isFullIri, resolveIri } from "../resolveIri.ts"
import { quoted, SyntaxFault } from "../SyntaxFault.ts"
import type { TextStart } from "../TextTable.ts"
import { deepest } from "../TokenReader.ts"
import { owl, xsd } from "../vocabulary.ts"
import type { Graph, Term } from "./Graph.ts"

const implies = "http://www.w3.org/2000/10/swap/log#implies"

interface TurtleText {
  readonly prefixes: Prefixes
  /** Every statement is written out in full, as N-Triples demand. */
  readonly isNTriples: boolean
}

/** 1 = ends a name, 2 = digit, 4 = not allowed in an IRI, 8 = needs an escape in a name. Letters above ASCII belong to names. */
const classes = new Uint8Array(256)
// 5 is 1 + 4: blanks and control characters end a name and are not allowed in an IRI.
for (let code = 0; code <= 32; code++) classes[code] = 5
for (const sign of ",;()[]{}\"'<>^!=#@`|") classes[sign.charCodeAt(0)] = 1
for (const sign of "0123456789") classes[sign.charCodeAt(0)] = 2
// Adds to the classes set above, so it has to come after them: “<” goes from 1 to 5. The backslash
// gets 4 alone, so it stops an IRI but does not end a name.
for (const sign of '<"{}|^`\\') classes[sign.charCodeAt(0)]! |= 4
for (const sign of "~$&*+/?%") classes[sign.charCodeAt(0)] = 8

const [LINE, QUOTE, HASH, APOSTROPHE, OPEN, CLOSE, COMMA, DOT, COLON, SEMICOLON, LESS, EQUALS, GREATER, AT] =
  [10, 34, 35, 39, 40, 41, 44, 46, 58, 59, 60, 61, 62, 64] as const
const [OPEN_SQUARE, BACKSLASH, CLOSE_SQUARE, CARET, UNDERSCORE, OPEN_BRACE] = [
  91, 92, 93, 94, 95, 123,
] as const

const escapes: Readonly<Record<string, string>> = { t: "\t", b: "\b", n: "\n", r: "\r", f: "\f" }
/**
 * Forms with an exponent are tried first, or “2e3” would be read as the integer 2. A decimal needs
 * a digit after its point, so in “7.” the dot is left to end the statement. The first group is set
 * for decimals, the second for integers, neither for doubles.
 */
const number = /^[+-]?(?:\d+\.\d*[eE][+-]?\d+|\.?\d+[eE][+-]?\d+|(\d*\.\d+)|(\d+))/
const escapable = "_~.-!$&'()*+,;=/?#@%"
/** "en_US" comes out of XML files. */
const language = /^@([A-Za-z]+(?:[-_][A-Za-z0-9]+)*)/

/**
 * Reads Turtle, N-Triples, and of N3 all that is no formula, from UTF-8 into a graph. Written by hand for speed: large
 * ontologies come in this format, and nearly all of their names and texts can be taken from the bytes as they are.
 * `address` is where the text comes from: without a base it is the base.
 */
export function readTurtle(bytes: Buffer, graph: Graph, address = ""): TurtleText {
  const { table } = graph
  const prefixes = new Prefixes()
  /** Prefixes met lately, by the sum of their letters. */
  let namespaces: { readonly start: number; readonly end: number; readonly namespace: TextStart }[] = []
  // Passes over a byte order mark.
  let position = bytes[0] === 0xef && bytes[1] === 0xbb && bytes[2] === 0xbf ? 3 : 0
  let base = address
  let depth = 0
  let isNTriples = true
  let inverse = false

  while (next() !== -1) readStatement()
  // A text that leaves the graph empty does not count as N-Triples, though nothing in it spoke
  // against that.
  return { prefixes, isNTriples: isNTriples && graph.size > 0 }

  function fault(reason: string, at = position): SyntaxFault {
    return SyntaxFault.inBytes(bytes, at, reason)
  }

  function unexpected(wanted: string): SyntaxFault {
    const word = /^[;,]|^[^\s;,]{1,50}/.exec(textFrom(position))?.[0]
    if (word) return fault(`Expected ${wanted} instead of ${quoted(word)}`)
    // At the end of the text the fault is placed after the last visible sign, not behind trailing
    // blank lines.
    let end = bytes.length
    while (end > 0 && bytes[end - 1]! <= 32) end--
    return fault(`Expected ${wanted} instead of the end of the text`, end)
  }

  /** What comes next, for a closer look. */
  function textFrom(start: number): string {
    return bytes.toString("utf8", start, start + 200)
  }

  /** Moves to the next sign that is neither space nor comment: its code, -1 at the end. */
  function next(): number {
    for (;;) {
      const code = bytes[position]
      if (code === undefined) return -1
      if (code <= 32) position++
      else if (code === HASH) {
        // Only a “#” between terms gets here. Within an IRI or a quoted text the readers pass over
        // it themselves.
        const end = bytes.indexOf(LINE, position)
        position = end < 0 ? bytes.length : end + 1
      } else return code
    }
  }

  function take(sign: number): void {
    if (next() !== sign) throw unexpected(quoted(String.fromCharCode(sign)))
    position++
  }

  function readStatement(): void {
    if (next() === AT || isDirective()) {
      readDirective()
      return
    }
    // Has to be noted before the subject is read, as the position is past the brackets afterwards.
    const isBlank = bytes[position] === OPEN_SQUARE
    const subject = readThing()
    // "[ … ] ." says all that it has to say in its brackets.
    if (!isBlank || next() !== DOT) readProperties(subject)
    take(DOT)
  }

  function isDirective(): boolean {
    // Setting bit 32 turns capital letters into small ones, so two bytes rule out nearly all
    // statements before a string is made. The pattern then wants a blank or “<” after the word, so
    // that a name like prefix:x is no directive.
    const first = bytes[position]! | 32
    const second = bytes[position + 1]! | 32
    const isLikely = (first === 98 && second === 97) || (first === 112 && second === 114)
    return isLikely && /^(?:prefix|base)(?=[\s<])/i.test(textFrom(position))
  }

  function readDirective(): void {
    isNTriples = false
    const start = position
    const [whole, directive] = /^@?([A-Za-z]*)/.exec(textFrom(start))!
    position += whole.length
    const kind = directive!.toLowerCase()
    if (kind === "prefix") {
      next()
      const end = bytes.indexOf(COLON, position)
      // Without any colon the prefix becomes a blank, which the test below refuses. The same test
      // catches a forgotten colon, where the search ran on into the IRI or beyond.
      const prefix = end < 0 ? " " : bytes.toString("utf8", position, end)
      if (/[\s<]|^\.|\.$/.test(prefix)) throw unexpected("a prefix")
      position = end + 1
      prefixes.set(prefix, readIri())
      // A prefix may be declared anew with another namespace, so what was remembered no longer
      // holds.
      namespaces = []
    } else if (kind === "base") base = readIri()
    else throw fault(`Unknown directive ${quoted(whole)}`, start)
    // Only the forms with “@” end in a dot; PREFIX and BASE stand without one.
    if (whole.startsWith("@")) take(DOT)
  }

  function readProperties(subject: Term): void {
    for (;;) {
      const predicate = readVerb()
      // Kept in a constant, because an object in brackets has verbs of its own, which overwrite
      // `inverse` before the next object after a comma is read.
      const isInverse = inverse
      for (;;) {
        graph.place = position
        // In an inverse statement the object becomes the subject, so it must not be a literal.
        const object = isInverse ? readThing() : readTerm()
        if (isInverse) graph.add(object, predicate, subject)
        else graph.add(subject, predicate, object)
        if (next() !== COMMA) break
        isNTriples = false
        position++
      }
      if (bytes[position] !== SEMICOLON) return
      isNTriples = false
      // Several semicolons in a row are allowed, also right before the closing dot or bracket.
      // That sign is not taken here, but left to the caller.
      while (next() === SEMICOLON) position++
      const code = bytes[position]
      if (code === DOT || code === CLOSE_SQUARE) return
    }
  }

  /** Sets `inverse` for the forms of N3 that tell a statement from its other end. */
  function readVerb(): Term {
    inverse = false
    const code = next()
    // Nearly every predicate has a prefix or stands in brackets; only these signs can begin a keyword.
    if (code === 97 && bytes[position + 1] === 32) {
      position++
      isNTriples = false
      return graph.words.type
    }
    if (
      code !== 97 &&
      code !== 104 &&
      code !== 105 &&
      code !== EQUALS &&
      (code !== LESS || bytes[position + 1] !== EQUALS)
    )
      return readName()
    // The keywords must not run on into a name: “a:b” and “has-part” are left to `readName`.
    const word = /^(?:(?:a|has|is)(?![\w:.-])|=>?|<=)/.exec(textFrom(position))?.[0]
    if (word === undefined) return readName()
    isNTriples = false
    position += word.length
    if (word === "a") return graph.words.type
    if (word === "=") return table.name(owl("sameAs"))
    if (word === "has") return readNameNext()
    // True for “<=” and “is”. In “x is p of y” the verb gives p, then y is read as the object, and
    // the statement added is y p x.
    inverse = word !== "=>"
    if (word !== "is") return table.name(implies)
    const predicate = readNameNext()
    if (next() !== 111 || bytes[position + 1] !== 102) throw unexpected("“of”")
    position += 2
    return predicate
  }

  function readNameNext(): Term {
    next()
    return readName()
  }

  /** A term about which something can be said. */
  function readThing(): Term {
    const start = position
    const term = readTerm()
    if (isLiteral(term)) throw fault("Nothing can be said about a text or number", start)
    return term
  }

  function isLiteral(term: Term): boolean {
    return term >= 0 && table.nodes.kind(term) !== nodeKinds.NAME
  }

  function readTerm(): Term {
    let term = readPlainTerm()
    // Paths of N3: "a!b" is the b of a, "a^b" is what a is the b of.
    for (let code = bytes[position]; code === 33 || code === CARET; code = bytes[position]) {
      if (isLiteral(term)) throw fault("Only “^^” and a datatype can follow a text")
      isNTriples = false
      position++
      const step = graph.blank()
      const predicate = readPlainTerm()
      if (code === 33) graph.add(term, predicate, step)
      else graph.add(step, predicate, term)
      term = step
    }
    return term
  }

  function readPlainTerm(): Term {
    const code = next()
    if (code === QUOTE || code === APOSTROPHE) return readLiteral(code)
    if (code === OPEN_SQUARE) return readNested(readBlankNode)
    if (code === OPEN) return readNested(readList)
    if (code === UNDERSCORE && bytes[position + 1] === COLON) {
      const start = position + 2
      skipWord()
      return graph.blank(bytes.toString("utf8", start, position))
    }
    if (code === 43 || code === 45 || code === DOT || (code >= 0 && classes[code] === 2)) return readNumber()
    if (code === OPEN_BRACE) throw fault("Formulas in braces are no part of an ontology")
    // Truth values are accepted only here, so “true” can be neither a verb nor a datatype.
    return readName(true)
  }

  function readNested(read: () => Term): Term {
    isNTriples = false
    // Nested brackets call these functions again, so the limit turns excessive nesting into a
    // fault with a place before the call stack runs out.
    if (++depth > deepest) throw fault("This is nested too deeply")
    position++
    const term = read()
    depth--
    return term
  }

  function readBlankNode(): Term {
    const node = graph.blank()
    if (next() !== CLOSE_SQUARE) readProperties(node)
    take(CLOSE_SQUARE)
    return node
  }

  function readList(): Term {
    const members: Term[] = []
    // The end of the text does not keep this loop going, as `readTerm` finds no name there and
    // throws.
    while (next() !== CLOSE) members.push(readTerm())
    position++
    return graph.list(members)
  }

  /** Passes the letters up to the next sign that no name can hold. Tells whether a letter was escaped. */
  function skipWord(): boolean {
    const start = position
    let hasEscapes = false
    let met = 0
    for (; position < bytes.length; position++) {
      const code = bytes[position]!
      if (code === BACKSLASH) {
        hasEscapes = true
        position++
      } else if ((classes[code]! & 1) !== 0) break
      else met |= classes[code]!
    }
    // The costly check runs only if such a sign was met unescaped. A percent sign passes when two
    // hex digits follow, as in “%41”.
    if ((met & 8) !== 0) {
      const word = bytes.toString("utf8", start, position)
      const found = /^(?:[^\\~$&*+/?%]|\\.|%[\dA-Fa-f]{2})*/.exec(word)![0]
      if (found !== word)
        throw fault(
          `In a name ${quoted(word[found.length]!)} needs a backslash before it`,
          start + Buffer.byteLength(found),
        )
    }
    // A dot at the end belongs to the statement.
    while (position > start && bytes[position - 1] === DOT && bytes[position - 2] !== BACKSLASH) position--
    return hasEscapes
  }

  /** Truth values look like names. */
  function readName(mayBeValue = false): Term {
    const start = position
    if (bytes[start] === LESS) return readBracketedName()
    const hasEscapes = skipWord()
    const end = position
    isNTriples = false
    let colon = start
    let sum = 0
    // Finds the colon and adds up the letters of the prefix in one go, as the sum chooses the
    // place in `namespaces`.
    for (; colon < end && bytes[colon] !== COLON; colon++) sum += bytes[colon]!
    const namespace = colon === end ? undefined : namespaceOf(start, colon, sum)
    if (namespace !== undefined) {
      if (bytes[colon + 1] === 45) throw fault("A name cannot begin with “-”", colon + 1)
      if (!hasEscapes) return table.nameFrom(bytes, colon + 1, end, namespace)
      const written = bytes.toString("utf8", colon + 1, end)
      const name = written.replace(/\\(.)/g, (whole, sign: string, at: number) => {
        if (!escapable.includes(sign)) throw unknownEscape(whole, written, at, colon + 1)
        return sign
      })
      return table.name(namespace.text + name)
    }
    const token = bytes.toString("utf8", start, end)
    // Tested after the prefix, so the common case of a prefixed name makes no string.
    if (mayBeValue && (token === "true" || token === "false"))
      return table.literal(token, undefined, table.name(xsd("boolean")))
    // Goes back to the start of the word, so that the fault points there and quotes it.
    position = start
    if (colon === end) throw unexpected("a name")
    throw fault(`The prefix of ${quoted(token)} is not declared`)
  }

  function namespaceOf(start: number, end: number, sum: number): TextStart | undefined {
    // One of 64 places: “owl” adds up to 111 + 119 + 108 = 338, which gives place 18. Other
    // prefixes can share it, “low” for one, so length and bytes are compared, and the later one
    // takes the place over.
    const place = sum & 63
    const known = namespaces[place]
    if (known && known.end - known.start === end - start) {
      let index = 0
      while (start + index < end && bytes[known.start + index] === bytes[start + index]) index++
      if (start + index === end) return known.namespace
    }
    const iri = prefixes.namespaceOf(bytes.toString("utf8", start, end))
    if (iri === undefined) return undefined
    const namespace = { text: iri, bytes: Buffer.from(iri) }
    namespaces[place] = { start, end, namespace }
    return namespace
  }

  /** A full IRI is taken as it is. */
  function readBracketedName(): Term {
    const start = position + 1
    let end = start
    while ((classes[bytes[end]!]! & 4) === 0 && bytes[end] !== GREATER && end < bytes.length) end++
    // The position has not moved yet, so `readIri` starts again at “<” and deals with relative
    // IRIs, escapes and faults.
    if (bytes[end] !== GREATER || !isFullIri(bytes, start, end)) return table.name(readIri())
    position = end + 1
    return table.nameFrom(bytes, start, end)
  }

  function readIri(): string {
    if (next() !== LESS) throw unexpected("an IRI")
    const end = bytes.indexOf(GREATER, position)
    if (end < 0) throw fault("This IRI has no closing “>”")
    const written = bytes.toString("utf8", position + 1, end)
    // Names in brackets know only the escapes with u or U, unlike texts.
    const other = /\\[^uU]/.exec(written)
    if (other) throw unknownEscape(other[0], written, other.index, position + 1)
    const iri = written.includes("\\") ? withoutEscapes(written, position + 1) : written
    // Escaped they may stand there, as they come out of XML files.
    const illegal = /[\s<>"{}|^`]/.exec(written)
    if (illegal)
      throw fault(
        "An IRI cannot hold blanks, quotes or braces",
        position + 1 + Buffer.byteLength(written.slice(0, illegal.index)),
      )
    position = end + 1
    return resolveIri(iri, base)
  }

  function readLiteral(quote: number): Term {
    // Two quotes without a third are an empty text, not the start of a long one.
    const isLong = bytes[position + 1] === quote && bytes[position + 2] === quote
    if (isLong || quote === APOSTROPHE) isNTriples = false
    const start = position + (isLong ? 3 : 1)
    let end = start
    let hasEscapes = false
    for (; ; end++) {
      const code = bytes[end]
      if (code === quote) {
        if (!isLong) break
        if (bytes[end + 1] === quote && bytes[end + 2] === quote) break
      } else if (code === BACKSLASH) {
        hasEscapes = true
        // Steps over the escaped sign, so that an escaped quote does not end the text.
        end++
      } else if (code === undefined || (code === LINE && !isLong))
        throw fault("This text has no closing quote")
    }
    position = end + (isLong ? 3 : 1)
    let tag: string | undefined
    let datatype: Term | undefined
    if (bytes[position] === AT) {
      const found = language.exec(textFrom(position))
      if (!found) throw fault("This is no language tag")
      position += found[0].length
      tag = languageTag(found[1]!)
    } else if (bytes[position] === CARET && bytes[position + 1] === CARET) {
      // The type has to be a name, which may be prefixed or in brackets; `next` also lets blanks
      // stand before it.
      position += 2
      next()
      datatype = readName()
    }
    return hasEscapes
      ? table.literal(withoutEscapes(bytes.toString("utf8", start, end), start), tag, datatype)
      : table.literalFrom(bytes, start, end, tag, datatype)
  }

  function unknownEscape(sign: string, written: string, at: number, start: number): SyntaxFault {
    // `at` counts letters of the decoded string, while faults are placed by bytes. In “é” followed
    // by a bad escape, `at` is 1 but the place is 2 bytes after the start.
    return fault(`Unknown escape ${quoted(sign)}`, start + Buffer.byteLength(written.slice(0, at)))
  }

  function withoutEscapes(written: string, start: number): string {
    const text = written.replace(
      /\\(?:u([0-9A-Fa-f]{4})|U([0-9A-Fa-f]{8})|([\s\S]?))/g,
      (whole, short: string | undefined, long: string | undefined, sign: string | undefined, at: number) => {
        // If u or U has too few hex digits, the last part of the pattern matches the letter
        // itself, which is no known escape. A code above 10FFFF leaves `sign` undefined. Both end
        // in the fault below.
        const code = short ?? long
        if (code !== undefined && Number.parseInt(code, 16) <= 0x10ffff)
          return String.fromCodePoint(Number.parseInt(code, 16))
        const plain =
          sign === undefined ? undefined : (escapes[sign] ?? (/["'\\]/.test(sign) ? sign : undefined))
        if (plain === undefined) throw unknownEscape(whole, written, at, start)
        return plain
      },
    )
    // Some programs write a letter as two halves, which belong together.
    const half = /\\(?:u|U0000)[dD][89a-fA-F]/.exec(written)
    // Two matching halves have become one letter in the string by now, so the pattern finds only a
    // half that stayed alone.
    if (half && /\p{Cs}/u.test(text))
      throw fault("This is half a letter", start + Buffer.byteLength(written.slice(0, half.index)))
    return text
  }

  function readNumber(): Term {
    const found = number.exec(textFrom(position))
    if (!found) throw unexpected("a name or value")
    // The number is kept as written, and only its form tells the type: “7” is an integer, “7.50” a
    // decimal, “7e2” a double.
    const [value, decimal, integer] = found
    position += value.length
    isNTriples = false
    return table.literal(
      value,
      undefined,
      table.name(xsd(integer ? "integer" : decimal ? "decimal" : "double")),
    )
  }
}
