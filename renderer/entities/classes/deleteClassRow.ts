import { mutationService } from "../../editing/mutationService.ts"
import { type AxiomEntry, type ClassAxiomType, isTrueFlag, restrictionOf } from "../../ontology/classItem.ts"

/** A row of the class editor, with the class whose axiom it shows. */
export interface ClassRow {
  readonly projectId: string
  readonly classIri: string
  readonly axiom: AxiomEntry
  readonly dataProperties: readonly { readonly id: string }[]
  readonly userId?: string | undefined
  readonly username?: string | undefined
}

export async function deleteClassRelation(relation: ClassAxiomType, row: ClassRow): Promise<void> {
  const { projectId, classIri, axiom, userId, username } = row
  const restriction = restrictionOf(axiom, row.dataProperties)
  if (restriction) {
    const { type, propertyIri, restrictionType, fillerIri, cardinality } = restriction
    const remove = type === "dataRestriction" ? "deleteDataRestriction" : "deleteObjectRestriction"
    return mutationService[remove](
      projectId,
      classIri,
      relation,
      propertyIri,
      restrictionType,
      fillerIri,
      cardinality,
    )
  }
  const { id, definition } = axiom
  switch (relation) {
    case "EquivalentTo":
      return mutationService.deleteEquivalentClass(projectId, classIri, id, userId, username, definition)
    case "SubClassOf":
      return mutationService.deleteSubClassOf(projectId, classIri, id, userId, username, definition)
    case "DisjointWith":
      return isTrueFlag(axiom.isAllDisjointClasses)
        ? mutationService.deleteFromAllDisjointClasses(projectId, classIri, id, userId, username)
        : mutationService.deleteDisjointWith(projectId, classIri, id, userId, username)
  }
}

/** An inherited condition goes where it is stated: from the ancestor. */
export function deleteAncestorCondition(row: ClassRow): Promise<void> {
  const { projectId, axiom, dataProperties } = row
  const classIri = axiom.ancestorIri ?? row.classIri
  return restrictionOf(axiom, dataProperties)
    ? deleteClassRelation("SubClassOf", { ...row, classIri })
    : mutationService.deleteAxiom(projectId, axiom.id, classIri, axiom.definition)
}
