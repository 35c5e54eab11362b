import type { MutationOp } from "../../protocol/mutations.ts"
import { applyMutations } from "./applyMutations.ts"
import { type Editor, entityEdits } from "./entityEdits.ts"

const owlThing = "http://www.w3.org/2002/07/owl#Thing"

interface RestrictionOperand {
  readonly isData?: boolean
  readonly property: string
  readonly restrictionType: string
  readonly filler: string
  readonly cardinality?: number | string
}

type ReplaceableOperand = { readonly iri: string } | { readonly restriction: RestrictionOperand }

/** One side of `replaceAxiom`: a named class, a restriction, or named classes joined by "and" or "or". */
export type AxiomOperand =
  ReplaceableOperand | { readonly intersection: readonly string[] } | { readonly union: readonly string[] }

const classRelations = {
  SubClassOf: { add: "addSubClassOf", remove: "deleteSubClassOf", update: "updateSubClassOf" },
  EquivalentTo: {
    add: "addEquivalentClass",
    remove: "deleteEquivalentClass",
    update: "updateEquivalentClass",
  },
  DisjointWith: { add: "addDisjointWith", remove: "deleteDisjointWith", update: "updateDisjointWith" },
} as const

const propertyRelations = {
  domain: { add: "addPropertyDomain", remove: "deletePropertyDomain" },
  range: { add: "addPropertyRange", remove: "deletePropertyRange" },
  subProperty: { add: "addSubPropertyOf", remove: "deleteSubPropertyOf" },
  inverse: { add: "addInverseProperty", remove: "deleteInverseProperty" },
  disjoint: { add: "addDisjointProperty", remove: "deleteDisjointProperty" },
  equivalent: { add: "addEquivalentProperty", remove: "deleteEquivalentProperty" },
} as const

export type PropertyRelation = keyof typeof propertyRelations

const individualRelations = {
  same: { add: "addSameIndividual", remove: "deleteSameIndividual" },
  different: { add: "addDifferentIndividual", remove: "deleteDifferentIndividual" },
} as const

function editAll(projectId: string, ops: readonly MutationOp[], [userId, username]: Editor): Promise<void> {
  return applyMutations(projectId, ops, undefined, userId, username)
}

