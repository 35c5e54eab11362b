import { useContext, useEffect, useEffectEvent, useRef, useState } from "react"
import type { CommittedChange } from "../../protocol/pageEvents.ts"
import { subscribeCommittedChanges } from "../core/committedChanges.ts"
import { delay } from "../core/delay.ts"
import type { OntologyCopy } from "../core/ontologyCopy.ts"
import { EntityHierarchyPanel } from "../hierarchy/EntityHierarchyPanel.tsx"
import { EntityNames } from "../hierarchy/EntityNames.ts"
import type { SearchWords } from "../hierarchy/hierarchyPanelProps.ts"
import type { EntityKind } from "../ontology/entityItem.ts"
import { findNode, findParentNode, flattenTree, pathToNode } from "../ontology/entityTree.ts"
import type { HierarchyNode } from "../ontology/HierarchyNode.ts"
import { Notice } from "../ui/Notice.tsx"
import { type CreateInTree, NewEntityBar } from "./NewEntityBar.tsx"
import { isLoaded, useLoadedTree } from "./useLoadedTree.ts"
import { useTreeSearch } from "./useTreeSearch.ts"

export interface TreePickerProps<Node extends HierarchyNode> {
  readonly kind: EntityKind
  /** As far as it is loaded: subclasses and what a search finds are read from the server when they are needed. */
  readonly tree: readonly Node[]
  /** Without one there is only the given tree. */
  readonly copy?: OntologyCopy | undefined
  /** The opener's list of expanded nodes, which then follows what is expanded here. */
  readonly expandedNodes?: readonly string[] | undefined
  readonly onToggleNode?: ((id: string) => unknown) | undefined
  /** The row at which the user is; that is the choice, unless several can be checked. */
  readonly selected: { readonly id: string; readonly label: string } | null
  readonly onSelect: (node: Node) => void
  /** Makes it a tree for choosing several. */
  readonly checkedIds?: readonly string[] | undefined
  readonly onCheck?: (node: Node) => void
  /** Entities that cannot be chosen, with the reason. */
  readonly unavailable?: ReadonlyMap<string, string>
  /** Creates an entity beside or below another one; without one at the top. Offered by buttons above the tree. */
  readonly onAdd?: CreateInTree | undefined
  /** The class whose instances new individuals are. */
  readonly instanceOf?: string | undefined
  readonly onDelete?: (() => unknown) | undefined
  readonly onRefresh?: (() => unknown) | undefined
  readonly searchesIris?: boolean
  /** Told of what the search leaves of the tree. */
  readonly onSearched?: (shown: readonly HierarchyNode[]) => void
  readonly searchWords?: SearchWords
  /** Says beside each class how many individuals it has. */
  readonly countsInstances?: boolean
  /** Brings what was chosen before into sight, when the tree has not loaded it. */
  readonly initialSearch?: string | undefined
}

