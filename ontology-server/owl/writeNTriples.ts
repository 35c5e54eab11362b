/*
 * Writes an ontology as N-Triples, one triple to a line. Resources are taken apart into flat
 * triples for the body, with no prefixes; the comments for the head, which also keep the prefixes,
 * are returned.
 */
import type { Iri } from "./axioms.ts"
import { flatTriples } from "./flatTriples.ts"
import { commentLines } from "./headComment.ts"
import type { Ontology } from "./Ontology.ts"
import { rdfResources } from "./rdfResources.ts"
import type { TextBuilder } from "./TextBuilder.ts"
import { iriText, literalText } from "./writeTurtle.ts"

export function writeNTriples(ontology: Ontology, body: TextBuilder): string {
  const head = [...ontology.axioms("HeadComment")].map(({ text }) => `${commentLines(text)}\n`)
  // The format has no prefixes, but their owner wants them back.
  for (const { prefix, namespace } of ontology.axioms("Prefix"))
    head.push(`# @prefix ${prefix}: <${namespace}> .\n`)
  // With nothing nested, each triple can stand on a line alone.
  for (const resource of rdfResources(ontology, { nested: false }))
    for (const { subject, predicate, value } of flatTriples(resource))
      body.add(
        `${nameOf(subject)} ${nameOf(predicate)} ${typeof value === "string" ? nameOf(value) : literalText(value, nameOf)} .\n`,
      )
  return head.join("")
}

function nameOf(iri: Iri): string {
  // Nodes without a name keep their label.
  return iri.startsWith("_:") ? iri : iriText(iri)
}
