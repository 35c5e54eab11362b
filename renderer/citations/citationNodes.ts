import { readField, readText } from "../core/readField.ts"
import { type CitationFields, citationIri } from "./citationFields.ts"
import { citationJsonLdContext } from "./citationJsonLdContext.ts"

/** Citations in JSON-LD, where they are nodes of a graph instead of lines. */

/** The fields of which a node is made; all but the key may be empty. */
interface CitationNodeFields {
  readonly key: string
  readonly title: string
  readonly authors: string
  readonly year?: string
  readonly doi?: string
  readonly url?: string
  readonly abstractNote?: string
  readonly publicationTitle?: string
  readonly volume?: string
  readonly issue?: string
  readonly pages?: string
  readonly publisher?: string
  readonly itemType?: string
  readonly tags?: readonly string[]
  readonly isbn?: string
  readonly issn?: string
  readonly language?: string
  readonly rights?: string
}

type JsonNode = Readonly<Record<string, unknown>>

export function toNodeFields(key: string, fields: CitationFields): CitationNodeFields {
  const { creators: authors, abstract: abstractNote, citationIri: _, ...rest } = fields
  return { ...rest, key, authors, abstractNote }
}

export function citationToJsonLd(fields: CitationNodeFields): JsonNode {
  const { key, title, authors, year, doi, url, tags, abstractNote } = fields
  const given = (name: string, value: unknown) => (value ? { [name]: value } : {})
  return {
    "@id": citationIri(key),
    "@type": ["owl:NamedIndividual", "prov:Entity"],
    "dc:title": title,
    "dc:creator": authors,
    ...given("dc:date", year && { "@value": year, "@type": "xsd:gYear" }),
    ...given("dc:source", fields.publicationTitle),
    ...given("dc:publisher", fields.publisher),
    ...given("dc:identifier", doi && `doi:${doi}`),
    ...given("bibo:doi", doi),
    ...given("bibo:isbn", fields.isbn),
    ...given("bibo:issn", fields.issn),
    ...given("foaf:homepage", url && { "@id": url }),
    ...given("bibo:volume", fields.volume),
    ...given("bibo:issue", fields.issue),
    ...given("bibo:pages", fields.pages),
    ...given("dc:language", fields.language),
    ...given("dc:rights", fields.rights),
    ...given("dc:type", fields.itemType),
    ...given("dc:subject", tags && tags.length > 0 && tags),
    ...given("dc:description", abstractNote),
    "rdfs:comment": "Zotero citation",
  }
}

/** The document with a node behind one of its graph, or at the end; all else stays as it is written. Fails when the text is no JSON. */
export function insertJsonLdNode(text: string, node: JsonNode, index?: number): string {
  const document: unknown = text.trim() === "" ? null : JSON.parse(text)
  if (typeof document !== "object" || document === null)
    return JSON.stringify({ "@context": citationJsonLdContext, "@graph": [node] }, undefined, 2)
  const context = Array.isArray(document) ? undefined : readField(document, "@context")
  const whole = knowsPrefixes(context) ? node : { "@context": citationJsonLdContext, ...node }
  const graph = graphStart(text)
  // A single node is one of two from now on.
  if (graph === undefined)
    return `[\n${text.trim()},\n${JSON.stringify({ "@context": citationJsonLdContext, ...node }, undefined, 2)}\n]`
  const nodes = [...nodesIn(text)]
  const above = nodes[index ?? nodes.length] ?? nodes.at(-1)
  const lineStart = above ? text.lastIndexOf("\n", above.start) + 1 : 0
  const indent = above ? (/^\s*/.exec(text.slice(lineStart, above.start))?.[0] ?? "") : "    "
  const written = `\n${indent}${JSON.stringify(whole, undefined, 2).replaceAll("\n", `\n${indent}`)}`
  return above
    ? `${text.slice(0, above.end)},${written}${text.slice(above.end)}`
    : `${text.slice(0, graph)}${written}\n  ${text.slice(skipWhitespace(text, graph))}`
}

/** Whether the document's own context gives all prefixes the meaning that they have in a citation. */
function knowsPrefixes(context: unknown): boolean {
  const contexts = Array.isArray(context) ? context : [context]
  // One that lies elsewhere may change any of them.
  if (contexts.some(each => typeof each === "string")) return false
  const terms = Object.assign({}, ...contexts)
  return Object.entries(citationJsonLdContext).every(
    ([prefix, iri]) => terms[prefix] === iri || readField(terms[prefix], "@id") === iri,
  )
}

export interface JsonLdRemoval {
  readonly content: string
  readonly removed: boolean
}

