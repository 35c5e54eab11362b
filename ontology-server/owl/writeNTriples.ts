import type { Iri } from "./axioms.ts"
import { flatTriples } from "./flatTriples.ts"
import { commentLines } from "./headComment.ts"
import type { Ontology } from "./Ontology.ts"
import { rdfResources } from "./rdfResources.ts"
import { literalText } from "./writeTurtle.ts"

export function writeNTriples(ontology: Ontology): string {
  const lines = [...ontology.axioms("HeadComment")].map(({ text }) => `${commentLines(text)}\n`)
  // The format has no prefixes, but their owner wants them back.
  for (const { prefix, namespace } of ontology.axioms("Prefix"))
    lines.push(`# @prefix ${prefix}: <${namespace}> .\n`)
  for (const resource of rdfResources(ontology, { nested: false }))
    for (const { subject, predicate, value } of flatTriples(resource))
      lines.push(
        `${nameOf(subject)} <${predicate}> ${typeof value === "string" ? nameOf(value) : literalText(value, nameOf)} .\n`,
      )
  return lines.join("")
}

function nameOf(iri: Iri): string {
  return iri.startsWith("_:") ? iri : `<${iri}>`
}
