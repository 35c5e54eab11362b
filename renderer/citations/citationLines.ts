import {
  type CitationBlock,
  type CitationPrefix,
  citationFunctional,
  citationManchester,
  citationNTriples,
  citationObo,
  citationOwlXml,
  citationRdfXml,
  citationTurtle,
} from "./citationBlocks.ts"
import type { CitationFields } from "./citationFields.ts"
import { citationJsonLdContext } from "./citationJsonLdContext.ts"
import { jsonLdCitationLines } from "./citationNodes.ts"
import { type SourceStatement, type StatementFormat, statementFinders } from "./sourceStatements.ts"

/** Puts citations into the lines of a source text, finds them there, and takes them out again. */

const blocks: Readonly<Record<StatementFormat, CitationBlock>> = {
  turtle: citationTurtle,
  ntriples: citationNTriples,
  rdfxml: citationRdfXml,
  owlxml: citationOwlXml,
  manchester: citationManchester,
  functional: citationFunctional,
  obo: citationObo,
}

/** How a prefix is declared in a line of its own. */
const declarations: Partial<Record<StatementFormat, (prefix: string, iri: string) => string>> = {
  turtle: (prefix, iri) => `@prefix ${prefix}: <${iri}> .`,
  manchester: (prefix, iri) => `Prefix: ${prefix}: <${iri}>`,
  functional: (prefix, iri) => `Prefix(${prefix}:=<${iri}>)`,
}

/** Tells the lines that came with a citation, and go with the last one, from what was there before. */
const declaredHere = " # for citations"

const declared: Readonly<Record<StatementFormat, RegExp | undefined>> = {
  turtle: /^\s*@?prefix\s+([\w-]*):\s*<([^>]*)>/gim,
  manchester: /^\s*Prefix:\s*([\w-]*):\s*=?\s*<([^>]*)>/gm,
  functional: /^\s*Prefix\s*\(\s*([\w-]*):\s*=\s*<([^>]*)>/gm,
  rdfxml: /\sxmlns:([\w-]+)\s*=\s*["']([^"']*)["']/g,
  ntriples: undefined,
  owlxml: undefined,
  obo: undefined,
}

function prefixesIn(text: string, format: StatementFormat): ReadonlyMap<string, string> {
  const pattern = declared[format]
  if (!pattern) return new Map()
  // Those of other elements do not hold for the whole of an XML document.
  const head = format === "rdfxml" ? (/<(?:\w+:)?RDF\b[^>]*>/.exec(text)?.[0] ?? "") : text
  return new Map([...head.matchAll(pattern)].map(([, prefix = "", iri = ""]) => [prefix, unescaped(iri)]))
}

function unescaped(iri: string): string {
  return iri.replaceAll("&amp;", "&")
}

const usedPrefixes: Partial<Record<StatementFormat, readonly CitationPrefix[]>> = {
  turtle: ["rdf", "owl", "dc", "bibo", "foaf", "prov", "xsd"],
  manchester: ["dc", "bibo", "foaf", "prov", "xsd"],
  functional: ["xsd"],
}

/**
 * The text with a citation behind the statement in which a line lies, counted from 0. Where comments do not last, nobody
 * could tell later which prefixes came with it: it has none of its own there.
 */
export function withCitationAt(
  text: string,
  format: StatementFormat,
  fields: CitationFields,
  line: number,
  losesComments = false,
): string {
  const lines = text.split("\n")
  const known = prefixesIn(text, format)
  const prefixes = Object.entries(citationJsonLdContext) as [CitationPrefix, string][]
  const declare = losesComments ? undefined : declarations[format]
  const isFree = (prefix: CitationPrefix) => declare !== undefined && !known.has(prefix)
  const usable = new Set(
    prefixes.filter(([prefix, iri]) => known.get(prefix) === iri || isFree(prefix)).map(([prefix]) => prefix),
  )
  const block = blocks[format](fields, usable)
  const frames = format === "manchester" && !losesComments ? missingFrames(block, lines) : []
  lines.splice(lineBehind(text, format, line), 0, ...frames, ...block)
  const written = block.join("\n")
  const missing = prefixes.filter(
    ([prefix]) => isFree(prefix) && usedPrefixes[format]?.includes(prefix) && written.includes(`${prefix}:`),
  )
  if (declare && missing.length > 0)
    lines.unshift(...missing.map(([prefix, iri]) => declare(prefix, iri) + declaredHere))
  return lines.join("\n")
}

/** The line before which something can be put in without cutting a statement. */
function lineBehind(text: string, format: StatementFormat, line: number): number {
  const statements = statementFinders[format](text)
  const starts = lineStarts(text)
  const lineOf = (offset: number) => lineAt(starts, offset)
  const last = statements.filter(({ start, isHead }) => isHead || lineOf(start) <= line).at(-1)
  if (last) return lineOf(last.end - 1) + 1
  // Above the first statement, but inside the root.
  const first = statements[0]
  if (first) return lineOf(first.start)
  const closing = /<\/[\w:]+>\s*$|\)\s*$/.exec(text)
  return closing && format !== "turtle" ? lineOf(closing.index) : starts.length
}

