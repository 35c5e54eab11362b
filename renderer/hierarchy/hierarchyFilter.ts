import { findsWords, searchKey } from "../../protocol/searchWords.ts"
import { localName } from "../core/iriNames.ts"

interface FilterNode {
  readonly id: string
  readonly label?: string
  readonly children?: readonly FilterNode[] | undefined
  readonly hasChildren?: boolean | undefined
}

export interface FoundInTree<Node> {
  /** Every match with the way to it and what stands below it. Nodes that stay whole are the same objects as before. */
  readonly tree: readonly Node[]
  readonly matches: readonly Node[]
  /** What must be open so that all matches are in sight. */
  readonly above: ReadonlySet<string>
  /** Of these the ones that show nothing but the way to a match. */
  readonly leading: ReadonlySet<string>
  /** The same with what must be open so that everything else that is kept is in sight, too. */
  readonly parents: ReadonlySet<string>
}

/** Whether the name of an entity holds a text; the rest of its IRI counts where the text looks like one. */
export function matchesText(text: string, searchesIris = false): (node: FilterNode) => boolean {
  const isFound = findsWords(text.trim())
  const isIri = searchesIris || /[:/#]/.test(text)
  return ({ id, label }) => isFound(`${label ?? ""}\n${isIri ? id : localName(id)}`)
}

/**
 * The part of a tree or list that a search shows. `depth` levels stay within reach below a match, and one more below
 * each node that the user has opened.
 */
export function findInTree<Node extends FilterNode>(
  nodes: readonly Node[],
  matches: (node: FilterNode) => boolean,
  depth = Number.POSITIVE_INFINITY,
  isOpened: (id: string) => boolean = () => false,
): FoundInTree<Node> {
  const found: Node[] = []
  const above = new Set<string>()
  const leading = new Set<string>()
  const parents = new Set<string>()

  /** `reach` says how many levels, beginning with this one, are shown though they do not match. */
  const keep = (level: readonly Node[], reach: number): readonly Node[] => {
    const kept = level.flatMap(node => {
      if (!node.id) return []
      const isMatch = matches(node)
      if (isMatch) found.push(node)
      const foundBefore = found.length
      const below = (node.children ?? []) as readonly Node[]
      const reachBelow = isMatch ? depth : reach - 1
      const children = keep(below, isOpened(node.id) ? Math.max(1, reachBelow) : reachBelow)
      const leadsOn = found.length > foundBefore
      if (leadsOn) above.add(node.id)
      if (leadsOn && reachBelow <= 0) leading.add(node.id)
      if (!isMatch && !leadsOn && reach <= 0) return []
      if (children.length > 0) parents.add(node.id)
      return children === below || below.length === 0 ? [node] : [{ ...node, children, hasChildren: true }]
    })
    return kept.length === level.length && kept.every((node, index) => node === level[index]) ? level : kept
  }
  return { tree: keep(nodes, 0), matches: found, above, leading, parents }
}

/** Where whoever leaves the search field by a key arrives: at the entity of that very name, or else at the first match. */
export function bestMatch<Node extends FilterNode>(matches: readonly Node[], text: string): Node | undefined {
  const name = searchKey(text.trim())
  return matches.find(({ label }) => label && searchKey(label) === name) ?? matches[0]
}
