/*
 * Builds the editor record of a property from stated axioms, and writes the texts by which its
 * rows are called. The kind of property decides which relations and characteristics are looked up.
 * Every expression met on the way is collected, so that the names in the rows can be looked up
 * together at the end.
 */
import type { PropertyItem } from "../../protocol/entities.ts"
import { characteristics } from "../../protocol/expressionNames.ts"
import type { AxiomOf, Iri, ObjectPropertyCharacteristic, ObjectPropertyExpression } from "../owl/axioms.ts"
import { offeredAnnotationProperties } from "../owl/vocabulary.ts"
import type { NamedOntology } from "../store/NamedOntology.ts"
import { annotationsOf } from "./annotationsOf.ts"
import { findStated } from "./findStated.ts"
import {
  type PropertyKind,
  type PropertyRelationName,
  propertyKindOf,
  propertyRelations,
  type RelationTarget,
} from "./propertyRelations.ts"
import { datatypeOfValues } from "./propertyValues.ts"
import { namesInRows } from "./writeWithNames.ts"

/** Undefined for what is no property. */
export function propertyItem(
  open: NamedOntology,
  iri: Iri,
  kind = propertyKindOf(open.names.kindsOf(iri)) ??
    (offeredAnnotationProperties.includes(iri) ? "AnnotationProperty" : undefined),
): PropertyItem | undefined {
  // The default kind comes from how the IRI is used, and an offered annotation property counts
  // even when no such use is found.
  if (!kind) return undefined
  // Filled as a side effect of each call to targets. The names in the record below have to stay
  // after those calls, or they would miss rows.
  const rows: RelationTarget[] = []
  const targets = (relation: PropertyRelationName) => {
    // Not every kind has every relation. A data property has no inverse, for example, so the
    // lookup gives undefined and the list is empty.
    const stated = (propertyRelations[relation][kind]?.stated(open, iri) ?? []).map(({ target }) => target)
    rows.push(...stated)
    return [...new Set(stated.map(target => targetText(open, target)))]
  }
  const chains =
    kind === "ObjectProperty"
      ? findStated(open, "SubPropertyChainOf", "superProperty", iri).map(({ axiom }) => axiom)
      : []
  // Chains do not pass through targets, so their links are added by hand.
  rows.push(...chains.flatMap(({ chain }) => chain))
  const valueDatatype = kind === "DataProperty" ? datatypeOfValues(open, iri) : undefined
  return {
    id: iri,
    label: open.names.label(iri),
    type: kind === "DataProperty" ? "DatatypeProperty" : kind,
    ...annotationsOf(open, iri),
    characteristics: characteristicsOf(open, iri, kind),
    domains: targets("domain"),
    ranges: targets("range"),
    ...(valueDatatype !== undefined && { valueDatatype }),
    superProperties: targets("subProperty"),
    inverseProperties: targets("inverse"),
    equivalentProperties: targets("equivalent"),
    disjointProperties: targets("disjoint"),
    propertyChains: chains.map(chainText),
    names: namesInRows(open, rows),
  }
}

/** How a row of the property editor is called: an IRI, "inverse({IRI})" or the expression. */
export function targetText(open: NamedOntology, target: RelationTarget): string {
  // An inverse is written with the IRI and not with a label, so the text does not change when
  // labels do.
  if (typeof target === "string") return target
  return target.type === "ObjectInverseOf" ? `inverse(${target.property})` : open.names.expression(target)
}

/**
 * Writes the links in order, since a chain means something else when turned round. A chain of p
 * and the inverse of q gives "p o inverse(q)".
 */
export function chainText({ chain }: AxiomOf<"SubPropertyChainOf">): string {
  const link = (property: ObjectPropertyExpression) =>
    typeof property === "string" ? property : `inverse(${property.property})`
  return chain.map(link).join(" o ")
}

/**
 * Annotation properties have none, and for data properties only "Functional" is looked up.
 */
function characteristicsOf(open: NamedOntology, iri: Iri, kind: PropertyKind): string[] {
  if (kind === "AnnotationProperty") return []
  if (kind === "DataProperty")
    return findStated(open, "FunctionalDataProperty", "property", iri).length > 0 ? ["Functional"] : []
  // Filtering the shared list keeps its order. "Functional", for example, is looked up as
  // FunctionalObjectProperty.
  return characteristics.filter(name => {
    const type: ObjectPropertyCharacteristic = `${name}ObjectProperty`
    return findStated(open, type, "property", iri).length > 0
  })
}
