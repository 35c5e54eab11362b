import type { EntityName } from "../../../../protocol/entities.ts"
import { apiErrorText } from "../../../core/apiErrorText.ts"
import { resolveUserIdentity } from "../../../core/hostEnvironment.ts"
import { notificationService } from "../../../core/notificationService.ts"
import { type FoundInTree, findInTree, matchesText } from "../../../hierarchy/hierarchyFilter.ts"
import type { EntityItem, EntityKind } from "../../../ontology/entityItem.ts"
import { findNode, putInOrder } from "../../../ontology/entityTree.ts"
import { foundLabels, searchWhenReady, tabToSearchType } from "../../../ontology/ontologySearch.ts"
import { topDataProperty, topObjectProperty } from "../../../ontology/propertyItem.ts"
import type { ScreenGroup } from "../screenGroup.ts"
import type { EditorScreenModel } from "../types.ts"
import { shownReasoner, sourceData, viewModeOf, withClasses } from "./hierarchySources.ts"
import { rememberLast } from "./rememberLast.ts"

interface ServerMatches {
  readonly key: string
  readonly ids: readonly string[]
  readonly labels: ReadonlyMap<string, string>
  /** Those that no list of the screen held: individuals beyond the first 10,000 and what an import declares. */
  readonly others: readonly EntityName[]
}

interface HierarchySearchGroup {
  readonly ofOntology: {
    readonly searchQuery: string
    /** The search that the rows show. It follows `searchQuery` once the server has answered, so that they change once. */
    readonly shownSearch: string
    /** What the server found for the search that `key` names. */
    readonly serverSearchMatches: ServerMatches | null
    /** The server still looks for matches. */
    readonly isSearchPending: boolean
    /** What the user has opened and closed in what was found. */
    readonly toggledInSearch: ReadonlyMap<string, boolean>
    /** What the user has made or renamed while the search was shown: it counts as found, whatever its name. */
    readonly madeInSearch: ReadonlySet<string>
  }
  readonly ofScreen: {
    readonly searchMatchSubtreeDepth: number
  }
  readonly operations: {
    /** The shown tree or list after the search filter; the same object until something changes. */
    filterRecursively(): readonly EntityItem[]
    /** What the shown search has found; null without one. */
    findInShownTree(): FoundInTree<EntityItem> | null
    /** The open nodes of the shown tree: during a search its matches show what is loaded below them. */
    openNodes(): readonly string[]
    /** Opens and closes a node of the shown tree. */
    toggleShownNode(nodeId: string): Promise<void>
    /** Asks the server for the matches, which come with their ways from the root. */
    findServerMatches(): Promise<void>
  }
}

/** Names one search, so that the server's answer to another is never used. */
export function treeFilterKey({ entitiesTab, searchQuery, importsScope }: EditorScreenModel): string {
  return [entitiesTab, searchQuery.trim(), "0", "0", importsScope].join("|")
}

/** After this time the rows show what is there without the server. */
const longestWait = 1000
/** In milliseconds and in nodes; the console names filters beyond them. */
const slowFilter = 50
const largeFilter = 5000

function notAmong(nodes: readonly EntityItem[], entities: readonly EntityName[]): readonly EntityName[] {
  return entities.filter(({ id }) => !findNode(nodes, id))
}

function withOthers(nodes: readonly EntityItem[], found: readonly EntityName[]): readonly EntityItem[] {
  const others = notAmong(nodes, found)
  if (others.length === 0) return nodes
  const [top] = nodes
  const isUnderTop = top?.id === topObjectProperty || top?.id === topDataProperty
  const siblings = (isUnderTop ? (top.children as readonly EntityItem[] | undefined) : nodes) ?? []
  const all = others.reduce(putInOrder, siblings)
  return isUnderTop ? [{ ...top, children: all, hasChildren: true } as EntityItem] : all
}

