import type { AnnotationLiteral } from "../../protocol/entities.ts"
import type { MutationOp, TargetOperation } from "../../protocol/mutations.ts"
import type { ClassAxiomKind } from "../../protocol/routes/edits.ts"
import type { OntologyCopy } from "../core/ontologyCopy.ts"
import { owlThing } from "../ontology/classItem.ts"
import { applyMutations } from "./applyMutations.ts"

export interface RestrictionOperand {
  readonly isData?: boolean
  readonly property: string
  readonly restrictionType: string
  readonly filler: string
  readonly cardinality?: number | string
}

/** What a class is put in relation to: a class by its IRI, an expression as it was typed, or a restriction in its parts. */
export type AxiomOperand = string | RestrictionOperand

const classRelations = {
  SubClassOf: { add: "addSubClassOf", delete: "deleteSubClassOf", update: "updateSubClassOf" },
  EquivalentTo: {
    add: "addEquivalentClass",
    delete: "deleteEquivalentClass",
    update: "updateEquivalentClass",
  },
  DisjointWith: { add: "addDisjointWith", delete: "deleteDisjointWith", update: "updateDisjointWith" },
} as const

/** How a relation between two entities is stated and ended; the other one can be an expression where OWL allows it. */
interface RelationOps {
  readonly add: (iri: string, target: string) => MutationOp
  readonly remove: (iri: string, target: string) => MutationOp
}

type AddRelation = TargetOperation | "addPropertyDomain" | "addPropertyRange"

const towards = (add: AddRelation, remove: TargetOperation): RelationOps => ({
  add: (iri, target) => ({ type: add, iri, target }),
  remove: (iri, target) => ({ type: remove, iri, target }),
})

const relations = {
  domain: towards("addPropertyDomain", "deletePropertyDomain"),
  range: towards("addPropertyRange", "deletePropertyRange"),
  subProperty: towards("addSubPropertyOf", "deleteSubPropertyOf"),
  inverse: towards("addInverseProperty", "deleteInverseProperty"),
  disjoint: towards("addDisjointProperty", "deleteDisjointProperty"),
  equivalent: towards("addEquivalentProperty", "deleteEquivalentProperty"),
  same: towards("addSameIndividual", "deleteSameIndividual"),
  different: towards("addDifferentIndividual", "deleteDifferentIndividual"),
  chain: {
    add: (iri, value) => ({ type: "addPropertyChain", iri, value }),
    remove: (iri, value) => ({ type: "deletePropertyChain", iri, value }),
  },
  type: {
    add: (iri, classIri) => ({ type: "addClassAssertion", iri, classIri }),
    remove: (iri, classIri) => ({ type: "removeClassAssertion", iri, classIri }),
  },
} satisfies Record<string, RelationOps>

export type RelationName = keyof typeof relations

/** The ends of relations that an edit takes away and puts there. */
interface RelationChange {
  readonly removed?: readonly string[]
  readonly added?: readonly string[]
}

/** States that an entity is related to others, and ends that it is, in one step. */
function changeRelation(
  copy: OntologyCopy,
  iri: string,
  relation: RelationName,
  { removed = [], added = [] }: RelationChange,
): Promise<void> {
  const { add, remove } = relations[relation]
  const ops = [...removed.map(target => remove(iri, target)), ...added.map(target => add(iri, target))]
  return applyMutations(copy, ops)
}

