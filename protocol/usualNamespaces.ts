/** What everybody takes these prefixes for; files often use them without a declaration. */
export const usualNamespaces: ReadonlyMap<string, string> = new Map([
  ["rdfs", "http://www.w3.org/2000/01/rdf-schema#"],
  ["owl", "http://www.w3.org/2002/07/owl#"],
  ["rdf", "http://www.w3.org/1999/02/22-rdf-syntax-ns#"],
  ["xsd", "http://www.w3.org/2001/XMLSchema#"],
  ["skos", "http://www.w3.org/2004/02/skos/core#"],
  ["dcterms", "http://purl.org/dc/terms/"],
  ["dc", "http://purl.org/dc/elements/1.1/"],
  ["terms", "http://purl.org/dc/terms/"],
  ["bibo", "http://purl.org/ontology/bibo/"],
  ["foaf", "http://xmlns.com/foaf/0.1/"],
  ["prov", "http://www.w3.org/ns/prov#"],
  ["schema", "http://schema.org/"],
  ["vann", "http://purl.org/vocab/vann/"],
  ["cc", "http://creativecommons.org/ns#"],
  ["doap", "http://usefulinc.com/ns/doap#"],
  ["obo", "http://purl.obolibrary.org/obo/"],
  ["oboInOwl", "http://www.geneontology.org/formats/oboInOwl#"],
  ["swrl", "http://www.w3.org/2003/11/swrl#"],
  ["swrlb", "http://www.w3.org/2003/11/swrlb#"],
  ["sio", "http://semanticscience.org/resource/"],
  ["sh", "http://www.w3.org/ns/shacl#"],
  ["dcat", "http://www.w3.org/ns/dcat#"],
  ["void", "http://rdfs.org/ns/void#"],
  ["org", "http://www.w3.org/ns/org#"],
  ["time", "http://www.w3.org/2006/time#"],
  ["geo", "http://www.opengis.net/ont/geosparql#"],
  ["ssn", "http://www.w3.org/ns/ssn/"],
  ["sosa", "http://www.w3.org/ns/sosa/"],
  ["faldo", "http://biohackathon.org/resource/faldo#"],
])

/**
 * Goes the other way, from a namespace to its prefix. The whole namespace has to match, letter
 * case and the closing "#" or "/" included; otherwise the answer is undefined.
 */
export function usualPrefixOf(namespace: string): string | undefined {
  // A map is walked in the order in which its entries were written, and the first match wins.
  // "dcterms" and "terms" stand for the same namespace, so the answer for it is "dcterms"; moving
  // "terms" above it would change that. Each call copies and scans the list, which is short.
  return [...usualNamespaces].find(([, known]) => known === namespace)?.[0]
}
