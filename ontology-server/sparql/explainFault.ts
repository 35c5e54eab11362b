import { Parser } from "sparqljs"
import { quoted, SyntaxFault } from "../owl/SyntaxFault.ts"

/** What the parser says of the word that it could not take. */
interface ParserHash {
  readonly text: string
  readonly token: string
  /** Of the word before. */
  readonly loc: { readonly last_line: number; readonly last_column: number }
  readonly expected: readonly string[]
}

/** So many alternatives help; more only confuse. */
const mostWords = 3
const wordsOf: Readonly<Record<string, string>> = {
  INTEGER: "a number",
  VAR: "a variable",
  PNAME_NS: "a prefix",
  IRIREF: "an IRI in angle brackets",
  EOF: "the end",
}

/**
 * Why a query was refused, in words for the person who wrote it, with the place. The store that refuses it only tells what its own
 * grammar has tried.
 */
export function explainFault(
  query: string,
  prefixes: Readonly<Record<string, string>>,
  reason: string,
): string {
  try {
    const { type } = new Parser({ prefixes: { ...prefixes }, baseIRI: "file:///" }).parse(query)
    if (type === "update")
      return "This tab only reads: queries begin with SELECT, ASK, CONSTRUCT or DESCRIBE."
    return /^error at /.test(reason) ? "This query cannot be read." : reason
  } catch (error) {
    if (!(error instanceof Error)) throw error
    const prefix = /^Unknown prefix: (.*)$/.exec(error.message)?.[1]
    if (prefix !== undefined)
      return faultAt(query, placeOfPrefix(query, prefix), `The prefix “${prefix}:” is not declared`)
    if ("hash" in error && error.hash) return unexpected(query, error.hash as ParserHash)
    return error.message
  }
}

function unexpected(query: string, { text, token, loc, expected }: ParserHash): string {
  const before = query.split("\n").slice(0, loc.last_line - 1)
  const end = before.reduce((total, line) => total + line.length + 1, 0) + loc.last_column
  const place = end + (/^(?:\s|#.*)*/.exec(query.slice(end))?.[0].length ?? 0)
  // The parser gives up at the first letter of a word that it does not know.
  const word = (token === "INVALID" && /^[\w:?$.-]+/.exec(query.slice(place))?.[0]) || text
  const found = token === "EOF" ? "the end of the query" : quoted(word)
  const words = expected.map(each => each.slice(1, -1)).map(each => wordsOf[each] ?? `“${each}”`)
  const reason =
    words.length <= mostWords
      ? `Expected ${words.join(" or ").replace(/ or (?=.* or )/g, ", ")} instead of ${found}`
      : token === "EOF"
        ? "The query ends too early"
        : `${found} cannot stand here`
  return faultAt(query, place, reason)
}

/** Where it stands in the query, and not in a text, an IRI or a comment. */
function placeOfPrefix(query: string, prefix: string): number {
  const bare = query.replace(/<[^<>\s]*>|"[^"\n]*"|'[^'\n]*'|#.*/g, ignored => " ".repeat(ignored.length))
  const found = [...bare.matchAll(/(?<![\w.:-])([\w.-]*):/g)].find(([, name]) => name === prefix)
  return found?.index ?? 0
}

function faultAt(query: string, position: number, reason: string): string {
  return SyntaxFault.at(query, position, reason).message
}
