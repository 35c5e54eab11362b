import { standardPrefixes } from "../core/iriNames.ts"
import { builtinOntologyAnnotationProperties } from "./propertyTree.ts"

const { owl, rdfs, rdf, xsd } = standardPrefixes
const vocabularies = [owl, rdfs, rdf, xsd]

/** Whether an entity comes with the language: deleting or renaming it would ruin the ontology. */
export function isBuiltin(iri: string): boolean {
  return (
    vocabularies.some(vocabulary => iri.startsWith(vocabulary)) ||
    builtinOntologyAnnotationProperties.some(({ id }) => id === iri)
  )
}
