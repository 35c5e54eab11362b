import type { PlacedClass } from "../../protocol/routes/search.ts"
import { fieldIn, isNotReady, listIn, numberIn } from "../core/serverAnswers.ts"
import { type ClassItem, owlThing } from "./classItem.ts"
import { findNode, putInOrder } from "./entityTree.ts"
import { loadMoreId } from "./HierarchyNode.ts"

/** How the nodes of the class tree are made from what the server sends. */

/** How many individuals each class has, by its IRI. */
export type InstanceCounts = ReadonlyMap<string, InstanceCount>

export interface InstanceCount {
  readonly direct?: number
  readonly inferred?: number
  readonly total?: number
}

const loadMoreNode: ClassItem = {
  id: loadMoreId,
  label: "Load more classes…",
  children: [],
  hasChildren: false,
  annotations: {},
}

export interface TopLevelClasses {
  readonly classes: readonly ClassItem[]
  /** The server has more of them. */
  readonly truncated: boolean
  readonly total?: number | undefined
}

/** Null while the server still builds its index of the classes. */
export function readTopLevelClasses(answer: unknown): TopLevelClasses | null {
  if (isNotReady(answer)) return null
  return {
    classes: listIn(answer, "classes") ?? [],
    truncated: fieldIn(answer, "truncated") === true,
    total: numberIn(answer, "topLevelTotal"),
  }
}

/** The nodes to stand under a class, with what was loaded below them before. */
export function childNodes(
  records: readonly ClassItem[],
  parent: Pick<ClassItem, "id" | "label" | "children">,
  counts: InstanceCounts,
): readonly ClassItem[] {
  const former = new Map(parent.children?.map(child => [child.id, child]))
  // Until the class editor has read the real axioms, the class shows where it stands.
  const subClassOfAxioms = [{ id: parent.id, type: "SubClassOf", definition: parent.label }]
  const nodes = records.flatMap(record =>
    record.id
      ? [
          {
            ...record,
            label: record.label || record.id,
            children: record.hasChildren === false ? [] : (former.get(record.id)?.children ?? []),
            hasChildren: record.hasChildren !== false,
            ...(former.get(record.id)?.isStale && { isStale: true }),
            subClassOfAxioms,
          },
        ]
      : [],
  )
  return mergeInstanceCounts(nodes, counts)
}

/** The root of the class tree over its loaded top level. */
export function thingNode(children: readonly ClassItem[], truncated: boolean): ClassItem {
  return {
    id: owlThing,
    label: "owl:Thing",
    children: truncated ? [...children, loadMoreNode] : children,
    hasChildren: children.length > 0,
    annotations: {},
  }
}

/** For the time after an edit: everything that is there stays in sight until it is read again. */
export function markStale(nodes: readonly ClassItem[]): readonly ClassItem[] {
  return nodes.map(node =>
    node.children?.length ? { ...node, isStale: true, children: markStale(node.children) } : node,
  )
}

/** The same for some classes only; nodes without one of them stay the same objects. */
export function markStaleBelow(
  nodes: readonly ClassItem[],
  parents: ReadonlySet<string>,
): readonly ClassItem[] {
  const marked = nodes.map(node => {
    const children = node.children && markStaleBelow(node.children, parents)
    const isStale = parents.has(node.id) || node.isStale
    return children === node.children && isStale === node.isStale ? node : { ...node, children, isStale }
  })
  return marked.some((node, index) => node !== nodes[index]) ? marked : nodes
}

/** Puts classes that a search has found into the tree, with those that lead to them. */
export function placeClasses(
  tree: readonly ClassItem[],
  classes: readonly PlacedClass[],
  counts: InstanceCounts,
): readonly ClassItem[] {
  if (classes.length === 0) return tree
  const below = new Map<string, PlacedClass[]>()
  for (const each of classes)
    for (const parent of each.parents) below.set(parent, [...(below.get(parent) ?? []), each])

  const whole = new Set(classes.flatMap(({ id, isWhole }) => (isWhole ? [id] : [])))

  const place = (node: ClassItem, above: readonly string[]): ClassItem => {
    const records = below.get(node.id)
    // Classes may stand above each other in a circle.
    if (!records || above.includes(node.id)) return node
    const found = new Map(childNodes(records, node, counts).map(child => [child.id, child]))
    const isWhole = whole.has(node.id)
    const loaded = (node.children ?? []).filter(({ id }) => !isWhole || found.has(id))
    const known = loaded.map(child => {
      const latest = found.get(child.id) ?? child
      found.delete(child.id)
      return latest
    })
    const children = [...found.values()]
      // A class that has moved here brings along what stands below it.
      .map(child => ({ ...child, children: findNode(tree, child.id)?.children ?? child.children }))
      .reduce(putInOrder<ClassItem>, known)
    return {
      ...node,
      hasChildren: true,
      // The top level is read page by page.
      isStale: !isWhole && (node.isStale === true || (node.id !== owlThing && found.size > 0)),
      children: children.map(child => place(child, [...above, node.id])),
    }
  }
  return tree.map(root => place(root, []))
}

export function topLevelNodes(tree: readonly ClassItem[]): readonly ClassItem[] {
  return tree[0]?.children?.filter(({ id }) => id !== loadMoreId) ?? []
}

/** Puts each class's number of instances on its nodes. Nodes that have theirs stay the same objects. */
export function mergeInstanceCounts(
  nodes: readonly ClassItem[],
  counts: InstanceCounts | null | undefined,
): readonly ClassItem[] {
  if (!Array.isArray(nodes)) return []
  if (!counts?.size) return nodes
  let hasChanged = false
  const merged = nodes.map(node => {
    const next = withCounts(node, counts)
    if (next !== node) hasChanged = true
    return next
  })
  return hasChanged ? merged : nodes
}

function withCounts(node: ClassItem, counts: InstanceCounts): ClassItem {
  const entry = counts.get(node.id)
  const total = entry?.total ?? (entry && (entry.direct ?? 0) + (entry.inferred ?? 0))
  const children = node.children?.length ? mergeInstanceCounts(node.children, counts) : (node.children ?? [])
  const hasChildren = node.hasChildren ?? children.length > 0
  const isUnchanged =
    node.directInstanceCount === entry?.direct &&
    node.inferredInstanceCount === entry?.inferred &&
    node.totalInstanceCount === total &&
    node.children === children &&
    node.hasChildren === hasChildren
  if (isUnchanged) return node
  return {
    ...node,
    children,
    hasChildren,
    directInstanceCount: entry?.direct,
    inferredInstanceCount: entry?.inferred,
    totalInstanceCount: total,
  }
}
