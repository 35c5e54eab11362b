/** A language tag that every format can hold, "en-US" for "en_US"; undefined for a text that is none. */
export function languageTag(written: string): string | undefined {
  const tag = written.trim().replaceAll("_", "-")
  return /^[a-z]+(?:-[a-z0-9]+)*$/i.test(tag) ? tag : undefined
}

/** "cat@en" as a value of rdf:PlainLiteral, which holds the language too; older programs leave out the last "@". */
export function plainLiteral(written: string): { readonly value: string; readonly language?: string } {
  const at = written.lastIndexOf("@")
  const language = written.slice(at + 1)
  if (at < 0 || (language !== "" && languageTag(language) !== language)) return { value: written }
  return { value: written.slice(0, at), ...(language && { language }) }
}
