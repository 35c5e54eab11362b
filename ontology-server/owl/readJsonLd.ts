import { createRequire } from "node:module"
import type { Quad } from "oxigraph"
import { writableLabel } from "./blankName.ts"
import type { Graph, Term } from "./Graph.ts"
import { languageTag } from "./languageTag.ts"
import { Prefixes } from "./Prefixes.ts"
import { hasScheme, resolveIri, unknownBase } from "./resolveIri.ts"
import { quoted, SyntaxFault } from "./SyntaxFault.ts"
import { owl } from "./vocabulary.ts"

/** Large, and needed by few: loaded with the first text of this format. */
const loadOxigraph = (): typeof import("oxigraph") => createRequire(import.meta.url)("oxigraph")

/**
 * Reads JSON-LD into a graph and returns the prefixes of its context. Contexts are never fetched. `address` is where the text
 * comes from: without a base it is the base.
 */
export function readJsonLd(text: string, graph: Graph, address = ""): Prefixes {
  const { table } = graph
  const blanks = new Map<string, Term>()
  const termOf = ({ termType, value }: { readonly termType: string; readonly value: string }): Term => {
    if (termType !== "BlankNode") return table.name(resolveIri(value, address))
    const known = blanks.get(value)
    if (known !== undefined) return known
    // The parser gives nodes without a label 32 random digits.
    const blank = graph.blank(/^[0-9a-f]{28,32}$/.test(value) ? undefined : writableLabel(value))
    blanks.set(value, blank)
    return blank
  }
  const statements = statementsIn(text, address || unknownBase)
  for (const { subject, predicate, object } of statements)
    if (object.termType !== "Literal") graph.add(termOf(subject), termOf(predicate), termOf(object))
    else {
      const language = object.language && languageTag(object.language)
      if (language === undefined)
        throw faultAt(text, object.language, `${quoted(object.language)} is no language tag, such as “en-US”`)
      const datatype = language ? undefined : termOf(object.datatype)
      graph.add(termOf(subject), termOf(predicate), table.literal(object.value, language, datatype))
    }
  nameOntology(text, statements, graph, termOf)
  return prefixesOf(text)
}

function statementsIn(text: string, base: string): readonly Quad[] {
  // Otherwise what has an unusual IRI or language is dropped.
  const all = parse(text, { base_iri: base, lenient: true })
  const data = all.filter(({ predicate }) => hasScheme(predicate.value))
  if (data.length === all.length) return all
  if (data.length === 0)
    throw SyntaxFault.at(
      text,
      0,
      "This is no ontology: a context has to tell what the names in this JSON mean",
    )
  // A key to which no context gives a meaning is no data, nor is what stands below it.
  const unusual = data
    .flatMap(({ subject, predicate, object }) => [subject, predicate, object])
    .find(isUnusual)
  if (unusual) throw faultAt(text, unusual.value, `${quoted(unusual.value)} is no IRI`)
  return parse(text, { base_iri: base })
}

function isUnusual({ termType, value }: { readonly termType: string; readonly value: string }): boolean {
  try {
    if (termType === "NamedNode") loadOxigraph().namedNode(value)
    return false
  } catch {
    return true
  }
}

/** Vocabularies come as one graph with a name: that is the ontology's. Of several graphs the names would be lost. */
function nameOntology(
  text: string,
  statements: readonly Quad[],
  graph: Graph,
  termOf: (term: Quad["graph"]) => Term,
): void {
  const { words } = graph
  const named = new Map(
    statements.flatMap(({ graph: each }) => (each.termType === "NamedNode" ? [[each.value, each]] : [])),
  )
  const [name] = named.values()
  if (!name) return
  const headers = statements
    .filter(({ object }) => object.value === owl("Ontology"))
    .map(({ subject }) => subject.value)
  if (named.size > 1 || headers.some(each => each !== name.value))
    throw faultAt(
      text,
      name.value,
      `The graph ${quoted(name.value)} has a name, which an ontology cannot keep: take the name away`,
    )
  if (headers.length === 0) graph.add(termOf(name), words.type, words.Ontology)
}

