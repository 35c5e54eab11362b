import type { SourceText } from "./SourceText.ts"

/** The first line, counted from 1, that names an entity; the first of all when none does. */
export function lineNaming(source: SourceText, iri: string): number {
  // Every IRI ends with its name, so no line with the whole of it comes earlier.
  const at = source.text.indexOf(iri.replace(/^.*[#/]/, ""))
  return at < 0 ? 1 : source.lineAt(at) + 1
}
