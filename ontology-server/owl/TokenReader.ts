import { piecesOf } from "./decodeText.ts"
import { resolveIri } from "./resolveIri.ts"
import { quoted, quotedName, SyntaxFault } from "./SyntaxFault.ts"

type TokenKind = "iri" | "word" | "string" | "language" | "sign" | "end"

/** Expressions that people write have a depth of 5; programs reach 50. */
export const deepest = 250

const iriPattern = /<([^\s<>"{}|^`\\]*)>/y
const wordPattern = /[^\s()[\]{},"<>=^@#]+/y
/** People put names with spaces between single quotes. */
const quotedNamePattern = /'(?:\\.|[^\\'])*'/y
const languagePattern = /@([A-Za-z]+(?:[-_][A-Za-z0-9]+)*)/y
const signPattern = /\^\^|[<>]=|[()[\]{},=<>]/y

const nothing = Buffer.alloc(0)
/** So many signs are always at hand behind a token, for who looks ahead. */
const lookAhead = 1 << 16

/** Cuts functional and Manchester syntax into tokens; always stands on one token and is moved by `advance`. */
export class TokenReader {
  /** What is at hand of the text: positions are places in it. */
  text = ""
  kind: TokenKind = "end"
  /** An IRI without its brackets, a string without quotes and escapes, a language tag without "@". */
  value = ""
  start = 0
  readonly #ownMark: string | undefined
  readonly #address: string
  readonly #isTyped: boolean
  #position = 0
  #depth = 0
  /** What a long text still has behind `text`. */
  #pieces: Iterator<Buffer>
  /** Where more of it is needed. */
  #enough = 0
  /** Lines before `text`. */
  #linesBefore = 0

  /**
   * References belong to `address`, which all files have. What is typed has none, and input methods put blanks of other
   * widths into it. Lines that begin with `ownMark` look like comments but count. Bytes are decoded as they are
   * needed: a string could not hold all of a large file.
   */
  constructor(source: string | Buffer, address?: string, ownMark?: string) {
    this.#pieces = piecesOf(typeof source === "string" ? nothing : source)
    if (typeof source === "string") this.text = source
    this.#address = address ?? ""
    this.#isTyped = address === undefined
    this.#ownMark = ownMark
    this.advance()
  }

  /** Lets go of what was read: to be called before a statement, whose places are new ones then. */
  forget(): void {
    if (this.start < lookAhead || this.#enough === Number.POSITIVE_INFINITY) return
    const lineStart = this.text.lastIndexOf("\n", this.start - 1) + 1
    if (lineStart === 0) return
    this.#linesBefore += SyntaxFault.at(this.text, lineStart, "").line - 1
    this.text = this.text.slice(lineStart)
    this.start -= lineStart
    this.#position -= lineStart
    this.#enough -= lineStart
  }

  /** False at the end of the text. */
  #readMore(): boolean {
    const { value, done } = this.#pieces.next()
    if (!done) this.text += value.toString()
    this.#enough = done ? Number.POSITIVE_INFINITY : this.text.length - lookAhead
    return !done
  }

  /** Where a sign comes next; -1 when it never does. */
  #find(sign: string, from: number): number {
    let start = from
    for (;;) {
      const found = this.text.indexOf(sign, start)
      if (found >= 0) return found
      start = this.text.length
      if (!this.#readMore()) return -1
    }
  }

  advance(): void {
    let position = this.#position
    for (;;) {
      if (position >= this.#enough && this.#readMore()) continue
      const { text } = this
      const code = text.charCodeAt(position)
      if (code === 32 || (code >= 9 && code <= 13) || code === 0xfeff) position++
      else if (code > 127 && this.#isTyped && /\s/.test(text[position]!)) position++
      else if (code === 35 && this.#ownMark && text.startsWith(this.#ownMark, position))
        position += this.#ownMark.length
      else if (code === 35) {
        const end = this.#find("\n", position)
        position = end < 0 ? this.text.length : end
      } else break
    }
    this.start = position
    const first = this.text[position]
    if (first === undefined) this.#set("end", "", position)
    else if (first === '"') this.#readString(position)
    else if (
      !(first === "<" && this.#matchIri(position)) &&
      !(first === "@" && this.#match(languagePattern, "language", position)) &&
      !this.#match(wordPattern, "word", position) &&
      !this.#match(signPattern, "sign", position)
    )
      throw this.fault(`Unexpected ${quoted(first)}`)
  }

  /** Goes on at a position that somebody else has found. */
  moveTo(position: number): void {
    this.#position = position
    this.advance()
  }

  isSign(sign: string): boolean {
    return this.kind === "sign" && this.value === sign
  }

  isWord(word: string): boolean {
    return this.kind === "word" && this.value === word
  }

  /** Passes the sign if it stands here. */
  skip(sign: string): boolean {
    const found = this.isSign(sign)
    if (found) this.advance()
    return found
  }

  expect(sign: string): void {
    if (!this.skip(sign)) throw this.unexpected(quoted(sign))
  }

  take(kind: TokenKind, wanted: string): string {
    if (this.kind !== kind) throw this.unexpected(wanted)
    const { value } = this
    this.advance()
    return value
  }

  unexpected(wanted: string): SyntaxFault {
    const found =
      this.kind === "end" ? "the end of the text" : quotedName(this.text.slice(this.start, this.nameEnd))
    return this.fault(`Expected ${wanted} instead of ${found}`)
  }

  /** Where the token ends, or the name between single quotes that begins with it. */
  get nameEnd(): number {
    quotedNamePattern.lastIndex = this.start
    return quotedNamePattern.test(this.text) ? quotedNamePattern.lastIndex : this.#position
  }

  fault(reason: string, position = this.start): SyntaxFault {
    const { line, column } = SyntaxFault.at(this.text, position, reason)
    return new SyntaxFault(reason, line + this.#linesBefore, column)
  }

  /** Reads something that may hold its like; a text nested without end is refused before it fills the stack. */
  nested<Result>(read: () => Result): Result {
    if (++this.#depth > deepest) throw this.fault("This is nested too deeply")
    const result = read()
    this.#depth--
    return result
  }

  #match(pattern: RegExp, kind: TokenKind, position: number): boolean {
    pattern.lastIndex = position
    const found = pattern.exec(this.text)
    if (found) this.#set(kind, found[1] ?? found[0], pattern.lastIndex)
    if (kind === "language") this.value = this.value.replaceAll("_", "-")
    return found !== null
  }

  #matchIri(position: number): boolean {
    const isFound = this.#match(iriPattern, "iri", position)
    if (isFound) this.value = resolveIri(this.value, this.#address)
    return isFound
  }

  #readString(position: number): void {
    let end = position
    do {
      end = this.#find('"', end + 1)
      if (end < 0) throw this.fault("This text has no closing quote")
    } while (isEscaped(this.text, end))
    const value = this.#withoutMarks(this.text.slice(position + 1, end), position)
    this.#set("string", value.includes("\\") ? value.replace(/\\(.)/gs, "$1") : value, end + 1)
  }

  /** A text that began in a line with the mark has it on each further line, too. */
  #withoutMarks(value: string, position: number): string {
    const mark = this.#ownMark
    if (!mark || !value.includes(`\n${mark}`)) return value
    const isMarked = this.text.startsWith(mark, this.text.lastIndexOf("\n", position) + 1)
    return isMarked ? value.replaceAll(`\n${mark}`, "\n") : value
  }

  #set(kind: TokenKind, value: string, position: number): void {
    this.kind = kind
    this.value = value
    this.#position = position
  }
}

function isEscaped(text: string, position: number): boolean {
  let backslashes = 0
  while (text[position - backslashes - 1] === "\\") backslashes++
  return backslashes % 2 === 1
}
