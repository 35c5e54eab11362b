/*
 * Offers one method per operation type, each of which turns its arguments into a single operation
 * and hands it to `applyMutations` through `edit`. Types that take the same arguments share one
 * function through `methods`, and the closing `satisfies` makes the compiler demand an entry for
 * every operation type. The operation's fields are reused between types: `value` holds the old
 * target in `updateSubClassOf`, the definition in `deleteSubClassOf` and the chain in
 * `addPropertyChain`. Lists of members travel as one text, so `["A", "B"]` is sent as `A,B`.
 */
import type { MutationOp, MutationOpType } from "../../protocol/mutations.ts"
import { applyMutations } from "./applyMutations.ts"

/** Who edits, as the caller knows it; the signed-in session's own id wins. */
export type Editor = [userId?: string | null, username?: string | null]

/**
 * The literal's tags follow the editor by position, so a caller that gives a language has to fill
 * both editor places first, with null or undefined where it knows nothing.
 */
type LiteralEditor = [...editor: Editor, language?: string, datatype?: string]

/** A restriction that stands as a property's domain or range. */
export interface DomainRestriction {
  /**
   * The property that the restriction speaks about. The one whose domain or range is edited is the
   * method's `iri` argument.
   */
  readonly propertyIri: string
  readonly restrictionType: string
  /**
   * Sent as the operation's `target`; the method's own `target` argument is ignored when a
   * restriction is given.
   */
  readonly fillerIri: string
  readonly cardinality?: number | string
  /**
   * Left out, it counts as false and the axiom is sent as an `ObjectRestriction`.
   */
  readonly isDataProperty?: boolean
}

/**
 * Makes a batch of one, so each call is applied on its own; edits that must succeed or fail
 * together need one call of `applyMutations` with several operations. Methods that take no editor
 * leave out the last argument, and the empty default then passes both of its parts on as
 * undefined.
 */
function edit(projectId: string, op: MutationOp, [userId, username]: Editor = []): Promise<void> {
  return applyMutations(projectId, [op], undefined, userId, username)
}

/** The same method for each of several operation types. */
function methods<Type extends MutationOpType, Method>(
  types: readonly Type[],
  method: (type: Type) => Method,
): Record<Type, Method> {
  // `Object.fromEntries` forgets which keys it was given, so the cast restores them. It holds
  // because each listed type yields exactly one entry: `["createDatatype", "updateClassLabel"]`
  // gives an object with those two methods, each closed over its own `type`.
  return Object.fromEntries(types.map(type => [type, method(type)])) as Record<Type, Method>
}

