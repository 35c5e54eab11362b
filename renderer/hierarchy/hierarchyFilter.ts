import type { EntityItem } from "../entities/entityItem.ts"

interface FilterNode {
  readonly id: string
  readonly label?: string
  readonly children?: readonly FilterNode[] | undefined
  readonly hasChildren?: boolean | undefined
}

export interface HierarchyFilter {
  readonly query: string
  /** What the server found besides: it knows entities that are not loaded and labels in other languages. */
  readonly serverIds: ReadonlySet<string>
  /** How many levels below a match stay visible. */
  readonly depth: number
}

/**
 * The part of a tree or list that a search shows: every match with what stands below it, and the way there.
 * Nodes that stay whole are the same objects as before.
 */
export function filterTree(
  nodes: readonly EntityItem[],
  { query, serverIds, depth }: HierarchyFilter,
): readonly EntityItem[] {
  const text = query.trim().toLowerCase()
  if (!text) return nodes

  const matches = (node: FilterNode) =>
    serverIds.has(node.id) || `${node.label ?? ""} ${node.id}`.toLowerCase().includes(text)

  return keep(nodes)

  function keep<Node extends FilterNode>(level: readonly Node[]): readonly Node[] {
    const kept: Node[] = []
    for (const node of level) {
      if (node.id && matches(node)) kept.push(cutBelow(node, depth))
      else if (node.id && node.children?.length) {
        const children = keep(node.children)
        if (children.length > 0) kept.push({ ...node, children, hasChildren: true })
      }
    }
    return kept
  }
}

/**
 * What a search in a picker shows: the matches and the way to them, all of it in sight. Below a match without
 * further matches everything stays within reach.
 */
export function findInTree<Node extends FilterNode>(
  nodes: readonly Node[],
  matches: (node: FilterNode) => boolean,
): {
  readonly tree: readonly Node[]
  readonly matches: readonly Node[]
  /** The nodes to expand. */
  readonly above: ReadonlySet<string>
} {
  const found: Node[] = []
  const above = new Set<string>()
  const keep = (level: readonly Node[]): readonly Node[] =>
    level.flatMap(node => {
      const isMatch = matches(node)
      if (isMatch) found.push(node)
      const children = keep((node.children ?? []) as readonly Node[])
      if (children.length === 0) return isMatch ? [node] : []
      above.add(node.id)
      return [{ ...node, children, hasChildren: true }]
    })
  return { tree: keep(nodes), matches: found, above }
}

/** The node with so many levels of descendants; deeper ones show by their expander. */
function cutBelow<Node extends FilterNode>(node: Node, depth: number): Node {
  if (!node.children?.length) return node
  if (depth === 0) return { ...node, children: [], hasChildren: true }
  const children = node.children.map(child => cutBelow(child, depth - 1))
  const isWhole = children.every((child, index) => child === node.children?.[index])
  return isWhole && node.hasChildren ? node : { ...node, children, hasChildren: true }
}
