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

/** Cuts functional and Manchester syntax into tokens; always stands on one token and is moved by `advance`. */
export class TokenReader {
  readonly text: string
  kind: TokenKind = "end"
  /** An IRI without its brackets, a string without quotes and escapes, a language tag without "@". */
  value = ""
  start = 0
  readonly #ownMark: string | undefined
  readonly #address: string
  #position = 0
  #depth = 0

  /** References belong to `address`. Lines that begin with `ownMark` look like comments but count. */
  constructor(text: string, address = "", ownMark?: string) {
    this.text = text
    this.#address = address
    this.#ownMark = ownMark
    this.advance()
  }

  advance(): void {
    const { text } = this
    let position = this.#position
    for (;;) {
      const code = text.charCodeAt(position)
      if (code === 32 || (code >= 9 && code <= 13) || code === 0xfeff) position++
      else if (code === 35 && this.#ownMark && text.startsWith(this.#ownMark, position))
        position += this.#ownMark.length
      else if (code === 35) {
        const end = text.indexOf("\n", position)
        position = end < 0 ? text.length : end
      } else break
    }
    this.start = position
    const first = text[position]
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
    return SyntaxFault.at(this.text, position, reason)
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
    const { text } = this
    let end = position
    do {
      end = text.indexOf('"', end + 1)
      if (end < 0) throw this.fault("This text has no closing quote")
    } while (isEscaped(text, end))
    const value = this.#withoutMarks(text.slice(position + 1, end), position)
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
