/** The formats of ontology texts, by the names that requests use, with media type and usual file ending. */
export const formats = {
  turtle: { mediaType: "text/turtle", extension: "ttl" },
  rdfxml: { mediaType: "application/rdf+xml", extension: "owl" },
  ntriples: { mediaType: "application/n-triples", extension: "nt" },
  jsonld: { mediaType: "application/ld+json", extension: "jsonld" },
  owlxml: { mediaType: "application/owl+xml", extension: "owlxml" },
  functional: { mediaType: "text/owl-functional", extension: "ofn" },
  manchester: { mediaType: "text/owl-manchester", extension: "omn" },
  obo: { mediaType: "text/obo", extension: "obo" },
} as const

export type OntologyFormat = keyof typeof formats

/** These know no RDF beside the axioms. */
export const axiomFormats: readonly OntologyFormat[] = ["functional", "owlxml", "manchester", "obo"]

export function isOntologyFormat(name: string): name is OntologyFormat {
  return Object.hasOwn(formats, name)
}

/** Whether its texts can hold comments. */
export function hasComments(format: OntologyFormat): boolean {
  return format !== "jsonld"
}
