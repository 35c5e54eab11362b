import type { Axiom, AxiomChanges, EntityKind, Iri } from "../owl/axioms.ts"
import { Ontology } from "../owl/Ontology.ts"
import { isStandardIri } from "../owl/vocabulary.ts"

const kinds: readonly EntityKind[] = ["ObjectProperty", "DataProperty", "AnnotationProperty", "Datatype"]

/**
 * Declares properties and datatypes that are named here for the first time, such as those of an import. Without that,
 * an RDF file does not tell what they are: a relation between individuals would come back as an annotation.
 */
export function withDeclarations(ontology: Ontology, changes: AxiomChanges): AxiomChanges {
  const added = changes.added.filter(
    ({ type }) => type !== "AnnotationAssertion" && type !== "OntologyAnnotation",
  )
  if (added.length === 0) return changes
  const named = Ontology.of(added)
  const isDeclared = (entity: Iri) =>
    [ontology, named].some(each =>
      each.find("Declaration", "entity", entity).some(({ kind }) => kinds.includes(kind)),
    )
  const declarations = kinds.flatMap(kind =>
    [...named.entities(kind)]
      .filter(entity => !isStandardIri(entity) && !isDeclared(entity))
      .map((entity): Axiom => ({ type: "Declaration", kind, entity })),
  )
  return declarations.length === 0 ? changes : { ...changes, added: [...declarations, ...changes.added] }
}
