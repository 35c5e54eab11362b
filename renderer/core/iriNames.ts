import type { PrefixMapping } from "../../protocol/routes/header.ts"

/**
 * How IRIs are recognised and shortened. The rules differ in what they make of an IRI that ends with a separator or
 * that has both; each view keeps the one that it has always used.
 */

/** Whether a text is an IRI, and not a name or a class expression. */
export function isIriText(text: string): boolean {
  return /^(https?:\/\/|urn:)/.test(text)
}

/** Whether a text names one thing wherever it is read, whatever its scheme; "ex:Beer" does not. */
export function isFullIri(text: string): boolean {
  return /^([a-z][a-z\d+.-]*:\/\/|urn:)/i.test(text)
}

/** Whether an axiom's id names an entity, and not the axiom itself. */
export function isEntityId(id: string): boolean {
  return /^(https?|urn):/.test(id)
}

/** Whether an IRI leads somewhere, so that it can be copied, opened and explained. */
export function isHttpIri(iri: string): boolean {
  return iri.startsWith("http")
}

/** The text after the last "#", else after the last "/", else all of it; empty when the IRI ends there. */
export function localName(iri: string | null | undefined): string {
  if (!iri) return ""
  return iri.slice(iri.lastIndexOf(iri.includes("#") ? "#" : "/") + 1)
}

/** As `localName`, but the whole IRI when it ends with the separator. */
export function shortIriName(iri: string | null | undefined): string {
  return localName(iri) || (iri ?? "")
}

/** The text after whichever of "#" and "/" comes last; empty when the IRI ends there. */
export function lastSegment(iri: string): string {
  return iri.slice(Math.max(iri.lastIndexOf("#"), iri.lastIndexOf("/")) + 1)
}

/** As `lastSegment`, but the whole IRI when it ends with the separator. */
export function iriLocalName(iri: string | null | undefined): string {
  return iri ? lastSegment(iri) || iri : ""
}

/** The text after the last "#"; the whole IRI without any. */
export function fragmentOf(iri: string): string {
  return iri.slice(iri.lastIndexOf("#") + 1) || iri
}

/** The vocabularies whose prefixes mean the same to everybody. */
export const standardPrefixes = {
  rdfs: "http://www.w3.org/2000/01/rdf-schema#",
  owl: "http://www.w3.org/2002/07/owl#",
  rdf: "http://www.w3.org/1999/02/22-rdf-syntax-ns#",
  xsd: "http://www.w3.org/2001/XMLSchema#",
  skos: "http://www.w3.org/2004/02/skos/core#",
  dcterms: "http://purl.org/dc/terms/",
  dc: "http://purl.org/dc/elements/1.1/",
}

const prefixes = Object.entries(standardPrefixes)

/** Whether a prefix, with or without its colon, means what everybody takes it to mean. */
export function isStandardPrefix(prefix: string, namespace: string): boolean {
  const name = prefix.replace(/:$/, "")
  return prefixes.some(([standard, meaning]) => standard === name && meaning === namespace)
}

/** With the prefix of a standard vocabulary, such as "rdfs:label"; other IRIs by their short name. */
export function prefixedName(iri: string): string {
  for (const [prefix, namespace] of prefixes) {
    if (iri.startsWith(namespace)) return `${prefix}:${iri.slice(namespace.length)}`
  }
  return shortIriName(iri)
}

/** With the prefix of the longest namespace that fits; an IRI without one stays as it is. */
export function shortenIri(iri: string, mappings: readonly PrefixMapping[]): string {
  const best = mappings
    .filter(({ namespace }) => namespace && iri.startsWith(namespace))
    .reduce<PrefixMapping | undefined>(
      (one, other) => (one && one.namespace.length >= other.namespace.length ? one : other),
      undefined,
    )
  return best ? best.prefix + iri.slice(best.namespace.length) : iri
}

/** The IRI behind a name with the prefix of a standard vocabulary; any other text stays as it is. */
export function expandPrefixedName(name: string): string {
  const [prefix = "", ...rest] = name.split(":")
  const namespace = prefixes.find(([known]) => known === prefix)?.[1]
  return namespace && rest.length > 0 ? namespace + rest.join(":") : name
}

/** As `prefixedName`, but a namespace alone stays an IRI and datatypes get no prefix. */
export function compactIri(iri: string | null | undefined): string {
  if (!iri) return ""
  const found = prefixes.find(
    ([prefix, namespace]) => prefix !== "xsd" && iri.startsWith(namespace) && iri !== namespace,
  )
  return found ? `${found[0]}:${iri.slice(found[1].length)}` : iriLocalName(iri)
}

/** How an entity is called that no label is known of: the vocabularies of OWL itself with their prefix. */
export function entityShortName(iri: string): string {
  const fragment = iri.slice(iri.lastIndexOf("#") + 1)
  if (iri.includes("XMLSchema#")) return `xsd:${fragment}`
  if (iri.includes("rdf-syntax-ns#")) return `rdf:${fragment}`
  if (iri.includes("rdf-schema#")) return `rdfs:${fragment}`
  if (iri.startsWith(standardPrefixes.owl)) return `owl:${fragment}`
  if (iri.includes("#")) return fragment || iri
  return lastSegment(iri.replace(/\/+$/, "")) || iri
}

/** Whether a name says which IRI it stands for: an absolute one, one in angle brackets or a prefixed name. */
export function isWrittenIri(name: string): boolean {
  return isFullIri(name.trim()) || /^(<.*>|[\w.-]*:\S+)$/.test(name.trim())
}
