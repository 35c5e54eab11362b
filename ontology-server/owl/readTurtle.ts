/*
 * Turns the text of an ontology into statements of a graph in one pass, by recursive descent
 * directly on the string. The nested functions share `position`: `next` skips blanks and comments
 * and leaves it on a sign, from whose code the reader of a directive, statement or term is chosen.
 * Finished triples go straight into the graph, and a fault does not take back those before it.
 * `isNTriples` starts as true and is only ever cleared, by forms that N-Triples lacks.
 */
import type { Graph, Term } from "./Graph.ts"
import { Prefixes } from "./Prefixes.ts"
import { resolveIri } from "./resolveIri.ts"
import { quoted, SyntaxFault } from "./SyntaxFault.ts"
import { deepest } from "./TokenReader.ts"
import { owl, xsd } from "./vocabulary.ts"

const implies = "http://www.w3.org/2000/10/swap/log#implies"

export interface TurtleText {
  readonly prefixes: Prefixes
  /** Every statement is written out in full, as N-Triples demand. */
  readonly isNTriples: boolean
}

/** 1 = white space, 2 = ends a name, 4 = digit. Letters above ASCII belong to names. */
const classes = new Uint8Array(128)
for (const sign of " \t\n\r\v\f") classes[sign.charCodeAt(0)] = 3
for (const sign of ",;()[]{}\"'<>^!=#@`|") classes[sign.charCodeAt(0)] = 2
for (const sign of "0123456789") classes[sign.charCodeAt(0)] = 4

const escapes: Readonly<Record<string, string>> = { t: "\t", b: "\b", n: "\n", r: "\r", f: "\f" }
/**
 * The order of the forms matters: those with an exponent come first, and only decimals and
 * integers fill a group, so a match without groups is a double. “1.5” is a decimal, “15e1” a
 * double, and of “4.” only “4” is taken, which leaves the dot to end the statement.
 */
