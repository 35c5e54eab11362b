import type { TextNames } from "./classItem.ts"
import type { EntityRecord } from "./entityRecord.ts"

export const TOP_OBJECT_PROPERTY = "http://www.w3.org/2002/07/owl#topObjectProperty"
export const TOP_DATA_PROPERTY = "http://www.w3.org/2002/07/owl#topDataProperty"

export type PropertyType = "ObjectProperty" | "DatatypeProperty" | "AnnotationProperty"

/** One object, data or annotation property. */
export interface PropertyItem extends EntityRecord {
  readonly type: PropertyType
  readonly characteristics?: readonly string[]
  /** Class IRIs or class expressions. */
  readonly domains?: readonly string[]
  /** Class or datatype IRIs, class expressions or prefixed datatype names. */
  readonly ranges?: readonly string[]
  /** IRIs here and in the next three lists may also read `inverse(IRI)`. */
  readonly superProperties?: readonly string[]
  readonly inverseProperties?: readonly string[]
  readonly equivalentProperties?: readonly string[]
  readonly disjointProperties?: readonly string[]
  /** The IRIs of each chain in order, joined by " o ". */
  readonly propertyChains?: readonly string[]
  readonly names?: TextNames
  readonly children?: readonly PropertyItem[]
  readonly hasChildren?: boolean
}

interface PropertyCharacteristic {
  readonly key: string
  readonly label: string
  readonly forDataProperties: boolean
}

/** In the order in which the property editor offers them. */
export const PROPERTY_CHARACTERISTICS: readonly PropertyCharacteristic[] = [
  { key: "Functional", label: "Functional", forDataProperties: true },
  { key: "InverseFunctional", label: "Inverse functional", forDataProperties: false },
  { key: "Transitive", label: "Transitive", forDataProperties: false },
  { key: "Symmetric", label: "Symmetric", forDataProperties: false },
  { key: "Asymmetric", label: "Asymmetric", forDataProperties: false },
  { key: "Reflexive", label: "Reflexive", forDataProperties: false },
  { key: "Irreflexive", label: "Irreflexive", forDataProperties: false },
]

/** The OWL class that stands for a characteristic, as edits name it. */
export function characteristicIri(key: string): string {
  return `http://www.w3.org/2002/07/owl#${key}Property`
}
