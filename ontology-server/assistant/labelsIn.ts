import type { ProposalDifference } from "../../protocol/routes/assistant.ts"
import { writtenNames } from "../../protocol/writtenNames.ts"
import type { Iri } from "../owl/axioms.ts"
import { isStandardIri } from "../owl/vocabulary.ts"
import type { NamedOntology } from "../store/NamedOntology.ts"

/** What people call the entities that some lines name, by their names as they are written there. */
export function labelsIn(
  { names }: Pick<NamedOntology, "names">,
  diff: readonly ProposalDifference[],
  /** People want to see how this one's name changes. */
  renamed?: Iri,
): Readonly<Record<string, string>> {
  const written = new Set(
    diff.flatMap(({ before, after }) => `${before}\n${after}`.match(writtenNames) ?? []),
  )
  const labels = [...written].flatMap(name => {
    const iri = names.expand(name.replace(/^<(.*)>$/, "$1"))
    if (iri === undefined || iri === renamed || isStandardIri(iri) || names.kindsOf(iri).length === 0)
      return []
    const label = names.label(iri)
    // Who has no label is called by its local name, which stands there already.
    return name.endsWith(`:${label}`) ? [] : [[name, label] as const]
  })
  return Object.fromEntries(labels)
}
