import { resolveUserIdentity } from "../../../core/hostEnvironment.ts"
import { isDraftRequestMode } from "../../../editing/drafts/draftRequests.ts"
import type { EntityItem } from "../../../entities/entityItem.ts"
import { findNode } from "../../../hierarchy/entityTree.ts"
import { filterTree } from "../../../hierarchy/hierarchyFilter.ts"
import {
  ancestorLevels,
  loadLevelsInOrder,
  searchGroupIds,
  searchWhenReady,
  tabToSearchType,
} from "../../../hierarchy/ontologySearch.ts"
import type { ScreenGroup } from "../screenGroup.ts"
import type { EditorScreenModel } from "../types.ts"
import { sourceData, viewModeOf } from "./hierarchySources.ts"
import { rememberLast } from "./rememberLast.ts"

export interface HierarchySearchGroup {
  readonly ofOntology: {
    readonly searchQuery: string
    /** What the server found for the search that `key` names. */
    readonly serverSearchMatches: { readonly key: string; readonly ids: readonly string[] } | null
    /** The server still looks for matches, or the way to them is being loaded. */
    readonly isSearchPending: boolean
  }
  readonly ofScreen: {
    readonly searchMatchSubtreeDepth: number
  }
  readonly operations: {
    /** The shown tree or list after the search filter; the same object until something changes. */
    filterRecursively(): readonly EntityItem[]
    /** Asks the server for matches that the loaded tree does not show, and loads the way to them. */
    findServerMatches(): Promise<void>
    /** Expands whatever the search found something below. */
    expandSearchMatches(): void
  }
}

/** Names one search, so that the server's answer to another is never used. */
export function treeFilterKey({ entitiesTab, searchQuery, importsScope }: EditorScreenModel): string {
  return [entitiesTab, searchQuery.trim(), "0", "0", importsScope].join("|")
}

const noIds: ReadonlySet<string> = new Set()

export const hierarchySearchGroup: ScreenGroup<HierarchySearchGroup> = {
  ofOntology: { searchQuery: "", serverSearchMatches: null, isSearchPending: false },
  ofScreen: { searchMatchSubtreeDepth: 5 },
  operations: (set, get) => {
    const filter = rememberLast(
      (nodes: readonly EntityItem[], query: string, serverIds: ReadonlySet<string>, depth: number) =>
        filterTree(nodes, { query, serverIds, depth }),
    )
    const serverIdsOf = rememberLast((ids: readonly string[] | undefined) => (ids ? new Set(ids) : noIds))

    return {
      filterRecursively() {
        const model = get()
        const { serverSearchMatches: matches, searchQuery, searchMatchSubtreeDepth } = model
        const serverIds = serverIdsOf(matches?.key === treeFilterKey(model) ? matches.ids : undefined)
        return filter(sourceData(model), searchQuery, serverIds, searchMatchSubtreeDepth)
      },

      async findServerMatches() {
        const request = get().startRequest({ name: "hierarchySearch" })
        const { searchQuery, entitiesTab, importsScope, user } = get()
        const query = searchQuery.trim()
        const isAsked = Boolean(request.projectId && query) && viewModeOf(get()) === "asserted"
        set({ serverSearchMatches: null, isSearchPending: isAsked })
        if (!isAsked) return
        const type = tabToSearchType[entitiesTab]
        const { userId } = resolveUserIdentity(user?.userId ?? user?.email, user?.username)
        const options = { query, types: [type], scope: importsScope, userId, draft: isDraftRequestMode() }
        try {
          const result = await request.answer(searchWhenReady(request.projectId, options, request.signal))
          if (!result) return
          const ids = [...searchGroupIds(result, type)]
          request.set(model => ({ serverSearchMatches: { key: treeFilterKey(model), ids } }))
          if (type !== "CLASS") return
          const levels = ancestorLevels(result.classAncestors, get().classHierarchy)
          const isShown = (id: string) => findNode(get().classHierarchy, id) !== undefined
          await loadLevelsInOrder(
            levels,
            id => get().loadChildren(id),
            () => !request.isCurrent() || ids.every(isShown),
          )
        } catch (error) {
          console.error("[Dashboard] Entity search failed:", error)
        } finally {
          request.set({ isSearchPending: false })
        }
      },

      expandSearchMatches() {
        if (!get().searchQuery.trim()) return
        const { expandedNodes } = get()
        const expanded = new Set(expandedNodes)
        const expand = (nodes: readonly EntityItem[]) => {
          for (const { id, children } of nodes) {
            if (!children?.length) continue
            expanded.add(id)
            expand(children)
          }
        }
        expand(get().filterRecursively())
        if (expanded.size > expandedNodes.length) set({ expandedNodes: [...expanded] })
      },
    }
  },
  effects: [
    {
      reads: model => [model.currentProjectId, treeFilterKey(model), viewModeOf(model), model.user],
      run: model => void model.findServerMatches(),
    },
    {
      reads: model => [model.searchQuery.trim() && model.filterRecursively()],
      run: model => void model.expandSearchMatches(),
    },
  ],
}
