/*
 * Turns the entity index into lists for display: entities of one kind, labelled datatype items and
 * a tree of annotation properties. The latter two start from irisOf, so its order carries through
 * to their results. Imports join in only when the scope is "closure".
 */
import type { PropertyItem } from "../../protocol/entities.ts"
import type { PropertyNode } from "../../protocol/routes/reasoning.ts"
import { EntityIndex } from "../indexes/EntityIndex.ts"
import type { EntityKind, Iri } from "../owl/axioms.ts"
import { isStandardIri } from "../owl/vocabulary.ts"
import type { NamedOntology } from "../store/NamedOntology.ts"
import { annotationsOf } from "./annotationsOf.ts"
import { inOrder, type Scope } from "./ClassTree.ts"
import { propertyItem } from "./propertyItem.ts"

/** The entities of one kind in the order of their labels. */
export function irisOf(open: NamedOntology, kind: EntityKind, scope: Scope = "active"): Iri[] {
  const inIndex = (index: EntityIndex) => index.entities(kind).map(name => index.iriOf(name))
  const own = inIndex(open.entities)
  const imported = scope === "closure" ? open.imports.map(({ ontology }) => EntityIndex.of(ontology)) : []
  // Lists joined end to end are no longer in order as a whole, so they are sorted again.
  return imported.length === 0 ? own : inOrder(open, [...own, ...imported.flatMap(inIndex)])
}

/** Own datatypes first, then the standard ones that are used. */
export function datatypeItems(open: NamedOntology, scope?: Scope) {
  const iris = irisOf(open, "Datatype", scope)
  const ownFirst = [...iris.filter(iri => !isStandardIri(iri)), ...iris.filter(isStandardIri)]
  return ownFirst.map(id => ({
    id,
    label: open.names.label(id),
    annotations: annotationsOf(open, id).annotations,
  }))
}

/** Annotation properties below each other as they are stated. A circle begins with its first member and is cut there. */
export function annotationPropertyTree(open: NamedOntology): PropertyNode[] {
  const items = irisOf(open, "AnnotationProperty").flatMap(
    iri => propertyItem(open, iri, "AnnotationProperty") ?? [],
  )
  const known = new Set(items.map(({ id }) => id))
  const shown = new Set<Iri>()
  const node = (item: PropertyItem, path: readonly Iri[]): PropertyNode => {
    shown.add(item.id)
    const here = [...path, item.id]
    // Only the path down to here is checked, not what is already shown, so a property with two
    // parents appears under both.
    const children = items.filter(
      ({ id, superProperties }) => superProperties.includes(item.id) && !here.includes(id),
    )
    return { ...item, children: children.map(child => node(child, here)) }
  }
  // Parents outside the list are ignored: a property that has only such parents becomes a top.
  const tops = items.filter(({ superProperties }) => !superProperties.some(above => known.has(above)))
  const tree = tops.map(item => node(item, []))
  // With A below B and B below A there are no tops. A is added with B under it, which marks B as
  // shown and keeps it from becoming a second root.
  for (const item of items) if (!shown.has(item.id)) tree.push(node(item, []))
  return tree
}
