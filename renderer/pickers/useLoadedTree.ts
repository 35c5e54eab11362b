/*
 * Keeps the class tree of a picker in one state object, where the opener's tree, the subclasses
 * read from the server and the finds of a search are merged. What was loaded and what was found
 * are also held apart from the merged tree, so that it can be built again when the opener hands in
 * another one.
 */
import { useState } from "react"
import type { PlacedClass } from "../../protocol/routes/search.ts"
import { apiClient } from "../core/apiClient.ts"
import { apiErrorText } from "../core/apiErrorText.ts"
import type { OntologyCopy } from "../core/ontologyCopy.ts"
import { isNotReady, listIn } from "../core/serverAnswers.ts"
import type { ClassItem } from "../ontology/classItem.ts"
import { childNodes, placeClasses } from "../ontology/classTree.ts"
import { changeNode, findNode, type Tree } from "../ontology/entityTree.ts"
import { type HierarchyNode, loadMoreId } from "../ontology/HierarchyNode.ts"

type Nodes = Tree<HierarchyNode>

interface LoadedTree {
  readonly given: Nodes
  readonly tree: Nodes
  /** What was loaded here, by parent. */
  readonly children: ReadonlyMap<string, Nodes>
  /** What a search has found, with the ways to it. */
  readonly found: readonly PlacedClass[]
}

const noIds: ReadonlySet<string> = new Set()
const noCounts = new Map()

/**
 * The class tree as far as the opener knows it, and what a picker has loaded besides. Another tree from the opener
 * takes the place of the former one; what was loaded here is put back where that tree has nothing.
 */
export function useLoadedTree(given: Nodes, copy: OntologyCopy | undefined) {
  const [state, setState] = useState<LoadedTree>({ given, tree: given, children: new Map(), found: [] })
  const [loading, setLoading] = useState(noIds)
  const [failure, setFailure] = useState<{ readonly id: string; readonly text: string } | null>(null)
  let current = state
  // Setting state while rendering makes React render again at once. The comparison is by identity:
  // a caller that built a new array on each render would never settle.
  if (state.given !== given) {
    // The map keeps the order of loading, so a class is filled before one that was loaded beneath
    // it later.
    const tree = [...state.children].reduce((filled, [id, children]) => fill(filled, id, children), given)
    current = { ...state, given, tree: placeFound(tree, state.found) }
    setState(current)
  }

  const mark = (id: string, isLoading: boolean) =>
    setLoading(before => {
      const next = new Set(before)
      if (isLoading) next.add(id)
      else next.delete(id)
      return next
    })

  /** Reads the subclasses of a class; a failure is kept to be shown. */
  const load = async (id: string) => {
    if (!copy) return
    mark(id, true)
    setFailure(null)
    try {
      const records = await readSubclasses(copy, id)
      // Working from the state before, not from that of the render, lets loads that overlap keep
      // each other's results. A parent that is no longer in the tree is replaced by its bare id.
      setState(before => {
        const parent = findNode(before.tree, id) as ClassItem | undefined
        const children = childNodes(records, parent ?? { id, label: id }, noCounts)
        return {
          ...before,
          children: new Map(before.children).set(id, children),
          tree: fill(before.tree, id, children, true),
        }
      })
    } catch (error) {
      const name = findNode(current.tree, id)?.label ?? id
      const reason = apiErrorText(error, "The server did not answer.")
      setFailure({ id, text: `The subclasses of “${name}” could not be loaded: ${reason}` })
    } finally {
      mark(id, false)
    }
  }

  const place = (found: readonly PlacedClass[]) =>
    setState(before => ({ ...before, found, tree: placeFound(before.tree, found) }))

  // The class has to leave the loaded lists and the finds as well, or the next tree from the
  // opener would bring it back.
  const remove = (id: string) =>
    setState(before => {
      const without = (nodes: Nodes) => changeNode(nodes, id, () => null)
      const children = [...before.children].map(([parent, nodes]) => [parent, without(nodes)] as const)
      const found = before.found.filter(each => each.id !== id)
      return { ...before, tree: without(before.tree), children: new Map(children), found }
    })

  // The opener may have loaded them since.
  const failed = failure && findNode(current.tree, failure.id)
  return {
    tree: current.tree,
    loading,
    failure: failed && !isLoaded(failed) ? failure.text : null,
    load,
    place,
    remove,
  }
}

/**
 * Children count as loaded when they are fresh, not empty and do not end in the entry for loading
 * more: two classes do, one class and that entry do not.
 */
export function isLoaded({ children = [], isStale }: HierarchyNode): boolean {
  return !isStale && children.length > 0 && children.at(-1)?.id !== loadMoreId
}

function placeFound(tree: Nodes, found: readonly PlacedClass[]): Nodes {
  return placeClasses(tree as readonly ClassItem[], found, noCounts)
}

/**
 * Loaded children stay unless the new ones are newer. An empty list clears hasChildren, which
 * makes the class a leaf.
 */
function fill(tree: Nodes, id: string, children: Nodes, isNewer = false): Nodes {
  return changeNode<HierarchyNode>(tree, id, node =>
    isLoaded(node) && !isNewer
      ? node
      : { ...node, children, hasChildren: children.length > 0, isStale: false },
  )
}

async function readSubclasses(copy: OntologyCopy, parentIri: string): Promise<readonly ClassItem[]> {
  const answer: unknown = await apiClient.request("GET /api/ontology/classes/children/{pid}", {
    copy,
    query: { parentIri, scope: "closure" },
  })
  // Thrown so that load reports it like any failed request.
  if (isNotReady(answer)) throw new Error("The ontology is still being prepared.")
  return listIn(answer, "classes") ?? []
}
