/*
 * Collects the classes that a JSON-LD text declares and the IRIs its class axioms refer to. The
 * text is parsed for its content and then scanned once more as plain text, because parsed JSON no
 * longer knows its lines. References get the line of the node that holds them.
 */
import { readField } from "../../core/readField.ts"
import type { FoundIris, IriOccurrence } from "./checkDeclaredIris.ts"

const classTypes: readonly unknown[] = ["owl:Class", "Class", "http://www.w3.org/2002/07/owl#Class"]
const references = [
  "rdfs:subClassOf",
  "subClassOf",
  "owl:equivalentClass",
  "equivalentClass",
  "owl:disjointWith",
  "disjointWith",
]

/** Short names stand for what the context says; without a context they are compared as they are written. */
export function findJsonLdIris(text: string): FoundIris {
  const content = parse(text)
  const namespaces = namespacesIn(readField(content, "@context"))
  const expand = (name: string): string => {
    const colon = name.indexOf(":")
    const namespace = namespaces.get(name.slice(0, Math.max(0, colon)))
    return namespace === undefined || name.startsWith("//", colon + 1)
      ? name
      : namespace + name.slice(colon + 1)
  }
  const nodes = nodesIn(content).flatMap(node => {
    const id = readField(node, "@id")
    return typeof id === "string" && id !== "" ? [{ id, node }] : []
  })
  const lines = firstLines(text, new Set(nodes.map(({ id }) => id)))
  const declared: IriOccurrence[] = []
  const referenced: IriOccurrence[] = []
  for (const { id, node } of nodes) {
    const line = lines.get(id) ?? 1
    if (listOf(readField(node, "@type")).some(type => classTypes.includes(type)))
      declared.push({ iri: expand(id), line })
    for (const value of references.flatMap(name => listOf(readField(node, name)))) {
      const iri = typeof value === "string" ? value : readField(value, "@id")
      if (typeof iri === "string") referenced.push({ iri: expand(iri), line })
    }
  }
  return { declared, referenced, knownNamespaces: new Set(namespaces.values()) }
}

/** A text that does not parse has none: the save itself tells the user what is wrong with it. */
function parse(text: string): unknown {
  try {
    return JSON.parse(text)
  } catch {
    return []
  }
}

/**
 * A context may be one object or a list; parts that are not objects, such as the address of a
 * remote context, are skipped. Entries not ending in "#" or "/" are no namespaces, and a later
 * part overrides an earlier one.
 */
function namespacesIn(context: unknown): ReadonlyMap<string, string> {
  const entries = listOf(context).flatMap(part =>
    typeof part === "object" && part !== null ? Object.entries(part) : [],
  )
  return new Map(entries.filter((entry): entry is [string, string] => /[#/]$/.test(String(entry[1]))))
}

function nodesIn(content: unknown): readonly unknown[] {
  if (Array.isArray(content)) return content
  const graph = readField(content, "@graph")
  return Array.isArray(graph) ? graph : [content]
}

function listOf(value: unknown): readonly unknown[] {
  if (value === undefined) return []
  return Array.isArray(value) ? value : [value]
}

/** Where each text first stands in quotes, found in one pass. */
function firstLines(text: string, wanted: ReadonlySet<string>): ReadonlyMap<string, number> {
  const lines = new Map<string, number>()
  let line = 1
  // Matching whole strings keeps an escaped quote from ending one early and shifting all that
  // follow.
  for (const [token, content] of text.matchAll(/\n|"((?:[^"\\]|\\.)*)"/g)) {
    if (token === "\n") line++
    else if (wanted.has(content!) && !lines.has(content!)) lines.set(content!, line)
  }
  return lines
}
