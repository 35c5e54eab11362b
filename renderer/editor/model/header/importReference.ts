/** What an import is called in the ontology, from what the user typed. */
interface ImportReference {
  readonly iri: string
  /** Where the file lies; a bare name says nothing about that. */
  readonly filePath?: string
}

const isWebAddress = /^(https?|ftp):\/\//i
const isFileUrl = /^file:\/\//i
const isDrivePath = /^[a-z]:[\\/]/i
const isRelativePath = /^\.\.?[\\/]/
const isFileName = /^[^:/\\]+\.(owl|rdf|ttl|n3|nt|xml)$/i

export function importReference(text: string): ImportReference {
  const typed = text.trim()
  if (isWebAddress.test(typed)) return { iri: typed }
  if (isFileUrl.test(typed)) {
    return {
      iri: typed.replace(/[\s<>"{}|^`\\]/g, encodeURIComponent),
      filePath: typed.replace(/^file:\/\/(\/(?=[a-z]:))?/i, ""),
    }
  }
  const path = encodeURI(typed.replaceAll("\\", "/")).replace(/[?#]/g, encodeURIComponent)
  if (isDrivePath.test(typed)) return { iri: `file:///${path}`, filePath: typed }
  if (typed.startsWith("/")) return { iri: `file://${path}`, filePath: typed }
  if (isRelativePath.test(typed)) {
    return { iri: path.replace(/^\.\//, "").replace(/^\.\.\//, "") }
  }
  return isFileName.test(typed) ? { iri: path } : { iri: typed }
}
