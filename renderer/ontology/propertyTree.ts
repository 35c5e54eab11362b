import { expandPrefixedName, shortIriName } from "../core/iriNames.ts"
import { listIn } from "../core/serverAnswers.ts"
import { annotationValues, rdfsComment, rdfsLabel } from "./annotationMap.ts"
import { type PropertyItem, topDataProperty, topObjectProperty } from "./propertyItem.ts"

/** The property trees, built from the flat lists in which the server sends properties. */

const topProperties = {
  ObjectProperty: { id: topObjectProperty, label: "owl:topObjectProperty" },
  DatatypeProperty: { id: topDataProperty, label: "owl:topDataProperty" },
} as const

/** Both lists and both trees of an answer with object and data properties. */
export function buildPropertyHierarchies(answer: unknown) {
  const properties = listIn(answer, "properties") ?? []
  const objectProperties = properties.filter(({ type }) => type === "ObjectProperty")
  const dataProperties = properties.filter(({ type }) => type === "DatatypeProperty")
  return {
    objectProperties,
    objectPropertyHierarchy: treeUnderTop(objectProperties, "ObjectProperty"),
    dataProperties,
    dataPropertyHierarchy: treeUnderTop(dataProperties, "DatatypeProperty"),
  }
}

function treeUnderTop(
  properties: readonly PropertyItem[],
  type: keyof typeof topProperties,
): readonly PropertyItem[] {
  const top = topProperties[type]
  const children = placeProperties(properties, top.id)
  return [{ ...top, type, annotations: {}, children, hasChildren: children.length > 0 }]
}

/** Annotation properties have no common top: those without a listed super-property are the roots. */
export function buildAnnotationPropertyTree(properties: readonly PropertyItem[]): readonly PropertyItem[] {
  return placeProperties(properties.map(property => ({ ...property, type: "AnnotationProperty" })))
}

/**
 * Puts every property under each of its super-properties in the list; those left over come to the top.
 * Super-properties may form a circle: a property never goes below one of its own descendants.
 */
function placeProperties(properties: readonly PropertyItem[], topIri?: string): readonly PropertyItem[] {
  const known = new Set(properties.map(({ id }) => id))
  const parentsOf = new Map<string, readonly string[]>()
  const childrenOf = new Map<string, PropertyItem[]>()
  const tops: PropertyItem[] = []

  const isAbove = (iri: string, descendant: string): boolean => {
    const above = new Set([descendant])
    for (const next of above) for (const parent of parentsOf.get(next) ?? []) above.add(parent)
    return above.has(iri)
  }

  for (const property of properties) {
    const supers = new Set(property.superProperties)
    const parents = [...supers].filter(parent => known.has(parent) && !isAbove(property.id, parent))
    parentsOf.set(property.id, parents)
    for (const parent of parents) {
      const siblings = childrenOf.get(parent)
      if (siblings) siblings.push(property)
      else childrenOf.set(parent, [property])
    }
    if (parents.length === 0 || (topIri && supers.has(topIri))) tops.push(property)
  }

  const built = new Map<string, PropertyItem>()
  const nodeFor = (property: PropertyItem): PropertyItem => {
    let node = built.get(property.id)
    if (!node) {
      const children = (childrenOf.get(property.id) ?? []).map(nodeFor)
      node = { ...property, children, hasChildren: children.length > 0 }
      built.set(property.id, node)
    }
    return node
  }
  return tops.map(nodeFor)
}

/** The annotation properties that every ontology can use without declaring them. */
export const builtinOntologyAnnotationProperties: readonly PropertyItem[] = [
  "dc:description",
  "dc:title",
  "owl:backwardCompatibleWith",
  "owl:deprecated",
  "owl:incompatibleWith",
  "owl:priorVersion",
  "owl:versionInfo",
  "rdfs:comment",
  "rdfs:isDefinedBy",
  "rdfs:label",
  "rdfs:seeAlso",
].map(label => ({ id: expandPrefixedName(label), label, type: "AnnotationProperty" }))

/** An annotation property as a server may send it. */
interface AnnotationPropertyRecord extends Partial<PropertyItem> {
  readonly description?: string
}

export function normalizeAnnotationProperty(record: AnnotationPropertyRecord): PropertyItem | null {
  const id = record.id || record.iri
  if (!id) return null
  const annotations = { ...record.annotations }
  if (record.label && !annotationValues(annotations, rdfsLabel).length) annotations[rdfsLabel] = record.label
  if (record.description && !annotationValues(annotations, rdfsComment).length) {
    annotations[rdfsComment] = record.description
  }
  return {
    ...record,
    id,
    type: "AnnotationProperty",
    label: record.label || shortIriName(id),
    annotations,
    superProperties: record.superProperties ?? [],
  }
}

/** The built-in ones first, with what the server knows of them; then the others in the server's order. */
export function withBuiltinAnnotationProperties(
  properties: readonly PropertyItem[],
): readonly PropertyItem[] {
  const sent = new Map(properties.map(property => [property.id, property]))
  const builtins = builtinOntologyAnnotationProperties.map(builtin => {
    const known = { ...builtin, ...sent.get(builtin.id) }
    // Without a label of its own the server sends the local name, which says less.
    return known.label === shortIriName(builtin.id) ? { ...known, label: builtin.label } : known
  })
  const builtinIds = new Set(builtins.map(({ id }) => id))
  return [...builtins, ...properties.filter(({ id }) => !builtinIds.has(id))]
}

/** List and tree of an answer with annotation properties. */
export function buildAnnotationProperties(records: readonly AnnotationPropertyRecord[]) {
  const sent = records.flatMap(record => normalizeAnnotationProperty(record) ?? [])
  const annotationProperties = withBuiltinAnnotationProperties(sent)
  return {
    annotationProperties,
    annotationPropertyHierarchy: buildAnnotationPropertyTree(annotationProperties),
  }
}
