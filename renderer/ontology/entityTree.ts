import { type HierarchyNode, loadMoreId, needsReading } from "./HierarchyNode.ts"
import { ParentLinks } from "./ParentLinks.ts"

/** A node of the editor's trees. An entity with several parents stands under each of them. */
export interface TreeNode<Node> {
  readonly id: string
  readonly children?: readonly Node[] | undefined
  readonly hasChildren?: boolean | undefined
}

export type Tree<Node> = readonly Node[]

const linksByTree = new WeakMap<object, ParentLinks>()

function linksOf<Node extends TreeNode<Node>>(tree: Tree<Node>): ParentLinks {
  let links = linksByTree.get(tree)
  if (!links) {
    links = new ParentLinks()
    links.record("", tree)
    linksByTree.set(tree, links)
  }
  return links
}

/** The nodes from a root down to the first one with this id, depth first; empty when there is none. */
export function pathToNode<Node extends TreeNode<Node>>(tree: Tree<Node>, id: string): readonly Node[] {
  const branches = linksOf(tree).branchesTo(id)
  const path: Node[] = []
  const descend = (nodes: Tree<Node>): boolean =>
    nodes.some(node => {
      if (node.id !== id && !branches?.has(node.id)) return false
      path.push(node)
      if (node.id === id || descend(node.children ?? [])) return true
      path.pop()
      return false
    })
  if (branches) descend(tree)
  return path
}

export function findNode<Node extends TreeNode<Node>>(tree: Tree<Node>, id: string): Node | undefined {
  return pathToNode(tree, id).at(-1)
}

/** The parent of the first node with this id; none for a root. */
export function findParentNode<Node extends TreeNode<Node>>(tree: Tree<Node>, id: string): Node | undefined {
  return pathToNode(tree, id).at(-2)
}

/**
 * Changes every copy of a node, or removes it when `change` gives null. Only the branches that lead to it
 * are new; the rest stays the same objects, so that only the changed rows are drawn again.
 */
export function changeNode<Node extends TreeNode<Node>>(
  tree: Tree<Node>,
  id: string,
  change: (node: Node) => Node | null,
): Tree<Node> {
  const links = linksOf(tree)
  const branches = links.branchesTo(id)
  if (!branches) return tree

  const inList = (nodes: Tree<Node>): Tree<Node> => {
    const next: Node[] = []
    let hasChanged = false
    for (const node of nodes) {
      const isTarget = node.id === id
      const below = isTarget || branches.has(node.id) ? belowNode(node) : node
      const result = isTarget ? change(below) : below
      if (result !== node) hasChanged = true
      if (result) next.push(result)
    }
    return hasChanged ? next : nodes
  }
  const belowNode = (node: Node): Node => {
    if (!node.children?.length) return node
    const children = inList(node.children)
    return children === node.children ? node : { ...node, children }
  }

  const changed = inList(tree)
  links.record("", changed)
  linksByTree.set(changed, links)
  return changed
}

/** Puts a node among its siblings where the server lists it, so that it need not move later: by label, then by IRI. */
export function putInOrder<Node extends { readonly id: string; readonly label: string }>(
  siblings: readonly Node[],
  node: Node,
): readonly Node[] {
  const key = node.label.toLowerCase()
  const place = siblings.findIndex(({ id, label }) => {
    const other = label.toLowerCase()
    return id === loadMoreId || other > key || (other === key && id > node.id)
  })
  return siblings.toSpliced(place < 0 ? siblings.length : place, 0, node)
}

/** Puts a new node under every copy of its parent. */
export function addChild<Node extends TreeNode<Node> & HierarchyNode>(
  tree: Tree<Node>,
  parentId: string,
  child: Node,
): Tree<Node> {
  return changeNode(tree, parentId, parent => {
    const children = putInOrder(parent.children ?? [], child)
    // The others may still have to be loaded.
    return { ...parent, children, hasChildren: true, ...(needsReading(parent) && { isStale: true }) }
  })
}

/** Every node followed by its descendants. */
export function flattenTree<Node extends TreeNode<Node>>(tree: Tree<Node>): Node[] {
  const nodes: Node[] = []
  const collect = (level: Tree<Node>) => {
    for (const node of level) {
      nodes.push(node)
      if (node.children?.length) collect(node.children)
    }
  }
  collect(tree)
  return nodes
}
