/*
 * Builds the axiom that a request asks about. `statementOf` picks a builder from the `statements`
 * table by the entailment type and hands it the parts as getters, so a part is looked at only when
 * that builder reads it. A part that is missing, or a restriction that cannot be read, ends in a
 * `Refusal`. `isEntailmentType` checks names against the same table, so a new kind of question
 * needs its entry there.
 */
import type { EntailmentRequest, EntailmentType } from "../../protocol/routes/reasoning.ts"
import type { ClassExpression, Iri, OwlAxiom } from "../owl/axioms.ts"
import { owl } from "../owl/vocabulary.ts"
import { Refusal } from "../Refusal.ts"

/** The parts of a request; each is refused when it is asked for and missing. */
interface Parts {
  /**
   * Taken from the request as it is; the other parts go through the check in `field`.
   */
  readonly subject: Iri
  readonly target: Iri
  readonly property: Iri
  /**
   * The word for the restriction, such as "some" or "min:3", which the request carries as
   * `literalValue`.
   */
  readonly restriction: string
}

/** For each kind of question the axiom that is to be shown. */
const statements: Readonly<Record<EntailmentType, (parts: Parts) => OwlAxiom>> = {
  CLASS_ASSERTION: ({ subject, target }) => ({ type: "ClassAssertion", class: target, individual: subject }),
  SUBCLASS_OF: ({ subject, target }) => subClass(subject, target),
  // A class can have no members exactly when it is below owl:Nothing, so no target is needed.
  UNSATISFIABLE_CLASS: ({ subject }) => subClass(subject, owl("Nothing")),
  EQUIVALENT_CLASSES: ({ subject, target }) => equivalent(subject, target),
  DISJOINT_CLASSES: ({ subject, target }) => ({ type: "DisjointClasses", classes: [subject, target] }),
  // The second class of the intersection travels in the `property` part, so a request without it
  // is refused with “propertyIri” as the missing name.
  INTERSECTION_SUBCLASS_OF: ({ subject, property, target }) =>
    subClass({ type: "ObjectIntersectionOf", operands: [subject, property] }, target),
  SUBCLASS_OF_OBJECT_RESTRICTION: parts => subClass(parts.subject, restriction("Object", parts)),
  SUBCLASS_OF_DATA_RESTRICTION: parts => subClass(parts.subject, restriction("Data", parts)),
  // Built just like the plain restriction: the word in the request, not the entailment type,
  // decides between a quantifier and a cardinality.
  SUBCLASS_OF_OBJECT_CARDINALITY: parts => subClass(parts.subject, restriction("Object", parts)),
  EQUIVALENT_OBJECT_RESTRICTION: parts => equivalent(parts.subject, restriction("Object", parts)),
  EQUIVALENT_DATA_RESTRICTION: parts => equivalent(parts.subject, restriction("Data", parts)),
  SUB_OBJECT_PROPERTY_OF: ({ subject, target }) => ({
    type: "SubObjectPropertyOf",
    subProperty: subject,
    superProperty: target,
  }),
  SUB_DATA_PROPERTY_OF: ({ subject, target }) => ({
    type: "SubDataPropertyOf",
    subProperty: subject,
    superProperty: target,
  }),
  INVERSE_OBJECT_PROPERTIES: pair("InverseObjectProperties"),
  EQUIVALENT_OBJECT_PROPERTIES: pair("EquivalentObjectProperties"),
  EQUIVALENT_DATA_PROPERTIES: pair("EquivalentDataProperties"),
  DISJOINT_OBJECT_PROPERTIES: pair("DisjointObjectProperties"),
  DISJOINT_DATA_PROPERTIES: pair("DisjointDataProperties"),
  OBJECT_PROPERTY_DOMAIN: ({ subject, target }) => ({
    type: "ObjectPropertyDomain",
    property: subject,
    domain: target,
  }),
  DATA_PROPERTY_DOMAIN: ({ subject, target }) => ({
    type: "DataPropertyDomain",
    property: subject,
    domain: target,
  }),
  OBJECT_PROPERTY_RANGE: ({ subject, target }) => ({
    type: "ObjectPropertyRange",
    property: subject,
    range: target,
  }),
  DATA_PROPERTY_RANGE: ({ subject, target }) => ({
    type: "DataPropertyRange",
    property: subject,
    range: target,
  }),
  SAME_INDIVIDUAL: individuals("SameIndividual"),
  DIFFERENT_INDIVIDUALS: individuals("DifferentIndividuals"),
}

/** The axiom that a request asks about. */
export function statementOf(request: EntailmentRequest): OwlAxiom {
  const field = (name: "targetIri" | "propertyIri" | "literalValue"): string => {
    const value = request[name]
    // An empty text counts as missing, too.
    if (value) return value
    throw new Refusal("invalid", `“${name}” is missing.`)
  }
  return statements[request.entailmentType]({
    subject: request.subjectIri,
    // Has to be a getter. As a plain value it would be checked for every request, and a question
    // about an unsatisfiable class would be refused for want of a target.
    get target() {
      return field("targetIri")
    },
    get property() {
      return field("propertyIri")
    },
    get restriction() {
      return field("literalValue")
    },
  })
}

export function isEntailmentType(type: string): type is EntailmentType {
  // Looks at own keys only; with `in`, inherited names such as "toString" would pass as entailment
  // types.
  return Object.hasOwn(statements, type)
}

function subClass(subClass: ClassExpression, superClass: ClassExpression): OwlAxiom {
  return { type: "SubClassOf", subClass, superClass }
}

function equivalent(...classes: readonly ClassExpression[]): OwlAxiom {
  return { type: "EquivalentClasses", classes }
}

/**
 * Makes a builder for the table instead of an axiom; `type` is fixed when the table is set up, the
 * parts come with each request.
 */
function pair(
  type:
    | "InverseObjectProperties"
    | `${"Equivalent" | "Disjoint"}ObjectProperties`
    | `${"Equivalent" | "Disjoint"}DataProperties`,
) {
  return ({ subject, target }: Parts): OwlAxiom => ({ type, properties: [subject, target] })
}

function individuals(type: "SameIndividual" | "DifferentIndividuals") {
  return ({ subject, target }: Parts): OwlAxiom => ({ type, individuals: [subject, target] })
}

/**
 * These stand below the table whose builders need them, which works because they are read only
 * when a builder runs, after the module has loaded.
 */
const cardinalities = { min: "MinCardinality", max: "MaxCardinality", exactly: "ExactCardinality" } as const
const quantifiers = { some: "SomeValuesFrom", only: "AllValuesFrom" } as const

/** "some", "only", "min:3" … on a property with a named class or datatype. */
function restriction(
  kind: "Object" | "Data",
  { property, target: filler, restriction }: Parts,
): ClassExpression {
  // "min:3" gives the word "min" and the number "3"; "some" leaves the number undefined. "min:"
  // does not match at all, so the word is empty and the request is refused at the end.
  const [, word = "", number] = /^(\w+)(?::(\d+))?$/.exec(restriction) ?? []
  // A quantifier must come without a number and a cardinality with one, so "some:3" and a bare
  // "min" are both refused.
  if (number === undefined && (word === "some" || word === "only"))
    return { type: `${kind}${quantifiers[word]}`, property, filler }
  // The number is still text here and is compared with undefined, so "max:0" is accepted and gives
  // a cardinality of 0.
  if (number !== undefined && (word === "min" || word === "max" || word === "exactly"))
    return { type: `${kind}${cardinalities[word]}`, cardinality: Number(number), property, filler }
  throw new Refusal("invalid", `“${restriction}” is no kind of restriction.`)
}
