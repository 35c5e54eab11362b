import type { Axiom, AxiomOf, Iri } from "../axioms.ts"
import { obo, owl, xsd } from "../vocabulary.ts"
import { alternativeIdProperty, reasonProperty, replacedByProperty } from "./oboTags.ts"

/** What an alternative id says by itself: its term has become part of the one that has it now. */
export function mergedTerm(term: Iri, into: Iri): readonly Axiom[] {
  const says = (property: Iri, value: AxiomOf<"AnnotationAssertion">["value"]): Axiom => ({
    type: "AnnotationAssertion",
    property,
    subject: term,
    value,
  })
  return [
    { type: "Declaration", kind: "Class", entity: term },
    says(owl("deprecated"), { value: "true", datatype: xsd("boolean") }),
    says(reasonProperty, obo("IAO_0000227")),
    says(replacedByProperty, into),
  ]
}

export function alternativeId(into: Iri, id: string): Axiom {
  return {
    type: "AnnotationAssertion",
    property: alternativeIdProperty,
    subject: into,
    value: { value: id },
  }
}
