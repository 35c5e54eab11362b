import type { PropertyItem as Sent } from "../../protocol/entities.ts"
import type { InferredChild } from "../../protocol/routes/reasoning.ts"
import type { EntityRecord } from "./entityRecord.ts"

export const topObjectProperty = "http://www.w3.org/2002/07/owl#topObjectProperty"
export const topDataProperty = "http://www.w3.org/2002/07/owl#topDataProperty"

export type PropertyType = Sent["type"]

/** One object, data or annotation property: of what the server tells as much as is known. */
export interface PropertyItem extends EntityRecord, Partial<Omit<Sent, keyof EntityRecord | "type">> {
  readonly type: PropertyType
  readonly children?: readonly PropertyItem[]
  readonly hasChildren?: boolean
  /** Named equivalents that a reasoner found; its trees call them so for every kind. */
  readonly equivalentClasses?: InferredChild["equivalentClasses"]
}

interface PropertyCharacteristic {
  readonly key: string
  readonly label: string
  readonly forDataProperties: boolean
}

/** In the order in which the property editor offers them. */
export const propertyCharacteristics: readonly PropertyCharacteristic[] = [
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