/** One method for every operation type, which sends one operation of its own name. */
export const entityEdits = {
  ...methods(
    ["createClass", "createObjectProperty", "createDataProperty", "createAnnotationProperty"],
    type =>
      (projectId: string, iri: string, label: string, parent?: string, ...editor: Editor) =>
        edit(projectId, { type, iri, label, parent }, editor),
  ),
  ...methods(
    ["createDatatype", "updateClassLabel"],
    type =>
      (projectId: string, iri: string, label: string, ...editor: Editor) =>
        edit(projectId, { type, iri, label }, editor),
  ),
  // Takes no editor, unlike the other creating methods, so a user id passed after the class would
  // not compile.
  createIndividual: (projectId: string, iri: string, label: string, classIri: string) =>
    edit(projectId, { type: "createIndividual", iri, label, classIri }),

  // The label comes after the editor here, while the creating methods take it before. The rest
  // tuple is therefore taken apart, and only its first two parts go on as the editor.
  deleteClass: (
    projectId: string,
    iri: string,
    ...[userId, username, label]: [...editor: Editor, label?: string]
  ) => edit(projectId, { type: "deleteClass", iri, label }, [userId, username]),
  ...methods(
    [
      "deleteIndividual",
      "deleteObjectProperty",
      "deleteDataProperty",
      "deleteAnnotationProperty",
      "deleteDatatype",
    ],
    type =>
      (projectId: string, iri: string, ...editor: Editor) =>
        edit(projectId, { type, iri }, editor),
  ),

  ...methods(
    [
      "addAnnotation",
      "deleteAnnotation",
      "addDataPropertyAssertion",
      "deleteDataPropertyAssertion",
      "addNegativeDataPropertyAssertion",
      "deleteNegativeDataPropertyAssertion",
    ],
    type =>
      (
        projectId: string,
        iri: string,
        property: string,
        value: string,
        ...[userId, username, language, datatype]: LiteralEditor
      ) =>
        edit(projectId, { type, iri, property, value, language, datatype }, [userId, username]),
  ),
  // The new value stands before the editor and the old one after it, and both are plain strings,
  // so the compiler does not notice when they are swapped. With `"new", null, null, "old", "en"`
  // after the property, the operation carries value `new`, oldValue `old` and language `en`.
  updateAnnotation(
    projectId: string,
    iri: string,
    property: string,
    value: string,
    ...[userId, username, oldValue, language, datatype]: [
      ...editor: Editor,
      oldValue?: string,
      language?: string,
      datatype?: string,
    ]
  ) {
    // Without `as const` the type of `type` would widen to string, which `edit` does not accept as
    // an operation type.
    const op = { type: "updateAnnotation", iri, property, value, oldValue, language, datatype } as const
    return edit(projectId, op, [userId, username])
  },

  ...methods(
    [
      "addSubClassOf",
      "addEquivalentClass",
      "addDisjointWith",
      "deleteDisjointWith",
      "deleteFromAllDisjointClasses",
      "deletePropertyDomain",
      "deletePropertyRange",
      "addSubPropertyOf",
      "deleteSubPropertyOf",
      "addInverseProperty",
      "deleteInverseProperty",
      "addDisjointProperty",
      "deleteDisjointProperty",
      "addEquivalentProperty",
      "deleteEquivalentProperty",
      "addCharacteristic",
      "deleteCharacteristic",
      "addSameIndividual",
      "deleteSameIndividual",
      "addDifferentIndividual",
      "deleteDifferentIndividual",
      "deleteDisjointUnion",
      "deleteHasKey",
    ],
    type =>
      (projectId: string, iri: string, target: string, ...editor: Editor) =>
        edit(projectId, { type, iri, target }, editor),
  ),
  ...methods(
    ["deleteSubClassOf", "deleteEquivalentClass"],
    type =>
      (
        projectId: string,
        iri: string,
        target: string,
        ...[userId, username, definition]: [...editor: Editor, definition?: string]
      ) =>
        edit(projectId, { type, iri, target, value: definition }, [userId, username]),
  ),
  ...methods(
    ["updateSubClassOf", "updateEquivalentClass", "updateDisjointWith"],
    type =>
      (projectId: string, iri: string, oldTarget: string, newTarget: string, ...editor: Editor) =>
        edit(projectId, { type, iri, value: oldTarget, target: newTarget }, editor),
  ),

  ...methods(
    ["addPropertyDomain", "addPropertyRange"],
    type =>
      (
        projectId: string,
        iri: string,
        target: string,
        ...[userId, username, restriction]: [...editor: Editor, restriction?: DomainRestriction]
      ) =>
        edit(
          projectId,
          restriction
            ? {
                type,
                iri,
                property: restriction.propertyIri,
                restrictionType: restriction.restrictionType,
                target: restriction.fillerIri,
                cardinality: restriction.cardinality,
                axiomType: restriction.isDataProperty ? "DataRestriction" : "ObjectRestriction",
              }
            : { type, iri, target },
          [userId, username],
        ),
  ),
  ...methods(
    ["addPropertyChain", "deletePropertyChain"],
    type =>
      (projectId: string, iri: string, chain: string, ...editor: Editor) =>
        edit(projectId, { type, iri, value: chain }, editor),
  ),
  ...methods(
    [
      "addObjectPropertyAssertion",
      "deleteObjectPropertyAssertion",
      "addNegativeObjectPropertyAssertion",
      "deleteNegativeObjectPropertyAssertion",
    ],
    type =>
      (projectId: string, iri: string, property: string, target: string, ...editor: Editor) =>
        edit(projectId, { type, iri, property, target }, editor),
  ),
  ...methods(
    ["addClassAssertion", "removeClassAssertion"],
    type => (projectId: string, iri: string, classIri: string) => edit(projectId, { type, iri, classIri }),
  ),

  ...methods(
    ["addDisjointUnion", "addHasKey", "addGCAIntersection", "addGCAUnion"],
    type => (projectId: string, iri: string, members: readonly string[]) =>
      edit(projectId, { type, iri, value: members.join(",") }),
  ),
  ...methods(
    ["addIntersection", "addUnion"],
    type => (projectId: string, iri: string, members: readonly string[], axiomType: string) =>
      edit(projectId, { type, iri, value: members.join(","), axiomType }),
  ),
  ...methods(
    ["addObjectRestriction", "addDataRestriction", "deleteObjectRestriction", "deleteDataRestriction"],
    type =>
      (
        projectId: string,
        iri: string,
        axiomType: string,
        property: string,
        restrictionType: string,
        target: string,
        cardinality?: number | string,
        ...editor: Editor
      ) =>
        edit(projectId, { type, iri, axiomType, property, restrictionType, target, cardinality }, editor),
  ),
  // The class is sent twice, as the edited entity and as `classIri`.
  addAxiom: (projectId: string, iri: string, value: string, target: string) =>
    edit(projectId, { type: "addAxiom", iri, classIri: iri, target, value }),
  // An axiom is found by its id, which travels in the `iri` field although it names no entity; the
  // definition goes into `value`.
  deleteAxiom: (projectId: string, axiomId: string, ancestorIri?: string, definition?: string) =>
    edit(projectId, { type: "deleteAxiom", iri: axiomId, ancestorIri, value: definition }),
} satisfies Record<MutationOpType, unknown>
