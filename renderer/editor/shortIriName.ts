/** The part of an IRI after its last "#", else after its last "/"; the whole IRI when that is empty. */
export function shortIriName(iri: string | null | undefined): string {
  if (!iri) return ""
  const separator = iri.includes("#") ? "#" : "/"
  return iri.slice(iri.lastIndexOf(separator) + 1) || iri
}
