/**
 * Where a hierarchy begins: those without parents, and the members of a circle that nobody outside reaches.
 * Answers for `starts` and everything above them: true for a beginning.
 */
export function findRoots<Node>(
  starts: Iterable<Node>,
  parentsOf: (node: Node) => readonly Node[],
): Map<Node, boolean> {
  // Tarjan's search for circles, without recursion: hierarchies may be deeper than the call stack.
  const order = new Map<Node, number>()
  const lowest = new Map<Node, number>()
  const isRoot = new Map<Node, boolean>()
  const open: Node[] = []
  for (const start of starts) {
    if (order.has(start)) continue
    const path: { node: Node; parents: readonly Node[]; next: number }[] = []
    const enter = (node: Node) => {
      order.set(node, order.size)
      lowest.set(node, order.size - 1)
      open.push(node)
      path.push({ node, parents: parentsOf(node), next: 0 })
    }
    enter(start)
    for (let step = path.at(-1); step; step = path.at(-1)) {
      const { node, parents } = step
      const parent = parents[step.next++]
      if (parent !== undefined) {
        if (!order.has(parent)) enter(parent)
        else if (!isRoot.has(parent)) lower(node, order.get(parent)!)
        continue
      }
      path.pop()
      const below = path.at(-1)
      if (below) lower(below.node, lowest.get(node)!)
      if (lowest.get(node) !== order.get(node)) continue
      const circle = open.splice(open.lastIndexOf(node))
      const members = new Set(circle.length > 1 ? circle : [])
      const isBeginning =
        circle.length === 1
          ? parents.length === 0
          : circle.every(member => parentsOf(member).every(other => members.has(other)))
      for (const member of circle) isRoot.set(member, isBeginning)
    }
  }
  return isRoot

  function lower(node: Node, value: number): void {
    if (value < lowest.get(node)!) lowest.set(node, value)
  }
}
