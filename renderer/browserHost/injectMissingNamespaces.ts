/*
 * Finds prefixes that an RDF/XML text uses without declaring and adds declarations to its rdf:RDF
 * start tag. Well-known prefixes come from a table; others are guessed from the IRIs in the
 * document, then from its base. Prefixes that stay unresolved are logged, and the text goes on
 * without them.
 */
import { usualNamespaces } from "../../protocol/usualNamespaces.ts"

/** Declares the prefixes that RDF/XML uses without declaring them, so that it can be read. */
export function injectMissingNamespaces(text: string): string {
  // Quoted values are consumed whole, so a ">" inside one does not end the tag.
  const startTag = /<rdf:RDF(?=[\s/>])(?:[^>"']|"[^"]*"|'[^']*')*>/.exec(text)
  if (!startTag) return text
  // A declaration anywhere in the text counts, also one on an inner element.
  const declared = new Set(Array.from(text.matchAll(/\bxmlns:([\w.-]+)\s*=/g), ([, prefix]) => prefix))
  const missing = new Set([...namesBefore(text, elementName), ...namesBefore(text, attributeName)])
  // Both names are reserved in XML and need no declaration. The attribute pattern finds "xmlns" as
  // a prefix in every xmlns:… attribute.
  for (const prefix of ["xmlns", "xml", ...declared]) missing.delete(prefix ?? "")
  if (missing.size === 0) return text

  const unknown = [...missing].filter(prefix => !usualNamespaces.has(prefix))
  const guessed = unknown.length > 0 ? guessNamespaces(text, startTag[0], new Set(unknown)) : new Map()
  const found = [...missing].flatMap(prefix => {
    const namespace = usualNamespaces.get(prefix) ?? guessed.get(prefix)
    return namespace ? [`\n         xmlns:${prefix}="${namespace}"`] : []
  })
  const unresolved = unknown.filter(prefix => !guessed.has(prefix))
  if (unresolved.length > 0)
    console.warn("[BrowserBridge] Undeclared prefixes may cause parse errors:", unresolved.join(", "))

  // Steps back over ">" or "/>", so the declarations land inside the tag.
  const end = startTag.index + startTag[0].length - (startTag[0].endsWith("/>") ? 2 : 1)
  return text.slice(0, end) + found.join("") + text.slice(end)
}

const elementName = /<\/?([A-Za-z][\w-]*):(?=[A-Za-z])/g
const attributeName = /\s([A-Za-z][\w-]*):[\w.-]+\s*=/g

function namesBefore(text: string, pattern: RegExp): ReadonlySet<string> {
  return new Set(Array.from(text.matchAll(pattern), ([, prefix = ""]) => prefix))
}

/** What prefixes of no known vocabulary stand for: what comes before one of their names in an IRI of the document. */
function guessNamespaces(
  text: string,
  startTag: string,
  prefixes: ReadonlySet<string>,
): ReadonlyMap<string, string> {
  const namespaceByName = new Map<string, string>()
  for (const [, , iri = ""] of text.matchAll(/rdf:(?:about|resource|datatype)\s*=\s*(["'])(.*?)\1/g)) {
    const end = Math.max(iri.lastIndexOf("#"), iri.lastIndexOf("/")) + 1
    const name = iri.slice(end).toLowerCase()
    // The first IRI with a name decides its namespace; later ones are ignored.
    if (end > 0 && name && !namespaceByName.has(name)) namespaceByName.set(name, iri.slice(0, end))
  }
  const base =
    attributeOf(startTag, "xml:base") ??
    /<owl:Ontology\b[^>]*?\srdf:about\s*=\s*["']([^"']+)/.exec(text)?.[1] ??
    attributeOf(startTag, "xmlns")
  const found = new Map<string, string>()
  for (const [, prefix = "", name = ""] of text.matchAll(/[<\s]([A-Za-z][\w-]*):([A-Za-z][\w.-]*)/g)) {
    const namespace = prefixes.has(prefix) && !found.has(prefix) && namespaceByName.get(name.toLowerCase())
    if (namespace) found.set(prefix, namespace)
  }
  if (base)
    for (const prefix of prefixes)
      if (!found.has(prefix)) found.set(prefix, /[#/]$/.test(base) ? base : `${base}#`)
  return found
}

/**
 * The attribute goes into the pattern unescaped, which suits the two plain names passed here.
 */
function attributeOf(startTag: string, attribute: string): string | undefined {
  return new RegExp(`\\s${attribute}\\s*=\\s*["']([^"']+)`).exec(startTag)?.[1]
}
