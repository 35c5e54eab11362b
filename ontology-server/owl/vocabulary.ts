import type { Iri } from "./axioms.ts"

const names =
  (namespace: string) =>
  (name: string): Iri =>
    namespace + name

export const namespaces = {
  owl: "http://www.w3.org/2002/07/owl#",
  rdf: "http://www.w3.org/1999/02/22-rdf-syntax-ns#",
  rdfs: "http://www.w3.org/2000/01/rdf-schema#",
  xsd: "http://www.w3.org/2001/XMLSchema#",
} as const

export const owl = names(namespaces.owl)
export const rdf = names(namespaces.rdf)
export const rdfs = names(namespaces.rdfs)
export const xsd = names(namespaces.xsd)

/** Entities that every ontology knows: they can be annotated, but neither created nor deleted. */
export function isStandardIri(iri: Iri): boolean {
  return Object.values(namespaces).some(namespace => iri.startsWith(namespace))
}
