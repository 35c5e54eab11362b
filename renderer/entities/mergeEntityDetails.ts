/*
 * Lays the server's details over a node and returns a new object, leaving the node itself
 * untouched. Annotations and label are settled first and in the same way for each kind; the kind
 * then decides which other fields are taken over.
 */
import { readField } from "../core/readField.ts"
import { type AnnotationMap, RDFS_LABEL } from "./annotationMap.ts"
import type { EntityItem } from "./entityItem.ts"
import type { IndividualItem } from "./individualItem.ts"

type EntityDetails = {
  readonly label?: string
  readonly annotations?: AnnotationMap
} & Partial<IndividualItem>

const individualFields = [
  "types",
  "propertyAssertions",
  "sameIndividualAs",
  "differentIndividualFrom",
  "fuzzyMemberships",
] as const

/** A node with what the server's details tell of it: of a class no more than its name and annotations. */
export function mergeEntityDetails<Item extends EntityItem>(
  kind: "property" | "individual" | "class",
  node: Item,
  details: EntityDetails,
): Item {
  const annotations = details.annotations ?? node.annotations ?? {}
  // A blank label counts as none: the first usable rdfs:label comes next, then the label the node
  // already had.
  const label = details.label?.trim() ? details.label : (firstLabel(annotations) ?? node.label)
  switch (kind) {
    case "property":
      // The details are spread whole, so the node's id and the settled annotations and label must
      // follow them to win.
      return { ...node, ...details, id: node.id, annotations, label, _propertyDetailsLoaded: true }
    case "individual": {
      // An empty list counts as sent and clears the old one; only an undefined field keeps the
      // node's value.
      const sent = individualFields.filter(field => details[field] !== undefined)
      return {
        ...node,
        ...Object.fromEntries(sent.map(field => [field, details[field]])),
        annotations,
        label,
      }
    }
    case "class":
      return { ...node, annotations, label }
  }
}

/** Servers also send a label as a record that holds its text. */
function firstLabel(annotations: AnnotationMap): string | undefined {
  const held: unknown = annotations[RDFS_LABEL]
  const label: unknown = Array.isArray(held) ? held[0] : held
  const texts = [label, ...["value", "literal", "label"].map(name => readField(label, name))]
  return texts.filter(text => typeof text === "string").find(text => text.trim())
}
