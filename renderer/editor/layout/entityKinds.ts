/*
 * Works out the number on the badge of each entity kind from two sources: the trees and lists
 * already loaded, and the counts in the server's metadata. Metadata fills in while a kind loads,
 * and for several kinds the larger of the two numbers wins. Tree counts go through a cache keyed
 * by the array itself, so building the badges again costs little while the trees stay the same.
 */
import { owlNothing, owlThing } from "../../ontology/classItem.ts"
import type { EntityKind } from "../../ontology/entityItem.ts"
import { topDataProperty, topObjectProperty } from "../../ontology/propertyItem.ts"
import { individualsListed } from "../model/trees/entityLists.ts"
import type { EditorScreenModel } from "../model/types.ts"

interface EntityKindCount {
  readonly id: EntityKind
  readonly count: number
  readonly isLoading: boolean
}

/**
 * The least a node needs to be counted, so that class trees, property trees and flat lists can
 * share one walk.
 */
interface Counted {
  readonly id?: string
  readonly iri?: string
  readonly children?: readonly Counted[]
}

/**
 * Holds full and short names, since a root may come in either form.
 */
const roots = new Set([
  owlThing,
  owlNothing,
  topObjectProperty,
  topDataProperty,
  "owl:Thing",
  "owl:Nothing",
  "owl:topObjectProperty",
  "owl:topDataProperty",
])

/** How many entities a tree or list holds: one under two parents counts once, the roots never. */
export function countEntities(nodes: readonly Counted[]): number {
  const ids = new Set<string>()
  // Walks the whole tree and lets the set drop repeats. For Thing with the children Pie and Food,
  // and Pie again under Food, it collects Pie and Food and gives 2. The walk has no guard against
  // cycles, so a node must not be its own descendant.
  const walk = (siblings: readonly Counted[]) => {
    for (const node of siblings) {
      // A node with neither name is not counted, but its children still are.
      const id = node.id ?? node.iri
      if (id && !roots.has(id)) ids.add(id)
      if (node.children) walk(node.children)
    }
  }
  walk(nodes)
  return ids.size
}

/** The six kinds with what their badges show. */
export function entityKinds(model: EditorScreenModel): readonly EntityKindCount[] {
  // May be missing before the server has answered; `number` then turns each count into 0.
  const { metadata } = model
  const individuals = model.individuals.length
  return [
    {
      id: "Classes",
      count: Math.max(number(metadata?.classCount), countOnce(model.classHierarchy)),
      isLoading: model.isLoadingClasses,
    },
    {
      id: "ObjectProperties",
      count: countProperties(
        model.hierarchyViewModes.ObjectProperties === "inferred",
        model.inferredObjectPropertyHierarchy,
        model.isLoadingProperties ? [] : model.objectPropertyHierarchy,
        metadata?.objectPropertyCount,
      ),
      isLoading: model.isLoadingProperties,
    },
    {
      id: "DataProperties",
      count: countProperties(
        model.hierarchyViewModes.DataProperties === "inferred",
        model.inferredDataPropertyHierarchy,
        model.isLoadingProperties ? [] : model.dataPropertyHierarchy,
        metadata?.dataPropertyCount,
      ),
      isLoading: model.isLoadingProperties,
    },
    {
      id: "AnnotationProperties",
      count: model.isLoadingAnnotationProperties
        ? number(metadata?.annotationPropertyCount)
        : model.annotationProperties.length ||
          countOnce(model.annotationPropertyHierarchy) ||
          number(metadata?.annotationPropertyCount),
      isLoading: model.isLoadingAnnotationProperties,
    },
    {
      id: "Datatypes",
      count: (!model.isLoadingDatatypes && model.datatypes.length) || number(metadata?.datatypeCount),
      isLoading: model.isLoadingDatatypes,
    },
    {
      id: "Individuals",
      // The list is cut at its limit; only the server knows how many there are then.
      count:
        model.isLoadingIndividuals || individuals === 0
          ? number(metadata?.individualCount)
          : individuals >= individualsListed
            ? Math.max(individuals, number(metadata?.individualCount))
            : individuals,
      isLoading: model.isLoadingIndividuals,
    },
  ]
}

/**
 * The inferred view counts its own tree alone, as the metadata does not describe it. The asserted
 * view takes the larger number: 12 known and 9 in the tree give 12. While properties load, the
 * caller passes an empty list, which leaves the known count.
 */
function countProperties(
  isInferred: boolean,
  inferred: readonly Counted[],
  asserted: readonly Counted[],
  known: unknown,
): number {
  return isInferred ? countOnce(inferred) : Math.max(number(known), countOnce(asserted))
}

/**
 * Undefined, text that is no number and NaN all become 0, so `Math.max` above cannot return NaN.
 */
function number(value: unknown): number {
  return Number(value) || 0
}

/** A tree is counted when it changes, not each time something else of the screen does. */
const counts = new WeakMap<readonly Counted[], number>()

/**
 * Relies on a changed tree being a new array: one altered in place would keep its old count. The
 * weak keys let replaced trees be freed.
 */
function countOnce(nodes: readonly Counted[]): number {
  const known = counts.get(nodes)
  // Compared with undefined because 0 is a valid cached count.
  if (known !== undefined) return known
  const count = countEntities(nodes)
  counts.set(nodes, count)
  return count
}
