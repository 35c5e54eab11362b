import { createRequire } from "node:module"
import type { Graph, Term } from "./Graph.ts"
import { isAbsoluteIri } from "./isAbsoluteIri.ts"
import { Prefixes } from "./Prefixes.ts"
import { resolveIri, unknownBase } from "./resolveIri.ts"
import { SyntaxFault } from "./SyntaxFault.ts"

/** Otherwise what has an unusual IRI is dropped, and language tags are written anew. */
const options = { format: "application/ld+json", lenient: true, base_iri: unknownBase }

/** Large, and needed by few: loaded with the first text of this format. */
const loadOxigraph = (): typeof import("oxigraph") => createRequire(import.meta.url)("oxigraph")

/** Reads JSON-LD into a graph and returns the prefixes of its context. Contexts are never fetched. */
export function readJsonLd(text: string, graph: Graph): Prefixes {
  const { table } = graph
  const blanks = new Map<string, Term>()
  const termOf = ({ termType, value }: { readonly termType: string; readonly value: string }): Term => {
    if (termType !== "BlankNode") return table.name(resolveIri(value, ""))
    const known = blanks.get(value)
    if (known !== undefined) return known
    // The parser gives nodes without a label 32 random digits.
    const blank = graph.blank(/^[0-9a-f]{28,32}$/.test(value) ? undefined : value)
    blanks.set(value, blank)
    return blank
  }
  const statements = parse(text)
  for (const { subject, predicate, object } of statements)
    graph.add(
      termOf(subject),
      termOf(predicate),
      object.termType === "Literal"
        ? table.literal(
            object.value,
            object.language,
            object.language ? undefined : table.name(object.datatype.value),
          )
        : termOf(object),
    )
  if (statements.length > 0 && !statements.some(({ predicate }) => isAbsoluteIri(predicate.value)))
    throw SyntaxFault.at(
      text,
      0,
      "This is no ontology: a context has to tell what the names in this JSON mean",
    )
  return prefixesOf(text)
}

function parse(text: string) {
  try {
    return loadOxigraph().parse(text, options)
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
    throw jsonFault(text) ?? SyntaxFault.at(text, findFaultyNode(text), message)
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

/** The parser tells no place for what is valid JSON but no valid JSON-LD: the first node that fails alone is meant. */
function findFaultyNode(text: string): number {
  const context = JSON.stringify(contextOf(text) ?? {})
  const graphStart = /"@graph"\s*:\s*\[/.exec(text)
  if (!graphStart) return 0
  const signs = /"(?:[^"\\]|\\.)*"|[{}[\]]/g
  signs.lastIndex = graphStart.index + graphStart[0].length
  let depth = 0
  let start = 0
  for (let found = signs.exec(text); found && depth >= 0; found = signs.exec(text)) {
    const [sign] = found
    if (sign === "{" || sign === "[") {
      if (depth++ === 0) start = found.index
    } else if (sign === "}" || sign === "]") {
      if (--depth !== 0) continue
      const node = text.slice(start, found.index + 1)
      try {
        loadOxigraph().parse(`{"@context":${context},"@graph":[${node}]}`, options)
      } catch {
        return start
      }
    }
  }
  return 0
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