/** The edits of several operations, sent together so that one undo takes them back. */
export const combinedEdits = {
  deleteClasses(
    projectId: string,
    iris: readonly string[],
    ...[userId, username, labels = {}]: [...editor: Editor, labels?: Readonly<Record<string, string>>]
  ) {
    const ops = iris.map((iri): MutationOp => ({ type: "deleteClass", iri, label: labels[iri] }))
    return editAll(projectId, ops, [userId, username])
  },

  /** Adds, deletes or changes an annotation. Without tags the old literal's language and datatype stay. */
  changeAnnotation(projectId: string, iri: string, change: AnnotationChange, ...editor: Editor) {
    return editAll(projectId, annotationOps(iri, change), editor)
  },

  addIndividual: (projectId: string, iri: string, classIri: string) =>
    entityEdits.createIndividual(projectId, iri, iri, classIri),

  async moveSubClassOf(
    projectId: string,
    iri: string,
    oldParent: string | null | undefined,
    newParent: string,
    ...editor: Editor
  ): Promise<void> {
    const ops: MutationOp[] = []
    if (oldParent && oldParent !== newParent) ops.push({ type: "deleteSubClassOf", iri, target: oldParent })
    if (newParent !== owlThing) ops.push({ type: "addSubClassOf", iri, target: newParent })
    if (ops.length > 0) await editAll(projectId, ops, editor)
  },

  replacePropertyRelation(
    projectId: string,
    iri: string,
    relation: PropertyRelation,
    oldTarget: string,
    newTarget: string,
    ...editor: Editor
  ) {
    const { add, remove } = propertyRelations[relation]
    const ops: MutationOp[] = [
      { type: remove, iri, target: oldTarget },
      { type: add, iri, target: newTarget },
    ]
    return editAll(projectId, ops, editor)
  },

  replaceIndividualRelation(
    projectId: string,
    iri: string,
    relation: keyof typeof individualRelations,
    oldTarget: string,
    newTarget: string,
    ...editor: Editor
  ) {
    const { add, remove } = individualRelations[relation]
    const ops: MutationOp[] = [
      { type: remove, iri, target: oldTarget },
      { type: add, iri, target: newTarget },
    ]
    return editAll(projectId, ops, editor)
  },

  /** States every pair of the classes as disjoint. */
  async makeSiblingsDisjoint(projectId: string, iris: readonly string[], ...editor: Editor): Promise<void> {
    const ops = iris.flatMap((iri, index) =>
      iris.slice(index + 1).map((target): MutationOp => ({ type: "addDisjointWith", iri, target })),
    )
    if (ops.length > 0) await editAll(projectId, ops, editor)
  },

  addDlQueryClassViaMutations(
    projectId: string,
    iri: string,
    label: string,
    expression: string,
    ...[userId, username]: Editor
  ) {
    const ops: MutationOp[] = [
      { type: "createClass", iri, label, parent: owlThing },
      { type: "addEquivalentClass", iri, target: expression },
    ]
    return applyMutations(projectId, ops, undefined, userId, username, `dl-add-${Date.now()}`)
  },

  /** Puts another axiom of the same kind in the place of one of a class's axioms. */
  replaceAxiom(
    projectId: string,
    iri: string,
    axiomType: string,
    before: ReplaceableOperand,
    after: AxiomOperand,
    ...editor: Editor
  ) {
    const relation =
      axiomType === "EquivalentTo" || axiomType === "DisjointWith"
        ? classRelations[axiomType]
        : classRelations.SubClassOf

    if ("iri" in before && "iri" in after) {
      const op: MutationOp = { type: relation.update, iri, value: before.iri, target: after.iri }
      return editAll(projectId, [op], editor)
    }
    const removal: MutationOp =
      "iri" in before
        ? { type: relation.remove, iri, target: before.iri }
        : {
            type: before.restriction.isData ? "deleteDataRestriction" : "deleteObjectRestriction",
            iri,
            ...restrictionFields(axiomType, before.restriction),
          }
    return editAll(projectId, [removal, addition(iri, axiomType, relation.add, after)], editor)
  },
}

interface Annotation {
  readonly property: string
  readonly value: string
  readonly language?: string
  readonly datatype?: string
}

export interface AnnotationChange {
  readonly removed?: Annotation | undefined
  readonly added?: Annotation | undefined
}

function annotationOps(iri: string, { removed, added }: AnnotationChange): readonly MutationOp[] {
  const keepsKind =
    removed?.property === added?.property &&
    removed?.language === added?.language &&
    removed?.datatype === added?.datatype
  if (removed && added && keepsKind) {
    return [{ type: "updateAnnotation", iri, ...added, oldValue: removed.value }]
  }
  return [
    ...(removed ? [{ type: "deleteAnnotation", iri, ...removed } as const] : []),
    ...(added ? [{ type: "addAnnotation", iri, ...added } as const] : []),
  ]
}

function addition(
  iri: string,
  axiomType: string,
  type: (typeof classRelations)[keyof typeof classRelations]["add"],
  operand: AxiomOperand,
): MutationOp {
  if ("restriction" in operand) {
    const { restriction } = operand
    return {
      type: restriction.isData ? "addDataRestriction" : "addObjectRestriction",
      iri,
      ...restrictionFields(axiomType, restriction),
    }
  }
  if ("iri" in operand) return { type, iri, target: operand.iri }
  return "intersection" in operand
    ? { type: "addIntersection", iri, axiomType, value: operand.intersection.join(",") }
    : { type: "addUnion", iri, axiomType, value: operand.union.join(",") }
}

function restrictionFields(axiomType: string, restriction: RestrictionOperand) {
  const { property, restrictionType, filler, cardinality } = restriction
  return { axiomType, property, restrictionType, target: filler, cardinality }
}
