import type { TextNames } from "../../protocol/entities.ts"

export type HierarchyViewMode = "asserted" | "inferred"

/** What the hierarchy panel draws of a node, whatever its kind. */
export interface HierarchyNode {
  readonly id: string
  readonly label: string
  readonly hasChildren?: boolean | undefined
  readonly children?: readonly HierarchyNode[] | undefined
  /** What stands below it is not all there or not the latest: it is read once it comes into sight. */
  readonly isStale?: boolean | undefined
  readonly isUnsatisfiable?: boolean | undefined
  readonly equivalentClassesAxioms?: readonly unknown[] | undefined
  /** What a reasoner's tree tells in place of these axioms. */
  readonly isDefined?: boolean | undefined
  readonly equivalentClasses?: readonly { readonly label: string }[] | undefined
  readonly equivalentProperties?: readonly (string | { readonly label: string })[] | undefined
  /** What the IRIs of these properties stand for. */
  readonly names?: TextNames | undefined
  readonly totalInstanceCount?: number | undefined
  readonly inferredTypes?: readonly { readonly iri: string; readonly label: string }[] | undefined
}

export function needsReading({ hasChildren, children, isStale }: HierarchyNode): boolean {
  return hasChildren === true && (isStale === true || !children?.length)
}

/** Stands below the loaded top-level classes while there are more. */
export const loadMoreId = "__load_more_top_level__"

export interface HierarchyRowModel<Node extends HierarchyNode = HierarchyNode> {
  readonly node: Node
  readonly level: number
  /** The node under which the row stands; a class can stand under several. */
  readonly parentId: string | null
  /** Tells the rows of one class under different parents apart. */
  readonly key: string
  /** Its place among its siblings, from 1, and how many these are. */
  readonly position: number
  readonly siblings: number
}

/** The rows in sight, depth first: children only below expanded nodes, and only in trees. Siblings stand as `inOrder` puts them. */
export function visibleRows<Node extends HierarchyNode>(
  nodes: readonly Node[],
  expandedNodes: ReadonlySet<string>,
  isTree: boolean,
  inOrder = (siblings: readonly Node[]) => siblings,
): readonly HierarchyRowModel<Node>[] {
  const rows: HierarchyRowModel<Node>[] = []
  const walk = (nodes: readonly Node[], level: number, parent: HierarchyRowModel<Node> | null) => {
    const siblings = inOrder(nodes)
    const count = siblings.length - (siblings.at(-1)?.id === loadMoreId ? 1 : 0)
    for (const [index, node] of siblings.entries()) {
      const row = {
        node,
        level,
        parentId: parent?.node.id ?? null,
        key: parent ? `${parent.key} ${node.id}` : node.id,
        position: index + 1,
        siblings: count,
      }
      rows.push(row)
      if (isTree && node.hasChildren && node.children && expandedNodes.has(node.id)) {
        walk(node.children as readonly Node[], level + 1, row)
      }
    }
  }
  walk(nodes, 0, null)
  return rows
}

/** The classes that stand in several rows. */
export function repeatedIds(rows: readonly HierarchyRowModel[]): ReadonlySet<string> {
  const seen = new Set<string>()
  const repeated = new Set<string>()
  for (const { node } of rows) {
    if (node.id === loadMoreId) continue
    if (seen.has(node.id)) repeated.add(node.id)
    seen.add(node.id)
  }
  return repeated
}

/** The row of an entity, -1 without one; of several rows the one with the key, or else the first. */
export function indexOfNode(
  rows: readonly HierarchyRowModel[],
  id: string | null | undefined,
  key: string | undefined,
): number {
  if (!id) return -1
  const exact = rows.findIndex(row => row.key === key && row.node.id === id)
  return exact >= 0 ? exact : rows.findIndex(row => row.node.id === id)
}