/** Takes out a node with the comma that came with it. `key` consists of letters and digits only. */
export function removeJsonLdCitation(text: string, key: string): JsonLdRemoval {
  const nodes = [...nodesIn(text)]
  const index = nodes.findIndex(
    ({ start, end }) => citationIn(text.slice(start, end)) === `urn:citation:${key}`,
  )
  const node = nodes[index]
  if (!node) return { content: text, removed: false }
  const before = nodes[index - 1]
  const next = nodes[index + 1]
  const start = next ? node.start : (before?.end ?? graphStart(text)!)
  const end = next?.start ?? (before ? node.end : skipWhitespace(text, node.end))
  return { content: removeJsonLdCitation(text.slice(0, start) + text.slice(end), key).content, removed: true }
}

/** The node of the graph that spans a line, counted from 0, or the last one above it. */
export function jsonLdNodeIndexAtLine(text: string, line: number): number | undefined {
  let index = -1
  let lastEnd = -1
  for (const { first, last } of nodesIn(text)) {
    index++
    lastEnd = last
    if (first <= line && line <= last) return index
  }
  return index >= 0 && line > lastEnd ? index : undefined
}

/** The lines, counted from 0, of one citation's node or of all. */
export function jsonLdCitationLines(text: string, key?: string): ReadonlySet<number> {
  const found = new Set<number>()
  for (const { first, last, start, end } of nodesIn(text)) {
    const iri = citationIn(text.slice(start, end))
    if (key === undefined ? iri !== undefined : iri === `urn:citation:${key}`)
      for (let line = first; line <= last; line++) found.add(line)
  }
  return found
}

/** The IRI of a node that is a citation. */
function citationIn(node: string): string | undefined {
  // Few nodes are, and reading all of them takes its time.
  if (!node.includes("urn:citation:")) return undefined
  try {
    const iri = readText(JSON.parse(node), "@id")
    return iri?.startsWith("urn:citation:") ? iri : undefined
  } catch {
    // Somebody is typing there.
    return undefined
  }
}

interface NodeSpan {
  readonly start: number
  readonly end: number
  /** Lines, counted from 0. */
  readonly first: number
  readonly last: number
}

/** Behind the bracket that opens the graph: the document itself, or a member of it. */
function graphStart(text: string): number | undefined {
  let at = skipWhitespace(text, 0)
  if (text[at] === "[") return at + 1
  // Behind the brace, then behind each comma.
  while (text[at] === "{" || text[at] === ",") {
    const name = skipWhitespace(text, at + 1)
    const nameEnd = skipJsonValue(text, name)
    const value = skipWhitespace(text, skipWhitespace(text, nameEnd) + 1)
    if (text.slice(name, nameEnd) === '"@graph"') return text[value] === "[" ? value + 1 : undefined
    at = skipWhitespace(text, skipJsonValue(text, value))
  }
  return undefined
}

function* nodesIn(text: string): Generator<NodeSpan> {
  const opening = graphStart(text)
  if (opening === undefined) return
  let at = skipWhitespace(text, opening)
  let counted = 0
  let lines = 0
  /** Each character is looked at once, however many nodes there are. */
  const lineOf = (offset: number) => {
    for (; counted < offset; counted++) if (text[counted] === "\n") lines++
    return lines
  }
  while (at < text.length && text[at] !== "]") {
    const start = at
    const first = lineOf(start)
    const end = skipJsonValue(text, start)
    yield { start, end, first, last: lineOf(end) }
    at = skipWhitespace(text, end)
    if (text[at] !== ",") break
    at = skipWhitespace(text, at + 1)
  }
}

export function skipJsonValue(text: string, position: number): number {
  const start = skipWhitespace(text, position)
  const first = text[start]
  if (first === '"') return skipString(text, start)
  const closer = first === "{" ? "}" : first === "[" ? "]" : undefined
  if (!closer) {
    let end = start
    while (end < text.length && !/[\s,\]}]/.test(text[end]!)) end++
    return end
  }
  let depth = 0
  for (let at = start; at < text.length; ) {
    const sign = text[at]
    if (sign === '"') {
      at = skipString(text, at)
      continue
    }
    at++
    if (sign === first) depth++
    else if (sign === closer && --depth === 0) return at
  }
  return text.length
}

function skipString(text: string, start: number): number {
  for (let at = start + 1; at < text.length; at++) {
    if (text[at] === "\\") at++
    else if (text[at] === '"') return at + 1
  }
  return text.length
}

export function skipWhitespace(text: string, index: number): number {
  let at = index
  while (at < text.length && /\s/.test(text[at]!)) at++
  return at
}

/** Both counted from 1. */
export function lineColumnAt(
  text: string,
  offset: number,
): { readonly line: number; readonly column: number } {
  const before = text.slice(0, Math.max(0, offset)).split("\n")
  return { line: before.length, column: before.at(-1)!.length + 1 }
}
