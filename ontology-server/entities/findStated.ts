import type { Part } from "../owl/AxiomTable.ts"
import type { AxiomOf, AxiomType, Iri } from "../owl/axioms.ts"
import type { NamedOntology } from "../store/NamedOntology.ts"

/** An axiom and, when only an import states it, the import's IRI. */
export interface Stated<Type extends AxiomType = AxiomType> {
  readonly axiom: AxiomOf<Type>
  readonly ontologyIri?: Iri
}

/** `Ontology.find` over an ontology and its imports. */
export function findStated<Type extends AxiomType>(
  open: NamedOntology,
  type: Type,
  field: Exclude<keyof AxiomOf<Type>, "type" | "annotations"> & string,
  value: Part,
): Stated<Type>[] {
  const own = open.ontology.find(type, field, value).map(axiom => ({ axiom }))
  if (open.imports.length === 0) return own
  const imported = open.imports.flatMap(({ iri, ontology }) =>
    ontology
      .find(type, field, value)
      .filter(axiom => !open.ontology.has(axiom))
      .map(axiom => ({ axiom, ontologyIri: iri })),
  )
  return [...own, ...imported]
}
