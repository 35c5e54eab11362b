/** How notes about changes write what stands in an ontology. */

export function isBlankValue(value: unknown): boolean {
  return value === undefined || value === null || value === ""
}

export function formatValue(value: unknown): string {
  // An empty list joins to an empty text and so ends as "(none)", while 0 and false are written
  // out.
  const text = Array.isArray(value) ? value.map(String).join(", ") : isBlankValue(value) ? "" : String(value)
  return text || "(none)"
}

export function formatLiteral(value: unknown, language?: string | null): string {
  return `"${formatValue(value)}"${language?.trim() ? `@${language}` : ""}`
}

export function formatIriRef(iri: string | null | undefined): string {
  return isBlankValue(iri) ? "(none)" : `<${iri}>`
}
