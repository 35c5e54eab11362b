/**
 * Compares a prefix and its namespace with a fixed table of well-known pairs.
 */
const standardPrefixes: ReadonlyMap<string, string> = new Map([
  ["owl", "http://www.w3.org/2002/07/owl#"],
  ["rdf", "http://www.w3.org/1999/02/22-rdf-syntax-ns#"],
  ["rdfs", "http://www.w3.org/2000/01/rdf-schema#"],
  ["xsd", "http://www.w3.org/2001/XMLSchema#"],
  ["dc", "http://purl.org/dc/elements/1.1/"],
  ["dcterms", "http://purl.org/dc/terms/"],
  ["skos", "http://www.w3.org/2004/02/skos/core#"],
])

/** Whether a prefix means what everybody takes it to mean. */
export function isStandardPrefix(prefix: string, namespace: string): boolean {
  // One closing colon is dropped, so "owl:" and "owl" find the same entry. An unknown prefix
  // yields undefined, which equals no namespace.
  return standardPrefixes.get(prefix.replace(/:$/, "")) === namespace
}
