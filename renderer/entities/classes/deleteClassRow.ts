/*
 * Turns a delete on a row of the class editor into a single mutation and sends it through
 * mutationService against the copy the row belongs to. An axiom that restrictionDataForAxiom can
 * read as a restriction is deleted by its parts; another one goes by its target or by its axiom
 * id. A condition of an ancestor first has its class exchanged for the one that states it and then
 * takes one of the same two routes.
 */
import type { MutationOp } from "../../../protocol/mutations.ts"
import type { OntologyCopy } from "../../core/ontologyCopy.ts"
import { mutationService } from "../../editing/mutationService.ts"
import {
  type AxiomEntry,
  type ClassAxiomType,
  isTrueFlag,
  restrictionDataForAxiom,
} from "../../ontology/classItem.ts"

/** A row of the class editor, with the class whose axiom it shows. */
export interface ClassRow {
  readonly copy: OntologyCopy
  readonly classIri: string
  readonly axiom: AxiomEntry
  readonly dataProperties: readonly { readonly id: string }[]
}

export function handleDeleteAxiom(relation: ClassAxiomType, row: ClassRow): Promise<void> {
  return mutationService.applyMutations(row.copy, [deletionOf(relation, row)])
}

function deletionOf(
  relation: ClassAxiomType,
  { classIri: iri, axiom, dataProperties }: ClassRow,
): MutationOp {
  // The restriction is tried before the relation: "has min 2 Soup" under SubClassOf becomes
  // deleteObjectRestriction with cardinality 2, not deleteSubClassOf.
  const restriction = restrictionDataForAxiom(axiom, dataProperties)
  if (restriction) {
    const { propertyIri: property, restrictionType, fillerIri: target, cardinality } = restriction
    const type = restriction.type === "dataRestriction" ? "deleteDataRestriction" : "deleteObjectRestriction"
    return { type, iri, axiomType: relation, property, restrictionType, target, cardinality }
  }
  const { id: target, definition: value } = axiom
  switch (relation) {
    case "EquivalentTo":
      return { type: "deleteEquivalentClass", iri, target, value }
    case "SubClassOf":
      return { type: "deleteSubClassOf", iri, target, value }
    case "DisjointWith": {
      // A disjointness stated for several classes at once loses this one member; a pairwise one is
      // deleted itself.
      const isShared = isTrueFlag(axiom.isAllDisjointClasses)
      return { type: isShared ? "deleteFromAllDisjointClasses" : "deleteDisjointWith", iri, target }
    }
  }
}

/** An inherited condition goes where it is stated: from the ancestor. */
export function deleteAncestorCondition(row: ClassRow): Promise<void> {
  // Without an ancestorIri the condition is deleted from the row's own class.
  const classIri = row.axiom.ancestorIri ?? row.classIri
  return restrictionDataForAxiom(row.axiom, row.dataProperties)
    ? handleDeleteAxiom("SubClassOf", { ...row, classIri })
    : handleDeleteGca({ ...row, classIri })
}

/** Deletes a general class axiom, or a condition that no single restriction states. */
export function handleDeleteGca({ copy, classIri, axiom }: ClassRow): Promise<void> {
  return mutationService.applyMutations(copy, [
    { type: "deleteAxiom", iri: axiom.id, ancestorIri: classIri, value: axiom.definition },
  ])
}
