import type { IndividualDetails, IndividualItem, PropertyAssertion } from "../../protocol/entities.ts"
import type { ClassExpression, Iri, ObjectPropertyExpression } from "../owl/axioms.ts"
import type { OpenOntology } from "../store/OpenOntology.ts"
import { annotationsOf } from "./annotationsOf.ts"
import { axiomId } from "./axiomId.ts"
import { findStated } from "./findStated.ts"
import { KeptInferences } from "./KeptInferences.ts"
import { targetText } from "./propertyItem.ts"
import { namesInRows } from "./writeWithNames.ts"

export const objectAssertions = ["ObjectPropertyAssertion", "NegativeObjectPropertyAssertion"] as const
export const dataAssertions = ["DataPropertyAssertion", "NegativeDataPropertyAssertion"] as const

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
  return [...toIndividuals, ...toValues, ...inferredAssertions(open, iri)]
}

/** What holds as well because a property lies below another one or has an inverse, once a classification has ended. */
function inferredAssertions(open: OpenOntology, iri: Iri) {
  const inferences = new KeptInferences(open)
  if (!inferences.areKnown) return []
  const withSupers = (properties: readonly ObjectPropertyExpression[]) =>
    properties.filter(isName).flatMap(property => [property, ...inferences.superPropertiesOf(property)])
  const outgoing = findStated(open, "ObjectPropertyAssertion", "subject", iri).map(({ axiom }) => axiom)
  const incoming = findStated(open, "ObjectPropertyAssertion", "target", iri).map(({ axiom }) => axiom)
  const related = [
    ...outgoing.map(({ property, target }) => ({ target, properties: withSupers([property]) })),
    ...incoming.map(({ property, subject }) => ({
      target: subject,
      properties: withSupers(withSupers([property]).flatMap(each => inverses(open, each))),
    })),
  ]
  const known = new Set(outgoing.map(axiomId))
  return related.flatMap(({ target, properties }) =>
    properties.flatMap(property => {
      const id = axiomId({ type: "ObjectPropertyAssertion", property, subject: iri, target })
      if (known.has(id)) return []
      known.add(id)
      return {
        id,
        propertyIri: property,
        propertyLabel: open.names.label(property),
        isObjectProperty: true,
        targetIri: target,
        targetLabel: open.names.label(target),
        isNegative: false,
        isInferred: true,
      }
    }),
  )
}

function inverses(open: OpenOntology, property: ObjectPropertyExpression): ObjectPropertyExpression[] {
  if (!isName(property)) return [property.property]
  const stated = findStated(open, "InverseObjectProperties", "properties", property)
  const others = stated.flatMap(({ axiom }) => axiom.properties).filter(other => other !== property)
  const isSymmetric = findStated(open, "SymmetricObjectProperty", "property", property).length > 0
  return isSymmetric ? [property, ...others] : others
}

function isName(property: ObjectPropertyExpression): property is Iri {
  return typeof property === "string"
}

function othersIn(open: OpenOntology, type: "SameIndividual" | "DifferentIndividuals", iri: Iri): Iri[] {
  const members = findStated(open, type, "individuals", iri).flatMap(({ axiom }) => axiom.individuals)
  return [...new Set(members)].filter(member => member !== iri)
}
