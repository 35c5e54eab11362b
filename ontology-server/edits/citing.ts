import type { Axiom, AxiomChanges, Iri } from "../owl/axioms.ts"
import type { OntologyFormat } from "../owl/formats.ts"
import type { Ontology } from "../owl/Ontology.ts"
import { parseStated } from "../owl/parseOntology.ts"
import { Refusal } from "../Refusal.ts"

/** It is read while others wait. */
const longestCitation = 1_000_000
const citation = /^urn:citation:[A-Za-z0-9]+$/

/** Whether an axiom says something about an individual, as opposed to mentioning it. */
function isAbout(axiom: Axiom, iri: Iri): boolean {
  switch (axiom.type) {
    case "Declaration":
      return axiom.entity === iri
    case "ClassAssertion":
      return axiom.individual === iri
    case "AnnotationAssertion":
    case "DataPropertyAssertion":
    case "ObjectPropertyAssertion":
      return axiom.subject === iri
    default:
      return false
  }
}

/** What a text says about its citation, and nothing else of it. */
export function readCitation(
  text: string,
  format: OntologyFormat,
): { readonly iri: Iri; readonly axioms: readonly Axiom[] } {
  if (text.length > longestCitation) throw new Refusal("invalid", "This citation is too long.")
  const { ontology } = parseStated(text, format)
  const iri = [...ontology.axioms("ClassAssertion")]
    .map(({ individual }) => individual)
    .find(individual => citation.test(individual))
  if (iri === undefined) throw new Refusal("invalid", "This text holds no citation.")
  return { iri, axioms: ontology.naming(iri).filter(axiom => isAbout(axiom, iri)) }
}

/** What an ontology says about a citation. */
export function statedOf(ontology: Ontology, iri: Iri): readonly Axiom[] {
  return ontology.naming(iri).filter(axiom => isAbout(axiom, iri))
}

/** Puts a citation in the place of a former one with the same key. */
export function cite(ontology: Ontology, iri: Iri, axioms: readonly Axiom[]): AxiomChanges {
  const former = statedOf(ontology, iri)
  const isStated = (axiom: Axiom) => ontology.has(axiom)
  const wanted = new Set(axioms.map(axiom => JSON.stringify(axiom)))
  return {
    added: axioms.filter(axiom => !isStated(axiom)),
    removed: former.filter(axiom => !wanted.has(JSON.stringify(axiom))),
  }
}
