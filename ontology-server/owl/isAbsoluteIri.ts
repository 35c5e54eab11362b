/** Whether every format can write this as an IRI of its own. */
export function isAbsoluteIri(text: string): boolean {
  return /^[a-z][a-z0-9+.-]*:[^\s<>"{}|^`\\]+$/i.test(text)
}