function lineStarts(text: string): readonly number[] {
  const starts = [0]
  for (let at = text.indexOf("\n"); at >= 0; at = text.indexOf("\n", at + 1)) starts.push(at + 1)
  return starts
}

function lineAt(starts: readonly number[], offset: number): number {
  let low = 0
  let high = starts.length
  while (low + 1 < high) {
    const middle = (low + high) >> 1
    if (starts[middle]! <= offset) low = middle
    else high = middle
  }
  return low
}

/** The lines, counted from 0, of one citation or of all. */
export function citationBlockLines(
  text: string,
  format: StatementFormat | "jsonld",
  key?: string,
): ReadonlySet<number> {
  const found = new Set<number>()
  if (!text.includes("urn:citation:")) return found
  if (format === "jsonld") return jsonLdCitationLines(text, key)
  const isCited = subjectPattern(format, key === undefined ? "[A-Za-z0-9]+" : key)
  const starts = lineStarts(text)
  const lineText = (line: number) => text.slice(starts[line], starts[line + 1] ?? text.length).trim()
  const statements = statementFinders[format](text).filter(statement => isAbout(text, statement, isCited))
  for (const { start, end } of statements) {
    let first = lineAt(starts, start)
    let last = lineAt(starts, end - 1)
    // Older ones have an empty line below their heading.
    const above = lineText(first - 1) === "" ? 2 : 1
    const isHeading = /^(?:#+|<!--)\s*(?:Citation:|Zotero Citation|urn:citation:)/.test(
      lineText(first - above),
    )
    if (isHeading) first -= above
    for (let line = first; line <= last; line++) found.add(line)
    // The block came with an empty line on each side.
    if ((isHeading || format === "obo") && first > 0 && lineText(first - 1) === "") found.add(first - 1)
    if (last + 1 < starts.length && lineText(last + 1) === "") found.add(++last)
  }
  return found
}

function isAbout(text: string, { start, end }: SourceStatement, pattern: RegExp): boolean {
  return pattern.test(text.slice(start, end))
}

function subjectPattern(format: StatementFormat, key: string): RegExp {
  const name = `urn:citation:${key}`
  switch (format) {
    case "turtle":
    case "ntriples":
      return new RegExp(`^<${name}>`)
    case "rdfxml":
      return new RegExp(`^<[^>]*\\srdf:about\\s*=\\s*["']${name}["']`)
    case "owlxml": {
      const value = `(?:\\sIRI="${name}"|<IRI>${name}</IRI>)`
      // Behind the class or property, if there is one.
      return new RegExp(
        `^<(?:Declaration|\\w+Assertion)>(?:\\s*<\\w+Property [^>]*/>|\\s*<Class [^>]*/>)?\\s*(?:<NamedIndividual)?${value}`,
      )
    }
    case "manchester":
      return new RegExp(`^Individual:\\s*<${name}>`)
    case "functional":
      return new RegExp(
        `^(?:Declaration\\(\\s*NamedIndividual\\(|\\w+Assertion\\(\\s*(?:<[^>]*>|[\\w-]*:[\\w-]+)\\s+)\\s*<${name}>`,
      )
    case "obo":
      return new RegExp(`^\\[Instance\\]\\s*\\nid: ${name}$`, "m")
  }
}

/** The text without a citation, and without the prefixes that came with citations when this was the last one. */
export function withoutCitation(text: string, format: StatementFormat, key: string): string {
  const gone = citationBlockLines(text, format, key)
  const left = text
    .split("\n")
    .filter((_, line) => !gone.has(line))
    .join("\n")
  if (citationBlockLines(left, format).size > 0) return left
  const lines = left.split("\n")
  const came = lines.filter(line => line.endsWith(declaredHere))
  const others = lines.filter(line => !line.endsWith(declaredHere))
  const isUsed = (pattern: RegExp) => others.some(line => pattern.test(line))
  const names = came.filter(line => frameOf(line) && others.some(other => other.includes(frameOf(line))))
  others.push(...names)
  const needed = new Set([
    ...names,
    ...came.filter(line => {
      const prefix = /([\w-]+):/.exec(line.replace(/^\s*@?prefix:?/i, ""))?.[1] ?? ""
      return !frameOf(line) && isUsed(new RegExp(`(?<![\\w-])${prefix}:(?!=?\\s*<)`))
    }),
  ])
  return lines.filter(line => !line.endsWith(declaredHere) || needed.has(line)).join("\n")
}

/** The name that a line gives a frame; "" when it declares a prefix. */
function frameOf(line: string): string {
  return /^(?:Class|AnnotationProperty): (\S+)/.exec(line)?.[1] ?? ""
}

/** In Manchester syntax other programs know no name without a frame of its own. */
function missingFrames(block: readonly string[], lines: readonly string[]): readonly string[] {
  const known = new Set(lines.map(line => line.replace(/\s+#.*$/, "").trimEnd()))
  return block
    .flatMap(line => {
      const type = /^ {4}Types: (\S+)$/.exec(line)?.[1]
      const property = /^ {8}(\S+) /.exec(line)?.[1]
      return [type && `Class: ${type}`, property && `AnnotationProperty: ${property}`].filter(Boolean)
    })
    .filter(frame => frame !== undefined && !known.has(frame))
    .map(frame => frame + declaredHere)
}
