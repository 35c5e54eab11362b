/*
 * Chooses an icon for an axiom by testing from the most specific hint to the vaguest, so the order
 * of the checks matters.
 */
import { type AxiomEntry, isDataProperty } from "../ontology/classItem.ts"
import type { EntityMark } from "../ui/EntityTypeIcon.tsx"
import type { KnownProperties } from "./manchesterPieces.ts"

/** The mark of an axiom's row: what the axiom is mainly about. */
export function axiomEntityType(
  axiom: AxiomEntry,
  { properties, dataProperties }: KnownProperties,
): EntityMark {
  if (axiom.type === "Instance") return "individual"
  if (axiom.type === "HasKey" && axiom.properties) {
    const isData = (iri: string) => dataProperties.some(({ id }) => id === iri)
    const isObject = (iri: string) => properties.some(({ id }) => id === iri)
    const hasData = axiom.properties.some(isData)
    // One data property beside an unknown one is already "mixed"; without a data property the key
    // counts as "objectProperty".
    if (hasData && axiom.properties.some(iri => isObject(iri) || !isData(iri))) return "mixed"
    return hasData ? "dataProperty" : "objectProperty"
  }
  if (axiom.propertyIri) {
    return isDataProperty(axiom.propertyIri, dataProperties) ? "dataProperty" : "objectProperty"
  }
  // Only the text is left to go by here.
  return /xsd:|XMLSchema/.test(axiom.definition ?? "") ? "datatype" : "class"
}
