import type { Iri } from "./axioms.ts"

const parts = /^(?:([A-Za-z][A-Za-z0-9+.-]*):)?(?:\/\/([^/?#]*))?([^?#]*)(\?[^#]*)?(#[\s\S]*)?$/

// biome-ignore lint/suspicious/noControlCharactersInRegex: IRIs hold none of these
const forbidden = /[\u0000-\u0020<>"{}|^`\\]/g

/** What references are relative to in a text that does not say it: formats that need full IRIs can hold them too. */
export const unknownBase: Iri = "file:///"

/** An IRI with all that IRIs cannot hold in percent signs: files have blanks there, and everybody means "%20". */
export function withoutBlanks(written: string): Iri {
  return written.trim().replace(forbidden, encodeURIComponent)
}

export function hasScheme(reference: string): boolean {
  return /^[a-z][a-z0-9+.-]*:/i.test(reference)
}

/** The full IRI of a reference in a text with this base (RFC 3986). */
export function resolveIri(written: string, ownBase: Iri): Iri {
  const reference = withoutBlanks(written)
  if (hasScheme(reference)) return reference
  const base = ownBase || unknownBase
  const [, scheme = "", authority, path = "", query = ""] = parts.exec(base) ?? []
  const start = `${scheme}:${authority === undefined ? "" : `//${authority}`}`
  const [, , ownAuthority, ownPath = "", ownQuery, fragment = ""] = parts.exec(reference) ?? []
  if (ownAuthority !== undefined)
    return `${scheme}://${ownAuthority}${withoutDots(ownPath)}${ownQuery ?? ""}${fragment}`
  if (ownPath === "") return `${start}${path}${ownQuery ?? query}${fragment}`
  const folder = path.slice(0, path.lastIndexOf("/") + 1) || (authority === undefined ? "" : "/")
  return `${start}${withoutDots(ownPath.startsWith("/") ? ownPath : folder + ownPath)}${ownQuery ?? ""}${fragment}`
}

/** What a declaration of XML means: nobody wants names that begin like "wine.owl#". */
export function resolveNamespace(written: string, base: Iri): string {
  return written.trim() === "" ? "" : resolveIri(written, base)
}

/**
 * The same in OWL/XML, where programs leave out the `xml:base` with which an IRI begins: "One" in "http://x.org/a#" is
 * "http://x.org/a#One", and "/One" in "http://x.org/a" is "http://x.org/a/One".
 */
export function resolveInOwlXml(written: string, base: Iri, isTold: boolean): Iri {
  const reference = withoutBlanks(written)
  const isAppended = isTold && !hasScheme(reference) && !(reference.startsWith("#") && base.includes("#"))
  return isAppended ? base + reference : resolveIri(reference, base)
}

function withoutDots(path: string): string {
  if (!path.includes("./") && !path.endsWith("/.") && !path.endsWith("/..")) return path
  const segments: string[] = []
  for (const segment of path.split("/")) {
    if (segment === "..") {
      if (segments.length > 1) segments.pop()
    } else if (segment !== ".") segments.push(segment)
  }
  if (/\/\.\.?$/.test(path)) segments.push("")
  return segments.join("/")
}

/** Whether a reference in UTF-8 begins with a scheme. */
export function isFullIri(bytes: Buffer, start: number, end: number): boolean {
  for (let place = start; place < end; place++) {
    const code = bytes[place]!
    if (code === 58) return place > start
    const isLetter = (code | 32) >= 97 && (code | 32) <= 122
    if (
      !isLetter &&
      (place === start || (!(code >= 48 && code <= 57) && code !== 43 && code !== 45 && code !== 46))
    )
      return false
  }
  return false
}
