import { escapeRegExp } from "../../protocol/searchWords.ts"
import type { SourceText } from "./SourceText.ts"

/** The first line, counted from 1, that names an entity; the first of all when none does. */
export function lineNaming(source: SourceText, iri: string): number {
  // Every IRI ends with its name, so no line with the whole of it comes earlier.
  const name = iri.replace(/^.*[#/]/, "")
  // As a word of its own first: a class "C" is not named by "owl:Class".
  const word = source.text.search(
    new RegExp(`(?<![\\p{L}\\p{N}_-])${escapeRegExp(name)}(?![\\p{L}\\p{N}_-])`, "u"),
  )
  const at = word < 0 ? source.text.indexOf(name) : word
  return at < 0 ? 1 : source.lineAt(at) + 1
}
