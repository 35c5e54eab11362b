/** The formats of ontology texts, by the names that requests use, with media type and usual file ending. */
export const formats = {
  turtle: { mediaType: "text/turtle", extension: "ttl" },
  rdfxml: { mediaType: "application/rdf+xml", extension: "owl" },
  ntriples: { mediaType: "application/n-triples", extension: "nt" },
  jsonld: { mediaType: "application/ld+json", extension: "jsonld" },
  owlxml: { mediaType: "application/owl+xml", extension: "owlxml" },
  functional: { mediaType: "text/owl-functional", extension: "ofn" },
  manchester: { mediaType: "text/owl-manchester", extension: "omn" },
} as const

export type OntologyFormat = keyof typeof formats

/** OBO holds only a part of an ontology, so it is written but not read. */
export const exportFormats = { ...formats, obo: { mediaType: "text/plain", extension: "obo" } } as const

export type ExportFormat = keyof typeof exportFormats

export function isOntologyFormat(name: string): name is OntologyFormat {
  return Object.hasOwn(formats, name)
}

export function isExportFormat(name: string): name is ExportFormat {
  return Object.hasOwn(exportFormats, name)
}
