import type { Iri } from "./axioms.ts"

const parts = /^(?:([A-Za-z][A-Za-z0-9+.-]*):)?(?:\/\/([^/?#]*))?([^?#]*)(\?[^#]*)?(#[\s\S]*)?$/

/**
 * The full IRI of a reference in a text with this base (RFC 3986). Without a base a reference stays as it is,
 * so that it comes out of the next save unharmed.
 */
export function resolveIri(reference: string, base: Iri): Iri {
  if (base === "" || /^[A-Za-z][A-Za-z0-9+.-]*:/.test(reference)) return reference
  const [, scheme = "", authority, path = "", query = ""] = parts.exec(base) ?? []
  const start = `${scheme}:${authority === undefined ? "" : `//${authority}`}`
  const [, , ownAuthority, ownPath = "", ownQuery, fragment = ""] = parts.exec(reference) ?? []
  if (ownAuthority !== undefined)
    return `${scheme}://${ownAuthority}${withoutDots(ownPath)}${ownQuery ?? ""}${fragment}`
  if (ownPath === "") return `${start}${path}${ownQuery ?? query}${fragment}`
  const folder = path.slice(0, path.lastIndexOf("/") + 1) || (authority === undefined ? "" : "/")
  return `${start}${withoutDots(ownPath.startsWith("/") ? ownPath : folder + ownPath)}${ownQuery ?? ""}${fragment}`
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
