/** The endings of ontology files: whatever opens, stores or names such files goes by this list. */
export const ONTOLOGY_EXTENSIONS = [
  "owl",
  "rdf",
  "ttl",
  "n3",
  "nt",
  "jsonld",
  "ofn",
  "omn",
  "owlxml",
  "owx",
  "xml",
  "obo",
] as const

/** What can be uploaded: an archive is unpacked by the server. */
export const uploadExtensions = [...ONTOLOGY_EXTENSIONS, "zip"] as const

/** In bytes; an archive's content may be no larger. */
export const largestFile = 1024 ** 3

/** JSON is read as a whole: of larger texts none could be, whatever they hold. */
export const largestJson = 400 * 1024 ** 2
export const largeJsonText =
  "JSON-LD of this size cannot be read. Save it as Turtle, RDF/XML or N-Triples: these may have up to 1GB."

export function isOntologyFilePath(path: unknown): path is string {
  return hasExtension(path, ONTOLOGY_EXTENSIONS)
}

/** The same with archives. */
export function isUploadPath(path: unknown): path is string {
  return hasExtension(path, uploadExtensions)
}

function hasExtension(path: unknown, extensions: readonly string[]): path is string {
  return typeof path === "string" && extensions.includes(extensionOf(fileNameIn(path)))
}

/** Of a path of any system. */
export function fileNameIn(path: string): string {
  return path.slice(Math.max(path.lastIndexOf("/"), path.lastIndexOf("\\")) + 1)
}

/** The endings as texts name them. */
export function listExtensions(extensions: readonly string[] = ONTOLOGY_EXTENSIONS): string {
  return extensions.map(extension => `.${extension}`).join(", ")
}

/** The name of an ontology without a project comes from that of its file. */
export function withoutExtension(fileName: string): string {
  const extension = extensionOf(fileName)
  return isUploadPath(fileName) ? fileName.slice(0, -extension.length - 1) : fileName
}

/** Names that a reader would take for the same one are the same. */
export function sameName(one: string, other: string): boolean {
  return nameKey(one) === nameKey(other)
}

/** The same for all ways to write a name that count as one. */
export function nameKey(name: string): string {
  return name
    .replace(/[\p{Cf}\p{Default_Ignorable_Code_Point}]/gu, "")
    .trim()
    .normalize("NFC")
    .toLowerCase()
}

/** What an export is called where nobody has named it. */
export function exportedFileName(format: string): string {
  const extension = { turtle: "ttl", ntriples: "nt" }[format] ?? "owl"
  return `ontology-export.${extension}`
}

/** What follows the last dot, in lower case; empty without a dot. */
function extensionOf(name: string): string {
  const dot = name.lastIndexOf(".")
  return dot < 0 ? "" : name.slice(dot + 1).toLowerCase()
}