/** The edits of several operations, sent together so that one undo takes them back. */
export const combinedEdits = {
  deleteClasses(
    copy: OntologyCopy,
    iris: readonly string[],
    labels: Readonly<Record<string, string>> = {},
  ): Promise<void> {
    const ops = iris.map((iri): MutationOp => ({ type: "deleteClass", iri, label: labels[iri] }))
    return applyMutations(copy, ops)
  },

  /** Adds, deletes or changes an annotation. Without tags the old literal's language and datatype stay. */
  changeAnnotation(copy: OntologyCopy, iri: string, change: AnnotationChange): Promise<void> {
    return applyMutations(copy, annotationOps(iri, change))
  },

  async moveSubClassOf(
    copy: OntologyCopy,
    iri: string,
    oldParent: string | null | undefined,
    newParent: string,
  ): Promise<void> {
    const ops: MutationOp[] = []
    if (oldParent && oldParent !== newParent) ops.push(classAxiomOp("delete", iri, "SubClassOf", oldParent))
    if (newParent !== owlThing) ops.push(classAxiomOp("add", iri, "SubClassOf", newParent))
    if (ops.length > 0) await applyMutations(copy, ops)
  },

  changeRelation,

  /** States something about an individual, takes it back, or puts one statement in the place of another. */
  changeAssertion(
    copy: OntologyCopy,
    iri: string,
    change: {
      readonly removed?: Assertion
      readonly added?: Assertion
      /** What the new statement names for the first time. */
      readonly created?: readonly NewEntity[]
    },
  ): Promise<void> {
    const { removed, added, created = [] } = change
    const ops = [
      ...created.map(creationOp),
      ...(removed ? [assertionOp("delete", iri, removed)] : []),
      ...(added ? [assertionOp("add", iri, added)] : []),
    ]
    return applyMutations(copy, ops)
  },

  /** States every pair of the classes as disjoint. */
  async makeSiblingsDisjoint(copy: OntologyCopy, iris: readonly string[]): Promise<void> {
    const ops = iris.flatMap((iri, index) =>
      iris.slice(index + 1).map((target): MutationOp => ({ type: "addDisjointWith", iri, target })),
    )
    if (ops.length > 0) await applyMutations(copy, ops)
  },

  addDlQueryClassViaMutations(
    copy: OntologyCopy,
    iri: string,
    label: string,
    expression: string,
  ): Promise<void> {
    const ops: MutationOp[] = [
      { type: "createClass", iri, label, parent: owlThing },
      { type: "addEquivalentClass", iri, target: expression },
    ]
    return applyMutations(copy, ops, `dl-add-${Date.now()}`)
  },

  /** States what a class is, is equal to or has nothing in common with. */
  addClassAxiom: (copy: OntologyCopy, iri: string, kind: ClassAxiomKind, other: AxiomOperand) =>
    applyMutations(copy, [classAxiomOp("add", iri, kind, other)]),

  /** Puts another axiom of the same kind in the place of one; `before` is the id of its row, or its restriction. */
  replaceAxiom(
    copy: OntologyCopy,
    iri: string,
    kind: ClassAxiomKind,
    before: AxiomOperand,
    after: AxiomOperand,
  ): Promise<void> {
    const ops: readonly MutationOp[] =
      typeof before === "string" && typeof after === "string"
        ? [{ type: classRelations[kind].update, iri, value: before, target: after }]
        : [classAxiomOp("delete", iri, kind, before), classAxiomOp("add", iri, kind, after)]
    return applyMutations(copy, ops)
  },
}

function classAxiomOp(
  action: "add" | "delete",
  iri: string,
  kind: ClassAxiomKind,
  other: AxiomOperand,
): MutationOp {
  if (typeof other === "string") return { type: classRelations[kind][action], iri, target: other }
  const { isData, property, restrictionType, filler: target, cardinality } = other
  const type = `${action}${isData ? "Data" : "Object"}Restriction` as const
  return { type, iri, axiomType: kind, property, restrictionType, target, cardinality }
}

/** What is said about an individual: its relation to another one, or a value. */
export interface Assertion {
  readonly propertyIri: string
  readonly targetIri?: string | undefined
  readonly targetLiteral?: string | undefined
  readonly language?: string | undefined
  readonly datatype?: string | undefined
  readonly isNegative?: boolean | undefined
}

export interface NewEntity {
  readonly kind: "ObjectProperties" | "DataProperties" | "Individuals"
  readonly iri: string
  readonly label: string
}

function creationOp({ kind, iri, label }: NewEntity): MutationOp {
  if (kind === "Individuals") return { type: "createIndividual", iri, label, classIri: owlThing }
  return { type: kind === "ObjectProperties" ? "createObjectProperty" : "createDataProperty", iri, label }
}

function assertionOp(action: "add" | "delete", iri: string, assertion: Assertion): MutationOp {
  const {
    propertyIri: property,
    targetIri: target,
    targetLiteral: value = "",
    language,
    datatype,
  } = assertion
  const sign = assertion.isNegative ? "Negative" : ""
  return target
    ? { type: `${action}${sign}ObjectPropertyAssertion`, iri, property, target }
    : { type: `${action}${sign}DataPropertyAssertion`, iri, property, value, language, datatype }
}

export interface AnnotationChange {
  readonly removed?: AnnotationLiteral | undefined
  readonly added?: AnnotationLiteral | undefined
}

function annotationOps(iri: string, { removed, added }: AnnotationChange): readonly MutationOp[] {
  const keepsKind =
    removed?.property === added?.property &&
    removed?.language === added?.language &&
    removed?.datatype === added?.datatype &&
    removed?.valueType === added?.valueType
  if (removed && added && keepsKind) {
    return [{ type: "updateAnnotation", iri, ...added, oldValue: removed.value }]
  }
  return [
    ...(removed ? [{ type: "deleteAnnotation", iri, ...removed } as const] : []),
    ...(added ? [{ type: "addAnnotation", iri, ...added } as const] : []),
  ]
}
