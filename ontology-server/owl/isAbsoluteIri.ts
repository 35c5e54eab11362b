/** Whether every format can write this as an IRI of its own. */
export function isAbsoluteIri(text: string): boolean {
  return /^[a-z][a-z0-9+.-]*:[^\s<>"{}|^`\\]+$/i.test(text)
}

/** What keeps a text from being a new IRI that every program reads, in words for whoever has typed it. */
export function faultInIri(text: string): string | undefined {
  const [sign] = /[\s<>"{}|^`\\]/.exec(text) ?? []
  if (sign !== undefined) return `An IRI cannot hold ${/\s/.test(sign) ? "blanks" : `“${sign}”`}.`
  if (/%(?![\da-f]{2})/i.test(text))
    return "In an IRI two hexadecimal digits follow each “%”. Write “%25” for the sign itself."
  if (/#[^#]*#/.test(text)) return "An IRI holds only one “#”. Write “%23” for another one."
  return isAbsoluteIri(text) ? undefined : "An IRI is whole, as “http://example.org/wine#Red” is."
}
