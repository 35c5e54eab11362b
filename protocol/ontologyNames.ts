/** An ontology and its versions have web addresses. One that has another name keeps it, and urns beside it. */
export function canNameOntology(iri: string, former = ""): boolean {
  const isUrn = (name: string) => /^urn:./i.test(name)
  return /^https?:\/\/./i.test(iri) || (iri !== "" && iri === former) || (isUrn(iri) && isUrn(former))
}

/** What a name becomes behind a namespace, which holds no blanks. */
export function nameToIriLocalPart(name: string): string {
  return name.trim().replace(/\s+/g, "_")
}
