import { useEffect, useEffectEvent, useMemo, useState } from "react"
import type { PlacedClass, SearchHit } from "../../protocol/routes/search.ts"
import { apiErrorText } from "../core/apiErrorText.ts"
import { resolveUserIdentity } from "../core/hostEnvironment.ts"
import type { OntologyCopy } from "../core/ontologyCopy.ts"
import { preferencesService } from "../core/preferencesService.ts"
import { findInTree, matchesText } from "../hierarchy/hierarchyFilter.ts"
import type { EntityKind } from "../ontology/entityItem.ts"
import { findNode, type Tree } from "../ontology/entityTree.ts"
import type { HierarchyNode } from "../ontology/HierarchyNode.ts"
import { foundLabels, searchWhenReady, tabToSearchType } from "../ontology/ontologySearch.ts"

export interface SearchedOntology {
  /** With it the search finds what the given entities lack, such as those of imported ontologies. */
  readonly copy?: OntologyCopy | undefined
}

interface TreeSearchSource extends SearchedOntology {
  readonly kind: EntityKind
  readonly tree: Tree<HierarchyNode>
  /** Puts what was found into the tree; only class trees are loaded bit by bit. */
  readonly place?: (classes: readonly PlacedClass[]) => void
  /** Whether parts of an IRI before its name count too; what looks like an IRI is always sought there. */
  readonly searchesIris?: boolean
  readonly initialQuery?: string | undefined
}

const noHits: readonly SearchHit[] = []

/** The part of a tree that a search shows, with what the server finds in the parts that were never loaded. */
export function useTreeSearch({
  kind,
  copy,
  tree,
  place,
  searchesIris = false,
  initialQuery = "",
}: TreeSearchSource) {
  const [query, setQuery] = useState(initialQuery)
  const [hits, setHits] = useState(noHits)
  const [isTruncated, setTruncated] = useState(false)
  const [isSearching, setSearching] = useState(false)
  const [failure, setFailure] = useState<string | null>(null)
  const text = query.trim()

  const search = useEffectEvent(async (signal: AbortSignal) => {
    if (!copy || !text) return
    setSearching(true)
    const type = tabToSearchType[kind]
    const { userId } = resolveUserIdentity()
    const ways = kind === "Classes"
    const nameProperty = preferencesService.getNameProperty()
    const options = { query: text, types: [type], scope: "closure", userId, ways, nameProperty } as const
    try {
      const result = await searchWhenReady(copy, options, signal)
      if (!result || signal.aborted) return
      setHits(result.groups[type] ?? noHits)
      setTruncated(result.truncated)
      place?.(result.classWays)
    } catch (error) {
      if (signal.aborted) return
      const reason = apiErrorText(error, "The server did not answer.")
      setFailure(`Only what is loaded here could be searched: ${reason}`)
    } finally {
      if (!signal.aborted) setSearching(false)
    }
  })
  useEffect(() => {
    if (!text) return
    const controller = new AbortController()
    void search(controller.signal)
    return () => {
      controller.abort()
      setHits(noHits)
      setTruncated(false)
      setSearching(false)
      setFailure(null)
    }
  }, [text])

  const found = useMemo(() => {
    if (!text) return { tree, matches: [], above: null }
    const ids = new Set(hits.map(({ id }) => id))
    const matchesName = matchesText(text, searchesIris)
    const result = findInTree(tree, node => ids.has(node.id) || matchesName(node))
    // The way to a hit can lie outside the tree, as that of an imported class.
    const astray = isSearching ? [] : hits.filter(({ id }) => !findNode(tree, id))
    const rest = astray.map(({ id, label }): HierarchyNode => ({ id, label, hasChildren: false }))
    return { ...result, tree: [...result.tree, ...rest], matches: [...result.matches, ...rest] }
  }, [tree, text, hits, isSearching, searchesIris])

  return {
    query,
    setQuery,
    tree: found.tree,
    /** What the search opens; null without one. */
    expanded: found.above,
    isSearching,
    /** Why there may be more matches than are shown. */
    failure,
    /** More match than the tree shows. */
    isTruncated,
    matches: text ? found.matches : undefined,
    /** Takes an entity that was deleted out of what was found. */
    forget: (id: string) => setHits(known => known.filter(hit => hit.id !== id)),
    foundLabels: useMemo(() => foundLabels(hits), [hits]),
  }
}