export const hierarchySearchGroup: ScreenGroup<HierarchySearchGroup> = {
  ofOntology: {
    searchQuery: "",
    shownSearch: "",
    serverSearchMatches: null,
    isSearchPending: false,
    toggledInSearch: new Map(),
    madeInSearch: new Set(),
  },
  ofScreen: { searchMatchSubtreeDepth: 5 },
  operations: (set, get) => {
    const find = rememberLast(
      (
        nodes: readonly EntityItem[],
        kind: EntityKind,
        query: string,
        onServer: ServerMatches | undefined,
        depth: number,
        toggled: ReadonlyMap<string, boolean>,
        made: ReadonlySet<string>,
      ) => {
        const ids = new Set([...(onServer?.ids ?? []), ...made])
        const matchesName = matchesText(query)
        // The server knows all classes, the tree only some. Of the other kinds nearly all are here.
        const isAnswered = onServer !== undefined && kind === "Classes"
        const searched = withOthers(nodes, onServer?.others ?? [])
        const start = performance.now()
        let visited = 0
        const found = findInTree(
          searched,
          node => {
            visited++
            return ids.has(node.id) || (!isAnswered && matchesName(node))
          },
          depth,
          id => toggled.get(id) === true,
        )
        const ms = performance.now() - start
        if (ms > slowFilter || visited > largeFilter) {
          console.log(
            `[PERF] Dashboard hierarchy filter ("${query}"): visited ${visited} tree nodes in ${ms.toFixed(1)}ms`,
          )
        }
        return found
      },
    )
    const openIn = rememberLast((parents: ReadonlySet<string>, toggled: ReadonlyMap<string, boolean>) =>
      [...new Set([...parents, ...toggled.keys()])].filter(id => toggled.get(id) ?? true),
    )

    return {
      findInShownTree() {
        const model = get()
        const { shownSearch, serverSearchMatches: matches, entitiesTab } = model
        if (!shownSearch) return null
        const key = treeFilterKey({ ...model, searchQuery: shownSearch })
        const onServer = matches?.key === key ? matches : undefined
        return find(
          sourceData(model),
          entitiesTab,
          shownSearch,
          onServer,
          model.searchMatchSubtreeDepth,
          model.toggledInSearch,
          model.madeInSearch,
        )
      },

      filterRecursively: () => get().findInShownTree()?.tree ?? sourceData(get()),

      openNodes() {
        const found = get().findInShownTree()
        return found ? openIn(found.parents, get().toggledInSearch) : get().expandedNodes
      },

      async toggleShownNode(nodeId) {
        if (!get().findInShownTree()) return get().toggleNode(nodeId)
        const opens = !get().openNodes().includes(nodeId)
        set(({ toggledInSearch }) => ({ toggledInSearch: new Map(toggledInSearch).set(nodeId, opens) }))
        if (opens) await get().loadBelow(nodeId)
      },

      async findServerMatches() {
        const request = get().startRequest({ name: "hierarchySearch" })
        const { searchQuery, shownSearch, entitiesTab, importsScope, user, selectedItem } = get()
        const { displayMode, displayAnnotationPropIri } = get()
        const query = searchQuery.trim()
        const show = (change: Partial<EditorScreenModel> = {}) =>
          request.set(model => ({
            ...(query !== model.shownSearch && {
              shownSearch: query,
              toggledInSearch: new Map(),
              madeInSearch: new Set<string>(),
            }),
            ...change,
          }))
        if (!query) {
          set({ serverSearchMatches: null, isSearchPending: false })
          void request.pause(longestWait).then(() => show())
          // The tree comes back with what was selected in the answers.
          if (shownSearch && selectedItem) await get().revealEntity(selectedItem.id)
          show()
          return
        }
        const reasonerType = shownReasoner(get())
        if (!request.copy.projectId || (viewModeOf(get()) !== "asserted" && !reasonerType)) {
          show({ isSearchPending: false })
          return
        }
        set({ isSearchPending: true })
        void request.pause(longestWait).then(() => get().isSearchPending && show())
        const type = tabToSearchType[entitiesTab]
        const { userId } = resolveUserIdentity(user?.userId ?? user?.email, user?.username)
        const options = {
          query,
          types: [type],
          scope: importsScope,
          userId,
          ways: type === "CLASS",
          reasonerType,
          nameProperty: displayMode === "annotation" ? displayAnnotationPropIri : undefined,
        }
        try {
          const result = await request.answer(searchWhenReady(request.copy, options, request.signal))
          if (!result) return
          const hits = result.groups[type] ?? []
          const others = type === "CLASS" ? [] : notAmong(sourceData(get()), hits)
          show({
            serverSearchMatches: {
              key: treeFilterKey(get()),
              ids: hits.map(({ id }) => id),
              labels: foundLabels(hits),
              others,
            },
            ...withClasses(get(), result.classWays),
          })
        } catch (error) {
          console.error("[Dashboard] Entity search failed:", error)
          // What the tree has not loaded would else seem not to exist.
          notificationService.error("Search Failed", apiErrorText(error, "The server did not answer."))
        } finally {
          show({ isSearchPending: false })
        }
      },
    }
  },
  effects: [
    {
      reads: model => [
        model.copy,
        treeFilterKey(model),
        viewModeOf(model),
        model.user,
        model.displayMode,
        model.displayAnnotationPropIri,
        // The ways to what was found lead through the tree: an inferred one may come after them.
        model.searchQuery.trim() && sourceData(model).length > 0,
        // An edit may add matches and take some away.
        model.searchQuery.trim() && model.classesChangedAt,
      ],
      run: model => void model.findServerMatches(),
    },
  ],
}
