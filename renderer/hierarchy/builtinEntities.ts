import { builtinOntologyAnnotationProperties } from "./propertyTree.ts"

const vocabularies = [
  "http://www.w3.org/2002/07/owl#",
  "http://www.w3.org/2000/01/rdf-schema#",
  "http://www.w3.org/1999/02/22-rdf-syntax-ns#",
  "http://www.w3.org/2001/XMLSchema#",
]

/** Whether an entity comes with the language: deleting or renaming it would ruin the ontology. */
export function isBuiltin(iri: string): boolean {
  return (
    vocabularies.some(vocabulary => iri.startsWith(vocabulary)) ||
    builtinOntologyAnnotationProperties.some(({ id }) => id === iri)
  )
}
