/** What an import is called in the ontology, from what the user typed. */
interface ImportReference {
  readonly iri: string
  readonly isLocal: boolean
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
  if (isWebAddress.test(typed)) return { iri: typed, isLocal: false }
  if (isFileUrl.test(typed)) {
    return {
      iri: typed.replace(/[\s<>"{}|^`\\]/g, encodeURIComponent),
      isLocal: true,
      filePath: typed.replace(/^file:\/\/(\/(?=[a-z]:))?/i, ""),
    }
  }
  const path = encodeURI(typed.replaceAll("\\", "/")).replace(/[?#]/g, encodeURIComponent)
  if (isDrivePath.test(typed)) return { iri: `file:///${path}`, isLocal: true, filePath: typed }
  if (typed.startsWith("/")) return { iri: `file://${path}`, isLocal: true, filePath: typed }
  if (isRelativePath.test(typed)) {
    return { iri: path.replace(/^\.\//, "").replace(/^\.\.\//, ""), isLocal: true }
  }
  return isFileName.test(typed) ? { iri: path, isLocal: true } : { iri: typed, isLocal: false }
}
