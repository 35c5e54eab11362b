type Operation<Type extends string, Fields = unknown> = {
  readonly type: Type
  /** The entity that is edited; for `deleteAxiom` the axiom's id. */
  readonly iri: string
} & Readonly<Fields>

/** How a literal is marked; without both it is plain text. */
interface LiteralKind {
  language?: string
  datatype?: string
  /** Keeps a text of the datatype `xsd:anyURI` from becoming an IRI. */
  valueType?: "literal"
}

/** A restriction on one property, as the class editor builds it. */
interface Restriction {
  axiomType: string
  property: string
  restrictionType: string
  /** The filler: a class, datatype, individual or literal. */
  target: string
  cardinality?: number | string
}

/** One typed edit of an ontology: its type decides the other fields. Lists are IRIs joined by ",". */
export type MutationOp =
  | Operation<
      "createClass" | "createObjectProperty" | "createDataProperty" | "createAnnotationProperty",
      { label: string; parent?: string }
    >
  | Operation<"createDatatype" | "updateClassLabel", { label: string }>
  | Operation<"createIndividual", { label: string; classIri: string }>
  | Operation<"deleteClass", { label?: string }>
  | Operation<
      | "deleteIndividual"
      | "deleteObjectProperty"
      | "deleteDataProperty"
      | "deleteAnnotationProperty"
      | "deleteDatatype"
    >
  | Operation<"addAnnotation" | "deleteAnnotation", LiteralKind & { property: string; value: string }>
  | Operation<"updateAnnotation", LiteralKind & { property: string; value: string; oldValue?: string }>
  | Operation<TargetOperation, { target: string }>
  /** `value` is the definition of the axiom to remove. */
  | Operation<"deleteSubClassOf" | "deleteEquivalentClass", { target: string; value?: string }>
  /** `value` is the old class, `target` the new one. */
  | Operation<
      "updateSubClassOf" | "updateEquivalentClass" | "updateDisjointWith",
      { value: string; target: string }
    >
  | Operation<"addPropertyDomain" | "addPropertyRange", Partial<Restriction> & { target: string }>
  | Operation<"addPropertyChain" | "deletePropertyChain", { value: string }>
  | Operation<"addClassAssertion" | "removeClassAssertion", { classIri: string }>
  | Operation<
      | "addObjectPropertyAssertion"
      | "deleteObjectPropertyAssertion"
      | "addNegativeObjectPropertyAssertion"
      | "deleteNegativeObjectPropertyAssertion",
      { property: string; target: string }
    >
  | Operation<
      | "addDataPropertyAssertion"
      | "deleteDataPropertyAssertion"
      | "addNegativeDataPropertyAssertion"
      | "deleteNegativeDataPropertyAssertion",
      LiteralKind & { property: string; value: string }
    >
  | Operation<"addDisjointUnion" | "addHasKey" | "addGCAIntersection" | "addGCAUnion", { value: string }>
  | Operation<"addIntersection" | "addUnion", { value: string; axiomType: string }>
  | Operation<"addAxiom", { classIri: string; target: string; value: string }>
  | Operation<"deleteAxiom", { ancestorIri?: string; value?: string }>
  | Operation<
      "addObjectRestriction" | "addDataRestriction" | "deleteObjectRestriction" | "deleteDataRestriction",
      Restriction
    >

/** The operations that relate the edited entity to one other. */
export type TargetOperation =
  | "addSubClassOf"
  | "addEquivalentClass"
  | "addDisjointWith"
  | "deleteDisjointWith"
  | "deleteFromAllDisjointClasses"
  | "deletePropertyDomain"
  | "deletePropertyRange"
  | "addSubPropertyOf"
  | "deleteSubPropertyOf"
  | "addInverseProperty"
  | "deleteInverseProperty"
  | "addDisjointProperty"
  | "deleteDisjointProperty"
  | "addEquivalentProperty"
  | "deleteEquivalentProperty"
  | "addCharacteristic"
  | "deleteCharacteristic"
  | "addSameIndividual"
  | "deleteSameIndividual"
  | "addDifferentIndividual"
  | "deleteDifferentIndividual"
  | "deleteDisjointUnion"
  | "deleteHasKey"

export type MutationOpType = MutationOp["type"]

/** One edit request: applied as a whole or not at all, and undone in one step. */
export interface MutationBatch {
  readonly ops: readonly MutationOp[]
  readonly userId: string
  readonly username: string
  readonly sessionId: string
}