/** The tree or list in every dialog that picks entities. */
export function TreePicker<Node extends HierarchyNode>(props: TreePickerProps<Node>) {
  const { kind, copy, expandedNodes, onToggleNode, selected, onSelect, checkedIds } = props
  const { tree, loading, failure, load, place, remove } = useLoadedTree(props.tree, copy)
  const search = useTreeSearch({
    kind,
    copy,
    tree,
    place,
    searchesIris: props.searchesIris ?? false,
    initialQuery: props.initialSearch,
  })
  const { readNames, ...naming } = useContext(EntityNames)
  useEffect(() => readNames(flattenTree(search.tree).map(({ id }) => id)), [readNames, search.tree])
  const tellSearched = useEffectEvent(() => props.onSearched?.(search.tree))
  // biome-ignore lint/correctness/useExhaustiveDependencies: it is told anew when the tree is another one
  useEffect(() => tellSearched(), [search.tree])
  const forgetDeleted = useEffectEvent((change: CommittedChange) => {
    if (change.projectId !== copy?.projectId || !change.opTypes.includes("deleteClass")) return
    for (const iri of change.entityIRIs) {
      remove(iri)
      search.forget(iri)
    }
  })
  useEffect(() => subscribeCommittedChanges(forgetDeleted), [])

  const [ownExpanded, setOwnExpanded] = useState<readonly string[]>(() =>
    [...props.tree, ...pathToNode<HierarchyNode>(props.tree, selected?.id ?? "").slice(0, -1)].map(
      ({ id }) => id,
    ),
  )
  /** What the user has opened and closed in the answers to the search. */
  const [inSearch, setInSearch] = useState<ReadonlyMap<string, boolean>>(new Map())
  /** Under which parent the selected row stands. */
  const [parentId, setParentId] = useState<string | null>(null)
  const latestTree = useRef(tree)
  latestTree.current = tree

  const expanded = search.expanded
    ? [...new Set([...search.expanded, ...inSearch.keys()])].filter(id => inSearch.get(id) ?? true)
    : (expandedNodes ?? ownExpanded)

  const toggle = async (id: string) => {
    const opens = !expanded.includes(id)
    if (search.expanded) setInSearch(new Map(inSearch).set(id, opens))
    else if (expandedNodes && onToggleNode) {
      await onToggleNode(id)
      // What the opener has loaded arrives with the next drawing.
      await delay(0)
    } else setOwnExpanded(opens ? [...expanded, id] : expanded.filter(other => other !== id))
    const node = findNode(latestTree.current, id)
    if (opens && kind === "Classes" && node?.hasChildren && !isLoaded(node)) await load(id)
  }

  const select = (node: HierarchyNode, parent: string | null) => {
    setParentId(parent)
    onSelect(node as Node)
  }

  const add: CreateInTree = async (placement, reference, ...typed) => {
    const parent = placement === "subclass" ? reference : parentId
    if (reference && placement === "subclass" && !expanded.includes(reference)) await toggle(reference)
    // The opener looks for the parent of a sibling in its own tree, which may know another one or none.
    const isKnown = !parent || findParentNode<HierarchyNode>(props.tree, reference ?? "")?.id === parent
    const made = await (isKnown
      ? props.onAdd?.(placement, reference, ...typed)
      : props.onAdd?.("subclass", parent, ...typed))
    if (parent && kind === "Classes" && !findNode<HierarchyNode>(props.tree, parent)) await load(parent)
    // The opener's lists know it with the next drawing.
    await delay(0)
    const node = made && (findNode<HierarchyNode>(latestTree.current, made.id) ?? made)
    if (node && checkedIds) props.onCheck?.(node as Node)
    if (node) select(node, parent ?? null)
    return made
  }

  return (
    <div className="flex min-h-0 min-w-0 flex-1 flex-col">
      {(props.onAdd ?? props.onDelete ?? props.onRefresh) && (
        <NewEntityBar {...{ kind, selected }} {...props} onAdd={props.onAdd && add} />
      )}
      <EntityHierarchyPanel
        {...naming}
        hideToolbarActions
        searchWords={props.searchWords}
        countsInstances={props.countsInstances ?? false}
        entitiesTab={kind}
        filteredData={search.tree}
        selectedItem={selected}
        onSelectItem={select}
        multiSelectMode={checkedIds !== undefined}
        selectedProperties={checkedIds ?? []}
        onCheckItem={node => props.onCheck?.(node as Node)}
        {...(props.unavailable && { unavailable: props.unavailable })}
        expandedNodes={expanded}
        loadingNodes={loading}
        onToggleNode={toggle}
        searchQuery={search.query}
        matches={search.matches}
        foundLabels={search.foundLabels}
        matchedText={search.isSearching ? "" : search.query}
        onSearchQueryChange={query => {
          search.setQuery(query)
          setInSearch(new Map())
        }}
        isLoading={search.isSearching && search.tree.length === 0}
        onLoadMoreTopLevel={() => load(props.tree[0]?.id ?? "")}
        isLoadingMoreTopLevel={loading.has(props.tree[0]?.id ?? "")}
      />
      {search.isTruncated && (
        <p role="status" className="px-4 py-1 text-sm text-faint">
          There are more matches. Type more of the name to see them.
        </p>
      )}
      {(failure ?? search.failure) && (
        <Notice tone="error" className="m-2">
          {failure ?? search.failure}
        </Notice>
      )}
    </div>
  )
}
