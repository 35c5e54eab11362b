import { createRequire } from "node:module"
import type { Quad } from "oxigraph"
import { isRecord } from "../../../protocol/checks.ts"
import { largeJsonText } from "../../../protocol/ontologyFiles.ts"
import { Refusal } from "../../Refusal.ts"
import { writableLabel } from "../blankName.ts"
import { languageTag } from "../languageTag.ts"
import { Prefixes } from "../Prefixes.ts"
import { hasScheme, resolveIri, unknownBase, withoutBlanks } from "../resolveIri.ts"
import { quoted, SyntaxFault } from "../SyntaxFault.ts"
import { deepest } from "../TokenReader.ts"
import type { Graph, Term } from "./Graph.ts"

const require = createRequire(import.meta.url)
/** Large, and needed by few: loaded with the first text of this format. */
const loadOxigraph = (): typeof import("oxigraph") => require("oxigraph")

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
  const termOfValue = (object: Quad["object"]): Term => {
    if (object.termType !== "Literal") return termOf(object)
    const { value, language: written } = object
    if (!written) return table.literal(value, undefined, termOf(object.datatype))
    const language = languageTag(written)
    if (language === undefined) throw noLanguage(text, written)
    return table.literal(value, language)
  }
  const graphs = new Set<string>()
  /** Adds nothing when a key has no meaning. */
  const add = (statements: readonly Quad[]): boolean => {
    const triples: Term[] = []
    for (const { subject, predicate, object, graph: part } of statements) {
      const property = predicate.value
      if (!hasScheme(property)) return false
      triples.push(termOf(subject), table.name(resolveIri(property, address)), termOfValue(object))
      if (part.termType === "NamedNode") graphs.add(part.value)
    }
    for (let index = 0; index < triples.length; index += 3)
      graph.add(triples[index]!, triples[index + 1]!, triples[index + 2]!)
    return true
  }

  refuseDeep(text)
  const base = address || unknownBase
  // Otherwise what has an unusual IRI or language is dropped.
  const all = parse(text, { base_iri: base, lenient: true })
  if (!add(all)) add(meaningfulIn(text, all, base))
  nameOntology(text, [...graphs], graph, address)
  return prefixesOf(text)
}

/** Each class expression is written as two objects. The parser takes a minute for a few thousand, and then its stack ends. */
const deepestObject = 2 * deepest + 50
const [quote, backslash, opening, closing] = [...'"\\{}'].map(sign => sign.charCodeAt(0))

function refuseDeep(text: string): void {
  let depth = 0
  let isInString = false
  for (let place = 0; place < text.length; place++) {
    const sign = text.charCodeAt(place)
    if (sign === quote) isInString = !isInString
    else if (isInString) {
      if (sign === backslash) place++
    } else if (sign === closing) depth--
    else if (sign === opening && ++depth > deepestObject)
      throw SyntaxFault.at(text, place, "This is nested too deeply")
  }
}

/** A text of short values fills the memory sooner than one of long ones. */
const seldomTooLarge = 100_000_000

/** A key to which no context gives a meaning is no data, nor is what stands below it. */
function meaningfulIn(text: string, all: readonly Quad[], base: string): readonly Quad[] {
  const data = all.filter(({ predicate }) => hasScheme(predicate.value))
  if (data.length === 0)
    throw SyntaxFault.at(
      text,
      0,
      "This is no ontology: a context has to tell what the names in this JSON mean",
    )
  // The parser leaves these out as well.
  for (const { subject, predicate, object } of data) {
    const unusual = [subject, predicate, object].find(isUnusual)
    if (unusual) throw faultAt(text, unusual.value, `${quoted(unusual.value)} is no IRI`)
    if (object.termType === "Literal" && object.language && languageTag(object.language) !== object.language)
      throw noLanguage(text, object.language)
  }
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
function nameOntology(text: string, names: readonly string[], graph: Graph, address: string): void {
  const [name] = names
  if (name === undefined) return
  const { words, table, subjects, predicates, objects } = graph
  const ontology = table.name(resolveIri(name, address))
  let isOther = names.length > 1
  for (let triple = 0; triple < graph.size; triple++)
    if (predicates.items[triple] === words.type && objects.items[triple] === words.Ontology)
      isOther ||= subjects.items[triple] !== ontology
  if (isOther)
    throw faultAt(
      text,
      name,
      `The graph ${quoted(name)} has a name, which an ontology cannot keep: take the name away`,
    )
  graph.add(ontology, words.type, words.Ontology)
}

function noLanguage(text: string, language: string): SyntaxFault {
  return faultAt(text, language, `${quoted(language)} is no language tag, such as “en-US”`)
}

/** Points at a value of the text; the parser tells no places. */
function faultAt(text: string, value: string, reason: string): SyntaxFault {
  return SyntaxFault.at(text, Math.max(text.indexOf(JSON.stringify(value)), 0), reason)
}

interface ParserOptions {
  readonly base_iri: string
  readonly lenient?: boolean
}

/** The parser has its own memory, and says nothing when that or the stack is full. Then it is of no use any more, for any text. */
function parseAtOnce(text: string, options: ParserOptions): Quad[] {
  try {
    return loadOxigraph().parse(text, { format: "application/ld+json", ...options })
  } catch (error) {
    if (!["RuntimeError", "RangeError"].includes(Object(error).name)) throw error
    delete require.cache[require.resolve("oxigraph")]
    throw text.length > seldomTooLarge
      ? new Refusal("invalid", largeJsonText)
      : SyntaxFault.at(text, 0, "This is nested too deeply")
  }
}

function parse(text: string, options: ParserOptions): Quad[] {
  try {
    return parseAtOnce(text, options)
  } catch (error) {
    if (error instanceof Refusal) throw error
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

/**
 * The parser tells no place for what is valid JSON but no valid JSON-LD: the innermost node that makes it fail is meant, or one around
 * it when looking closer would take long.
 */
function findFaultyNode(text: string, options: ParserOptions): number {
  let left = 5_000_000 + 30 * text.length
  const isFaulty = (changed: string) => {
    left -= changed.length
    try {
      parseAtOnce(changed, { lenient: true, ...options })
      return false
    } catch {
      return true
    }
  }
  let node = text.search(/\S/)
  for (;;) {
    const parts = left > 0 ? nodesIn(text, node) : []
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
      const written = isRecord(meaning) && meaning["@prefix"] === true ? meaning["@id"] : meaning
      if (typeof written !== "string") continue
      const iri = withoutBlanks(written)
      if (name === "@vocab") prefixes.set("", iri)
      else if (!name.startsWith("@") && (written !== meaning || /[#/:?]$/.test(iri))) prefixes.set(name, iri)
    }
  return prefixes
}
