import type { IndividualDetails, IndividualItem, PropertyAssertion } from "../../protocol/entities.ts"
import type { ClassExpression, Iri } from "../owl/axioms.ts"
import type { OpenOntology } from "../store/OpenOntology.ts"
import { annotationsOf } from "./annotationsOf.ts"
import { axiomId } from "./axiomId.ts"
import { findStated } from "./findStated.ts"
import { targetText } from "./propertyItem.ts"
import { namesInRows } from "./writeWithNames.ts"

const objectAssertions = ["ObjectPropertyAssertion", "NegativeObjectPropertyAssertion"] as const
const dataAssertions = ["DataPropertyAssertion", "NegativeDataPropertyAssertion"] as const

/** An individual as lists show it. */
export function individualItem(open: OpenOntology, iri: Iri): IndividualItem {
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
export function individualDetails(open: OpenOntology, iri: Iri): IndividualDetails | undefined {
  if (!open.names.kindsOf(iri).includes("NamedIndividual")) return undefined
  const sameIndividualAs = othersIn(open, "SameIndividual", iri)
  const differentIndividualFrom = othersIn(open, "DifferentIndividuals", iri)
  const item = individualItem(open, iri)
  return {
    ...item,
    ...annotationsOf(open, iri),
    propertyAssertions: assertionsOf(open, iri),
    sameIndividualAs,
    differentIndividualFrom,
    fuzzyMemberships: [],
    names: { ...item.names, ...namesInRows(open, [...sameIndividualAs, ...differentIndividualFrom]) },
  }
}

function typesOf(open: OpenOntology, iri: Iri): ClassExpression[] {
  return findStated(open, "ClassAssertion", "individual", iri).map(({ axiom }) => axiom.class)
}

function assertionsOf(open: OpenOntology, iri: Iri): PropertyAssertion[] {
  const toIndividuals = objectAssertions
    .flatMap(type => findStated(open, type, "subject", iri))
    .map(({ axiom }) => ({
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
    }))
  const toValues = dataAssertions
    .flatMap(type => findStated(open, type, "subject", iri))
    .map(({ axiom }) => ({
      id: axiomId(axiom),
      propertyIri: axiom.property,
      propertyLabel: open.names.distinct(axiom.property),
      isObjectProperty: false,
      targetLiteral: axiom.value.value,
      ...(axiom.value.language && { language: axiom.value.language }),
      ...(axiom.value.datatype && { datatype: axiom.value.datatype }),
      isNegative: axiom.type === "NegativeDataPropertyAssertion",
      isInferred: false,
    }))
  return [...toIndividuals, ...toValues]
}

function othersIn(open: OpenOntology, type: "SameIndividual" | "DifferentIndividuals", iri: Iri): Iri[] {
  const members = findStated(open, type, "individuals", iri).flatMap(({ axiom }) => axiom.individuals)
  return [...new Set(members)].filter(member => member !== iri)
}
