interface LinkedNode {
  readonly id: string
  readonly children?: readonly LinkedNode[]
}

/**
 * Under which parents each entity of a tree stands, so that a lookup walks only the branches that lead to it.
 * All versions of a tree share one: links are only ever added. A link that a later version no longer has costs
 * a look and nothing else, since whoever follows the links reads the tree itself.
 */
export class ParentLinks {
  readonly #parents = new Map<string, readonly string[]>()
  /** The parent of each list of children that was read already; unchanged branches are not read again. */
  readonly #recorded = new WeakMap<readonly LinkedNode[], string>()

  record(parentId: string, nodes: readonly LinkedNode[]): void {
    if (this.#recorded.get(nodes) === parentId) return
    this.#recorded.set(nodes, parentId)
    const onlyParent = [parentId]
    for (const node of nodes) {
      const parents = this.#parents.get(node.id)
      if (!parents) this.#parents.set(node.id, onlyParent)
      else if (!parents.includes(parentId)) this.#parents.set(node.id, [...parents, parentId])
      if (node.children?.length) this.record(node.id, node.children)
    }
  }

  /** The ids of all nodes above an entity; none when the tree never held it. */
  branchesTo(id: string): ReadonlySet<string> | undefined {
    if (!this.#parents.has(id)) return undefined
    const above = new Set<string>()
    const waiting = [id]
    for (let next = waiting.pop(); next !== undefined; next = waiting.pop()) {
      for (const parent of this.#parents.get(next) ?? []) {
        if (above.has(parent)) continue
        above.add(parent)
        waiting.push(parent)
      }
    }
    return above
  }
}