const number = /[+-]?(?:\d+\.\d*[eE][+-]?\d+|\.?\d+[eE][+-]?\d+|(\d*\.\d+)|(\d+))/y
const language = /@([A-Za-z]+(?:-[A-Za-z0-9]+)*)/y
const illegalInIri = /[\s<>"{}|^`\\]/

/**
 * Reads Turtle, N-Triples, and of N3 all that is no formula, into a graph.
 * Written by hand for speed: large ontologies come in this format, and a faulty one needs line and column.
 */
export function readTurtle(text: string, graph: Graph): TurtleText {
  const { table } = graph
  const prefixes = new Prefixes()
  /** Names as they are written, with prefix or in brackets. */
  const known = new Map<string, Term>()
  let position = text.charCodeAt(0) === 0xfeff ? 1 : 0
  let base = ""
  let depth = 0
  let isNTriples = true
  let inverse = false

  while (next() !== -1) readStatement()
  return { prefixes, isNTriples: isNTriples && graph.size > 0 }

  function fault(reason: string, at = position): SyntaxFault {
    return SyntaxFault.at(text, at, reason)
  }

  function unexpected(wanted: string): SyntaxFault {
    const found = /[^\s;,]{1,50}|[;,]|$/y
    found.lastIndex = position
    const word = found.exec(text)?.[0]
    return word
      ? fault(`Expected ${wanted} instead of ${quoted(word)}`)
      : fault(`Expected ${wanted} instead of the end of the text`, text.trimEnd().length)
  }

  /** Moves to the next sign that is neither space nor comment: its code, -1 at the end. */
  function next(): number {
    for (;;) {
      const code = text.charCodeAt(position)
      if (code <= 32) position++
      else if (code === 35) {
        const end = text.indexOf("\n", position)
        position = end < 0 ? text.length : end + 1
      } else if (position >= text.length) return -1
      else if (code === 0xfeff || code === 0xa0) position++
      else return code
    }
  }

  function take(sign: string): void {
    if (next() !== sign.charCodeAt(0)) throw unexpected(quoted(sign))
    position++
  }

  function readStatement(): void {
    if (next() === 64 || isDirective()) {
      readDirective()
      return
    }
    const start = position
    const subject = readTerm()
    // "[ … ] ." says all that it has to say in its brackets.
    if (text[start] !== "[" || next() !== 46) readProperties(subject)
    take(".")
  }

  function isDirective(): boolean {
    const code = text.charCodeAt(position) | 32
    if (code !== 98 && code !== 112) return false
    // A name may begin with the same letters: a blank or “<” must follow the word, so “base:x”
    // stays a name.
    const word = /(?:prefix|base)(?=[\s<])/iy
    word.lastIndex = position
    return word.test(text)
  }

  function readDirective(): void {
    isNTriples = false
    const word = /@?([A-Za-z]*)/y
    word.lastIndex = position
    const start = position
    const [whole, directive] = word.exec(text)!
    position += whole.length
    const kind = directive!.toLowerCase()
    if (kind === "prefix") {
      next()
      const end = text.indexOf(":", position)
      // Without any colon, the blank makes the test below fail. Where only the IRI has a colon, as
      // in “prefix ex <urn:x>”, the slice is “ex <urn” and fails as well.
      const prefix = end < 0 ? " " : text.slice(position, end)
      if (/[\s<.]/.test(prefix)) throw unexpected("a prefix")
      position = end + 1
      prefixes.set(prefix, readIri())
      // Terms are remembered by their written form, which can mean another IRI from here on.
      known.clear()
    } else if (kind === "base") {
      // `readIri` still sees the old base, so a relative new one is resolved against it.
      base = readIri()
      known.clear()
    } else throw fault(`Unknown directive ${quoted(whole)}`, start)
    // Only the form with “@” ends in a dot; “PREFIX” and “BASE” have none.
    if (whole.startsWith("@")) take(".")
  }

  function readProperties(subject: Term): void {
    for (;;) {
      const predicate = readVerb()
      // Kept in a constant, since an object such as “[ :p :q ]” calls `readVerb` again and
      // overwrites the shared `inverse`.
      const isInverse = inverse
      for (;;) {
        const object = readTerm()
        if (isInverse) graph.add(object, predicate, subject)
        else graph.add(subject, predicate, object)
        if (next() !== 44) break
        isNTriples = false
        position++
      }
      if (text.charCodeAt(position) !== 59) return
      isNTriples = false
      // Several semicolons in a row count as one, and one before “.” or “]” adds nothing: “:a :p
      // :b ;; .” is one statement.
      while (next() === 59) position++
      const code = text.charCodeAt(position)
      if (code === 46 || code === 93) return
    }
  }

  /** Sets `inverse` for the forms of N3 that tell a statement from its other end. */
  function readVerb(): Term {
    inverse = false
    const code = next()
    if (code === 60 && text.charCodeAt(position + 1) !== 61) return readName()
    const keyword = /(?:a|has|is|=>?|<=)(?=[\s<[("'_:\w])/y
    keyword.lastIndex = position
    // Nearly every predicate has a prefix; only these signs can begin a keyword.
    const word =
      code === 97 || code === 104 || code === 105 || code === 60 || code === 61
        ? keyword.exec(text)?.[0]
        : undefined
    // Letters that run on into a name are no keyword: “a:b” and “has:part” are names. Keywords
    // made of signs need no blank after them, so “=:b” is “=” and then “:b”.
    if (word === undefined || (/^[\w:]/.test(text.slice(position + word.length)) && /\w/.test(word)))
      return readName()
    isNTriples = false
    position += word.length
    if (word === "a") return graph.words.type
    if (word === "=") return table.name(owl("sameAs"))
    if (word === "has") return readTerm()
    // “is” and “<=” turn the statement round: “:a is :p of :b” adds “:b :p :a”.
    inverse = word !== "=>"
    if (word !== "is") return table.name(implies)
    const predicate = readTerm()
    if (next() !== 111 || text.charCodeAt(position + 1) !== 102) throw unexpected("“of”")
    position += 2
    return predicate
  }

  function readTerm(): Term {
    let term = readPlainTerm()
    // Paths of N3: "a!b" is the b of a, "a^b" is what a is the b of.
    for (let code = text.charCodeAt(position); code === 33 || code === 94; code = text.charCodeAt(position)) {
      isNTriples = false
      position++
      // Each step makes a blank node from which the next one goes on: “:a!:b!:c” adds “:a :b _1”
      // and “_1 :c _2” and gives back “_2”.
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
    if (code === 34 || code === 39) return readLiteral(code)
    if (code === 91) return readNested(readBlankNode)
    if (code === 40) return readNested(readList)
    if (code === 95 && text.charCodeAt(position + 1) === 58) return graph.blank(readWord().slice(2))
    if (code === 43 || code === 45 || code === 46 || (code < 128 && classes[code] === 4)) return readNumber()
    if (code === 123) throw fault("Formulas in braces are no part of an ontology")
    return readName()
  }

  // Takes the opening bracket itself, while `read` must take the closing one. The count of levels
  // bounds the recursion; it is not set back after a fault, as that ends the reading.
  function readNested(read: () => Term): Term {
    isNTriples = false
    if (++depth > deepest) throw fault("This is nested too deeply")
    position++
    const term = read()
    depth--
    return term
  }

  function readBlankNode(): Term {
    const node = graph.blank()
    if (next() !== 93) readProperties(node)
    take("]")
    return node
  }

  function readList(): Term {
    const members: Term[] = []
    // At the end of the text `next` gives -1 and `readTerm` throws, so an unclosed list cannot
    // loop forever.
    while (next() !== 41) members.push(readTerm())
    position++
    return graph.list(members)
  }

  /** The letters up to the next sign that no name can hold; a dot at the end belongs to the statement. */
  function readWord(): string {
    const start = position
    for (;;) {
      const code = text.charCodeAt(position)
      if (code < 128 ? (classes[code]! & 2) !== 0 : Number.isNaN(code) || code === 0xa0 || code === 0xfeff)
        break
      // A backslash takes the sign after it along, so “ex:a\,b” is one word.
      position += code === 92 ? 2 : 1
    }
    // Dots within a name stay: “ex:a.b.” gives “ex:a.b” and leaves the last dot. One behind a
    // backslash is part of the name.
    while (position > start && text.charCodeAt(position - 1) === 46 && text.charCodeAt(position - 2) !== 92)
      position--
    return text.slice(start, position)
  }

  function readName(): Term {
    const start = position
    if (text.charCodeAt(start) === 60) {
      const end = text.indexOf(">", start)
      const token = text.slice(start, end + 1)
      const term = known.get(token)
      if (term === undefined || end < 0) return remember(token, table.name(readIri()))
      position = end + 1
      return term
    }
    const token = readWord()
    const term = known.get(token)
    // No need to clear `isNTriples` here: the first reading of this token did so, and it stays
    // cleared.
    if (term !== undefined) return term
    const colon = token.indexOf(":")
    if (colon < 0) {
      if (token === "true" || token === "false") {
        isNTriples = false
        return table.literal(token, undefined, table.name(xsd("boolean")))
      }
      position = start
      throw unexpected("a name")
    }
    const namespace = prefixes.namespaceOf(token.slice(0, colon))
    if (namespace === undefined) throw fault(`The prefix of ${quoted(token)} is not declared`, start)
    const local = token.slice(colon + 1)
    const iri = namespace + (local.includes("\\") ? local.replace(/\\(.)/g, "$1") : local)
    isNTriples = false
    return remember(token, table.name(iri))
  }

  function remember(token: string, term: Term): Term {
    known.set(token, term)
    return term
  }

  function readIri(): string {
    if (next() !== 60) throw unexpected("an IRI")
    const end = text.indexOf(">", position)
    if (end < 0) throw fault("This IRI has no closing “>”")
    const written = text.slice(position + 1, end)
    const iri = written.includes("\\") ? withoutEscapes(written, position + 1) : written
    const illegal = iri.search(illegalInIri)
    if (illegal >= 0) throw fault("An IRI cannot hold blanks, quotes or braces", position + 1 + illegal)
    position = end + 1
    return resolveIri(iri, base)
  }

  function readLiteral(quote: number): Term {
    const value = readText(quote)
    // No blanks are skipped: a language tag or “^^” must touch the closing quote. A single “^” is
    // left to `readTerm` as a path.
    const code = text.charCodeAt(position)
    if (code === 64) {
      language.lastIndex = position
      const tag = language.exec(text)
      if (!tag) throw fault("This is no language tag")
      position += tag[0].length
      return table.literal(value, tag[1])
    }
    if (code !== 94 || text.charCodeAt(position + 1) !== 94) return table.literal(value)
    position += 2
    next()
    return table.literal(value, undefined, readName())
  }

  function readText(quote: number): string {
    const sign = quote === 34 ? '"' : "'"
    const isLong = text.charCodeAt(position + 1) === quote && text.charCodeAt(position + 2) === quote
    if (isLong || quote === 39) isNTriples = false
    const start = position + (isLong ? 3 : 1)
    let end = start
    let escaped = false
    for (; ; end++) {
      const code = text.charCodeAt(end)
      if (code === quote) {
        if (!isLong) break
        // In “"""say "hi""""” four quotes stand at the end: the first still belongs to the text,
        // which is “say "hi"”.
        if (text.startsWith(sign + sign, end + 1)) {
          // Up to two quotes may stand before the closing three.
          while (text.charCodeAt(end + 3) === quote) end++
          break
        }
      } else if (code === 92) {
        escaped = true
        end++
      } else if (Number.isNaN(code) || (code === 10 && !isLong)) throw fault("This text has no closing quote")
    }
    const written = text.slice(start, end)
    const value = escaped ? withoutEscapes(written, start) : written
    position = end + (isLong ? 3 : 1)
    return value
  }

  // Goes through the text once from the left, so two backslashes and “n” give a backslash and “n”,
  // not a line feed. `start` is where `written` begins in the whole text, so that a fault can
  // point at the escape.
  function withoutEscapes(written: string, start: number): string {
    return written.replace(
      /\\(?:u([0-9A-Fa-f]{4})|U([0-9A-Fa-f]{8})|([\s\S]?))/g,
      (whole, short: string | undefined, long: string | undefined, sign: string | undefined, at: number) => {
        const code = short ?? long
        if (code !== undefined && Number.parseInt(code, 16) <= 0x10ffff)
          return String.fromCodePoint(Number.parseInt(code, 16))
        const plain =
          sign === undefined ? undefined : (escapes[sign] ?? (/["'\\]/.test(sign) ? sign : undefined))
        if (plain === undefined) throw fault(`Unknown escape ${quoted(whole)}`, start + at)
        return plain
      },
    )
  }

  function readNumber(): Term {
    number.lastIndex = position
    const found = number.exec(text)
    if (!found) throw unexpected("a name or value")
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
