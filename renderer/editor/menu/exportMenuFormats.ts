/**
 * Lists the formats for exporting an ontology and builds the name of the exported file. A format
 * and its extension can differ, as "rdfxml" and "owl" do, so both are kept.
 */
export interface ExportFormat {
  readonly label: string
  readonly format: string
  /**
   * Without the dot, which exportFileName adds.
   */
  readonly extension: string
}

export const exportMenuFormats: readonly ExportFormat[] = [
  { label: "RDF/XML (.owl)", format: "rdfxml", extension: "owl" },
  { label: "Turtle (.ttl)", format: "turtle", extension: "ttl" },
  { label: "JSON-LD (.jsonld)", format: "jsonld", extension: "jsonld" },
  { label: "OWL/XML (.owlxml)", format: "owlxml", extension: "owlxml" },
  { label: "Manchester (.omn)", format: "manchester", extension: "omn" },
  { label: "Functional (.ofn)", format: "functional", extension: "ofn" },
  { label: "OBO Flatfile (.obo)", format: "obo", extension: "obo" },
]

/** "my.ontology.owl" as Turtle is "my.ontology.ttl". */
export function exportFileName(fileName: string, extension: string): string {
  // Just the last ending is replaced, and a name without one gets it added: "notes" becomes
  // "notes.ttl". The slash in the pattern keeps a dot in a folder's name from counting:
  // "v1.2/notes" becomes "v1.2/notes.ttl".
  return `${fileName.replace(/\.[^./]+$/, "")}.${extension}`
}
