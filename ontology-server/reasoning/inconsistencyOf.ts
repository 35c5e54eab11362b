/*
 * Turns the first clash found for an individual into a sentence for readers, with labels in place
 * of IRIs where there are any.
 */
import type { Iri } from "../owl/axioms.ts"
import type { Ontology } from "../owl/Ontology.ts"
import { owl, rdfs } from "../owl/vocabulary.ts"
import { findClashes } from "./findClashes.ts"

/** Why an ontology is plainly inconsistent, for its author; undefined when nothing plain speaks against it. */
export function inconsistencyOf(ontology: Ontology): string | undefined {
  const { individual } = findClashes(ontology)
  if (!individual) return undefined
  const labelOf = (iri: Iri) => {
    const labels = ontology.find("AnnotationAssertion", "subject", iri)
    const label = labels.find(({ property }) => property === rdfs("label"))?.value
    return typeof label === "object"
      ? label.value
      : iri.slice(Math.max(iri.lastIndexOf("#"), iri.lastIndexOf("/")) + 1)
  }
  const [one, other] = individual.between
  const name = labelOf(individual.name)
  // Two names are needed to speak of exclusion; otherwise the first sentence is used.
  return one === owl("Nothing") || !one || !other
    ? `Inconsistent: “${name}” belongs to a class that can have no members.`
    : `Inconsistent: “${name}” belongs to “${labelOf(one)}” and “${labelOf(other)}”, which exclude each other.`
}
