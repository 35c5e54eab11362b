/*
 * Builds the list row and the editor record of an individual out of what the ontology and its
 * imports state, and adds what a reasoner found. The editor record starts from the list row and
 * overwrites or widens parts of it. Stated and inferred assertions become rows of the same shape.
 * They are matched by axiom id, so both paths have to take their ids from axiomId.
 */
import type { IndividualDetails, IndividualItem, PropertyAssertion } from "../../protocol/entities.ts"
import type { AxiomOf, ClassExpression, Iri } from "../owl/axioms.ts"
import type { Relations } from "../reasoning/ReasoningEngine.ts"
import type { OpenOntology } from "../store/OpenOntology.ts"
import { annotationsOf } from "./annotationsOf.ts"
import { axiomId } from "./axiomId.ts"
import { findStated } from "./findStated.ts"
import { targetText } from "./propertyItem.ts"
import { namesInRows } from "./writeWithNames.ts"

/**
 * Each pair has the positive type first, which makes the positive rows of an individual come
 * before the negative ones.
 */
export const objectAssertions = ["ObjectPropertyAssertion", "NegativeObjectPropertyAssertion"] as const
export const dataAssertions = ["DataPropertyAssertion", "NegativeDataPropertyAssertion"] as const

/** An individual as lists show it. */
export function individualItem(open: OpenOntology, iri: Iri): IndividualItem {
  // Kept as expressions, because names are collected from those, while the record itself holds
  // texts. Two assertions can lead to the same text, so the texts go through a Set.
  const types = typesOf(open, iri)
  return {
    id: iri,
    iri,
    label: open.names.label(iri),
    types: [...new Set(types.map(type => targetText(open, type)))],
    annotations: annotationsOf(open, iri).annotations,
    names: namesInRows(open, types),
  }
}

/** An individual as its editor shows it; undefined for what is none. */
export function individualDetails(
  open: OpenOntology,
  iri: Iri,
  inferred: Relations = { toIndividuals: [], toValues: [] },
): IndividualDetails | undefined {
  // One IRI can be of several kinds at once, so being a class as well does not rule it out here.
  if (!open.names.kindsOf(iri).includes("NamedIndividual")) return undefined
  const sameIndividualAs = othersIn(open, "SameIndividual", iri)
  const differentIndividualFrom = othersIn(open, "DifferentIndividuals", iri)
  const item = individualItem(open, iri)
  // The order of the spreads matters: later keys replace those of the list row. The names are
  // therefore merged by hand at the end, or the names of the types would be lost to those of the
  // same and different individuals.
  return {
    ...item,
    ...annotationsOf(open, iri),
    propertyAssertions: [...assertionsOf(open, iri), ...inferredAssertions(open, iri, inferred)],
    sameIndividualAs,
    differentIndividualFrom,
    fuzzyMemberships: [],
    names: { ...item.names, ...namesInRows(open, [...sameIndividualAs, ...differentIndividualFrom]) },
  }
}

/**
 * The result may hold anonymous class expressions beside IRIs, and the same class twice.
 */
function typesOf(open: OpenOntology, iri: Iri): ClassExpression[] {
  return findStated(open, "ClassAssertion", "individual", iri).map(({ axiom }) => axiom.class)
}

/**
 * Axioms that an import repeats have already been dropped by findStated, so what the ontology
 * states itself gives one row.
 */
function assertionsOf(open: OpenOntology, iri: Iri): PropertyAssertion[] {
  // The property may be an inverse. It then has no IRI of its own: propertyIri holds
  // "inverse({IRI})" and the label is the written expression. An axiom without annotations gets
  // undefined instead of false, which JSON leaves out.
  const toIndividuals = objectAssertions
    .flatMap(type => findStated(open, type, "subject", iri))
    .map(
      ({ axiom }): PropertyAssertion => ({
        id: axiomId(axiom),
        propertyIri: targetText(open, axiom.property),
        propertyLabel:
          typeof axiom.property === "string"
            ? open.names.distinct(axiom.property)
            : open.names.expression(axiom.property),
        isObjectProperty: true,
        targetIri: axiom.target,
        targetLabel: open.names.distinct(axiom.target),
        isNegative: axiom.type === "NegativeObjectPropertyAssertion",
        isInferred: false,
        isAnnotated: Boolean(axiom.annotations?.length) || undefined,
      }),
    )
  // Here the property is a plain IRI. An empty language or datatype turns into undefined, so such
  // a row has no value for it.
  const toValues = dataAssertions
    .flatMap(type => findStated(open, type, "subject", iri))
    .map(
      ({ axiom }): PropertyAssertion => ({
        id: axiomId(axiom),
        propertyIri: axiom.property,
        propertyLabel: open.names.distinct(axiom.property),
        isObjectProperty: false,
        targetLiteral: axiom.value.value,
        language: axiom.value.language || undefined,
        datatype: axiom.value.datatype || undefined,
        isNegative: axiom.type === "NegativeDataPropertyAssertion",
        isInferred: false,
        isAnnotated: Boolean(axiom.annotations?.length) || undefined,
      }),
    )
  return [...toIndividuals, ...toValues]
}

/** What holds beside the stated assertions. */
function inferredAssertions(
  open: OpenOntology,
  iri: Iri,
  { toIndividuals, toValues }: Relations,
): PropertyAssertion[] {
  // Wraps an inferred relation as a whole axiom, since an id can be had only from an axiom and has
  // to be comparable with the stated ones.
  const rowOf = (axiom: AxiomOf<"ObjectPropertyAssertion" | "DataPropertyAssertion">) => ({
    id: axiomId(axiom),
    isNegative: false,
    isInferred: true,
  })
  // The negative types are left out because inferred rows are made as positive axioms only.
  const stated = new Set(
    [
      ...findStated(open, "ObjectPropertyAssertion", "subject", iri),
      ...findStated(open, "DataPropertyAssertion", "subject", iri),
    ].map(({ axiom }) => axiomId(axiom)),
  )
  const related = toIndividuals.map(
    ({ property, target }): PropertyAssertion => ({
      ...rowOf({ type: "ObjectPropertyAssertion", property, subject: iri, target }),
      propertyIri: property,
      propertyLabel: open.names.distinct(property),
      isObjectProperty: true,
      targetIri: target,
      targetLabel: open.names.distinct(target),
    }),
  )
  const described = toValues.map(
    ({ property, value }): PropertyAssertion => ({
      ...rowOf({ type: "DataPropertyAssertion", property, subject: iri, value }),
      propertyIri: property,
      propertyLabel: open.names.distinct(property),
      isObjectProperty: false,
      targetLiteral: value.value,
      language: value.language || undefined,
      datatype: value.datatype || undefined,
    }),
  )
  // What is both stated and inferred stays a stated row, and no id is shown twice for that reason.
  return [...related, ...described].filter(({ id }) => !stated.has(id))
}

/**
 * Everybody who shares an axiom of this type with the individual, once each. For a, the axioms {a,
 * b, c} and {a, b} give a, b, c, a, b, which leaves b and c.
 */
function othersIn(open: OpenOntology, type: "SameIndividual" | "DifferentIndividuals", iri: Iri): Iri[] {
  const members = findStated(open, type, "individuals", iri).flatMap(({ axiom }) => axiom.individuals)
  return [...new Set(members)].filter(member => member !== iri)
}
