/**
 * The formats of ontology texts as the page names them. Three things write files and each has endings of its own:
 * `extension` is for the shown text saved as it stands, `exportExtension` for the whole ontology exported from the
 * source view, and `exportMenuFormats` for the menu bar's export.
 */
const formats = {
  turtle: { label: "Turtle", extension: "ttl", exportExtension: "ttl", otherNames: ["ttl"] },
  rdfxml: { label: "RDF/XML", extension: "rdf", exportExtension: "owl", otherNames: ["xml", "owl"] },
  ntriples: { label: "N-Triples", extension: "nt", exportExtension: "nt", otherNames: ["nt"] },
  owlxml: { label: "OWL/XML", extension: "owl", exportExtension: "owlxml", otherNames: [] },
  manchester: {
    label: "Manchester",
    extension: "omn",
    exportExtension: "omn",
    otherNames: ["manchestersyntax"],
  },
  functional: {
    label: "Functional",
    extension: "ofn",
    exportExtension: "ofn",
    otherNames: ["functionalsyntax"],
  },
  jsonld: { label: "JSON-LD", extension: "jsonld", exportExtension: "jsonld", otherNames: [] },
  obo: { label: "OBO", extension: "obo", exportExtension: "obo", otherNames: [] },
} as const

export type CodeFormat = keyof typeof formats

interface ExportFormat {
  readonly label: string
  readonly format: string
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

const ids = Object.keys(formats) as CodeFormat[]

/** In the order of the source view's buttons. */
export const codeViewFormats = ids.map(id => ({ id, label: formats[id].label }))

export const codeViewFileExtensions = column("extension")
export const EXPORT_FORMAT_EXTENSIONS = column("exportExtension")

function column(name: "extension" | "exportExtension"): Readonly<Record<CodeFormat, string>> {
  return Object.fromEntries(ids.map(id => [id, formats[id][name]])) as Record<CodeFormat, string>
}

const codeFormatAliases = new Map(
  ids.flatMap(id => [id, ...formats[id].otherNames].map(name => [name as string, id] as const)),
)

/** Recognises a format by any of its usual names. */
export function normalizeCodeFormat(name: string): CodeFormat | null {
  return codeFormatAliases.get(plain(name)) ?? null
}

export function sameCodeFormat(a: string, b: string): boolean {
  return (normalizeCodeFormat(a) ?? plain(a)) === (normalizeCodeFormat(b) ?? plain(b))
}

function plain(name: string): string {
  return name.trim().toLowerCase()
}

/** The others must be read as a whole to be saved, so they stay small whatever the file's size. */
export const LARGE_TEXT_FORMATS: readonly CodeFormat[] = ["turtle", "rdfxml", "ntriples", "jsonld", "obo"]

const mebibyte = 1_048_576

/** The largest text that can be edited; a larger one is shown in pages. */
export function maxCodeViewBytes(format: CodeFormat): number {
  return (LARGE_TEXT_FORMATS.includes(format) ? 60 : 10) * mebibyte
}

export function inMebibytes(size: number): number {
  return Math.round(size / mebibyte)
}
