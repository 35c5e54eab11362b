/** An ontology and its versions have web addresses. One that has another name keeps it, and urns beside it. */
export function canNameOntology(iri: string, former = ""): boolean {
  const isUrn = (name: string) => /^urn:./i.test(name)
  return /^https?:\/\/./i.test(iri) || (iri !== "" && iri === former) || (isUrn(iri) && isUrn(former))
}

/** Letters, marks and digits of every script, and the signs that no format gives a meaning. */
const localSigns = String.raw`[\p{L}\p{M}\p{Nd}_.-]`
const localPart = new RegExp(`^${localSigns}+$`, "u")
const otherSigns = new RegExp(`(?:(?!${localSigns}).)+`, "gsu")

/** Whether every file can carry a text behind a namespace. */
export function isValidLocalName(text: string): boolean {
  return localPart.test(text)
}

/** What a name becomes behind a namespace; where nothing of it can stand there, what the entity is. */
export function nameToIriLocalPart(name: string, kind = "Class"): string {
  const part = name
    .normalize("NFC")
    .trim()
    .replace(otherSigns, "_")
    .replace(/(?<!_)_+$/, "")
  // Dots alone would lead to another folder.
  return /^\.*$/.test(part) ? kind : part
}

/** Where new entities of an ontology with this IRI have their names. */
export function ownNamespace(ontologyIri: string): string {
  return /[#/]$/.test(ontologyIri) ? ontologyIri : `${ontologyIri.replace(/#.*$/s, "")}#`
}
