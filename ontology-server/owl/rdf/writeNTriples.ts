/*
 * Writes an ontology as N-Triples, one triple to a line with full IRIs. The triples go to `body`,
 * while the comment lines that belong above them are returned. Resources are asked for without
 * nesting and pass through `flatTriples`, so `tripleLine` meets nothing but names and literals.
 */
import type { Iri, Literal } from "../axioms.ts"
import { headLines } from "../comments.ts"
import type { Ontology } from "../Ontology.ts"
import type { TextBuilder } from "../TextBuilder.ts"
import { type FlatTriple, flatTriples } from "./flatTriples.ts"
import { rdfResources } from "./rdfResources.ts"
import { codeEscape, iriText, literalText } from "./writeTurtle.ts"

export function writeNTriples(ontology: Ontology, body: TextBuilder): string {
  const head = [headLines(ontology)]
  // The format has no prefixes, but their owner wants them back.
  for (const { prefix, namespace } of ontology.axioms("Prefix"))
    head.push(`# @prefix ${prefix}: <${namespace}> .\n`)
  for (const resource of rdfResources(ontology, { nested: false }))
    for (const triple of flatTriples(resource)) body.add(`${tripleLine(triple)}\n`)
  return head.join("")
}

export function tripleLine({ subject, predicate, value }: FlatTriple): string {
  return `${nameOf(subject)} ${nameOf(predicate)} ${objectText(value)} .`
}

export function objectText(value: Iri | Literal): string {
  return typeof value === "string" ? nameOf(value) : literalText(value, nameOf, onOneLine)
}

function nameOf(iri: Iri): string {
  return iri.startsWith("_:") ? iri : iriText(iri)
}

const escapes: Readonly<Record<string, string>> = {
  '"': '\\"',
  "\\": "\\\\",
  "\n": "\\n",
  "\r": "\\r",
  "\t": "\\t",
  "\b": "\\b",
  "\f": "\\f",
}

function onOneLine(text: string): string {
  // biome-ignore lint/suspicious/noControlCharactersInRegex: these have to be escaped
  return `"${text.replace(/["\\\u0000-\u001f]/g, sign => escapes[sign] ?? codeEscape(sign))}"`
}
