/** The endings by which the application knows an ontology file: what it opens and what the server stores. */
export const ONTOLOGY_EXTENSIONS = ["owl", "rdf", "ttl", "n3", "nt", "jsonld", "ofn"] as const

/** What a new file in a project may end in. */
export const NEW_FILE_EXTENSIONS = ["owl", "rdf", "ttl", "n3", "nt", "jsonld"] as const

/** What the project library takes: an archive is unpacked by the server. */
export const UPLOAD_EXTENSIONS = [...NEW_FILE_EXTENSIONS, "zip"] as const

/** In bytes; an archive's content may be no larger. */
export const LARGEST_FILE = 1024 ** 3

export function isOntologyFilePath(path: unknown): path is string {
  if (typeof path !== "string") return false
  const name = path.split(/[/\\]/).pop() ?? ""
  const dot = name.lastIndexOf(".")
  const extension = dot < 0 ? "" : name.slice(dot + 1).toLowerCase()
  return (ONTOLOGY_EXTENSIONS as readonly string[]).includes(extension)
}
