/** The endings by which the application knows an ontology file. */
export const ONTOLOGY_EXTENSIONS = ["owl", "rdf", "ttl", "n3", "nt", "jsonld", "ofn"] as const

export function isOntologyFilePath(path: unknown): path is string {
  if (typeof path !== "string") return false
  const name = path.split(/[/\\]/).pop() ?? ""
  const dot = name.lastIndexOf(".")
  const extension = dot < 0 ? "" : name.slice(dot + 1).toLowerCase()
  return (ONTOLOGY_EXTENSIONS as readonly string[]).includes(extension)
}