/** Points at a value of the text; the parser tells no places. */
function faultAt(text: string, value: string, reason: string): SyntaxFault {
  return SyntaxFault.at(text, Math.max(text.indexOf(JSON.stringify(value)), 0), reason)
}

function parse(text: string, options: { readonly base_iri: string; readonly lenient?: boolean }): Quad[] {
  try {
    return loadOxigraph().parse(text, { format: "application/ld+json", ...options })
  } catch (error) {
    const message = error instanceof Error ? error.message : String(error)
    const [, line, column, reason] = /at line (\d+) column (\d+): (.*)/s.exec(message) ?? []
    if (reason) throw new SyntaxFault(reason, Number(line), Number(column))
    if (message.includes("remote context"))
      throw SyntaxFault.at(
        text,
        Math.max(text.indexOf("@context"), 0),
        "A context at another address is not fetched",
      )
    throw jsonFault(text) ?? SyntaxFault.at(text, findFaultyNode(text, options), message)
  }
}

function jsonFault(text: string): SyntaxFault | undefined {
  try {
    JSON.parse(text)
    return undefined
  } catch (error) {
    const [, reason = "This is no JSON", position] =
      /^(.*?)(?: in JSON)?(?: at position (\d+).*)?$/.exec(String(Object(error).message)) ?? []
    return SyntaxFault.at(text, Number(position ?? text.trimEnd().length), reason)
  }
}

/** The parser tells no place for what is valid JSON but no valid JSON-LD: the innermost node that makes it fail is meant. */
function findFaultyNode(text: string, options: { readonly base_iri: string }): number {
  const isFaulty = (changed: string) => {
    try {
      loadOxigraph().parse(changed, { format: "application/ld+json", lenient: true, ...options })
      return false
    } catch {
      return true
    }
  }
  let node = text.search(/\S/)
  for (;;) {
    const parts = nodesIn(text, node)
    /** The text with the first nodes only. */
    const cut = (count: number) => {
      const kept = [text.slice(0, parts[count]?.start ?? text.length)]
      for (let index = count; index < parts.length; index++)
        kept.push("[]", text.slice(parts[index]!.end, parts[index + 1]?.start))
      return kept.join("")
    }
    if (parts.length === 0 || isFaulty(cut(0))) return node
    let [fine, faulty] = [0, parts.length]
    while (faulty - fine > 1) {
      const middle = (fine + faulty) >> 1
      if (isFaulty(cut(middle))) faulty = middle
      else fine = middle
    }
    node = parts[fine]!.start
  }
}

/** Where the objects and lists within another one stand, but not those within them. */
function nodesIn(text: string, node: number): { readonly start: number; readonly end: number }[] {
  const nodes: { start: number; end: number }[] = []
  const signs = /"(?:[^"\\]|\\.)*"|[{}[\]]/g
  signs.lastIndex = node
  let depth = 0
  for (let found = signs.exec(text); found; found = signs.exec(text)) {
    const [sign] = found
    if (sign === "{" || sign === "[") {
      if (depth++ === 1) nodes.push({ start: found.index, end: text.length })
    } else if (sign === "}" || sign === "]") {
      if (--depth === 1) nodes.at(-1)!.end = found.index + 1
      if (depth === 0) break
    }
  }
  return nodes
}

function contextOf(text: string): unknown {
  const document: unknown = JSON.parse(text)
  return isRecord(document) ? document["@context"] : undefined
}

/** Terms of the context that stand for a namespace. */
function prefixesOf(text: string): Prefixes {
  const prefixes = new Prefixes()
  const contexts = [contextOf(text)].flat()
  for (const context of contexts)
    for (const [name, meaning] of isRecord(context) ? Object.entries(context) : []) {
      const iri = isRecord(meaning) && meaning["@prefix"] === true ? meaning["@id"] : meaning
      if (typeof iri !== "string") continue
      if (name === "@vocab") prefixes.set("", iri)
      else if (!name.startsWith("@") && (iri !== meaning || /[#/:?]$/.test(iri))) prefixes.set(name, iri)
    }
  return prefixes
}

function isRecord(value: unknown): value is Readonly<Record<string, unknown>> {
  return typeof value === "object" && value !== null && !Array.isArray(value)
}
