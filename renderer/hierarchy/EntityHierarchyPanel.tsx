import { Lightbulb } from "lucide-react"
import { useCallback, useDeferredValue, useEffect, useEffectEvent, useMemo, useRef, useState } from "react"
import { firePageEvent } from "../../protocol/pageEvents.ts"
import type { PrefixMapping } from "../../protocol/routes/header.ts"
import { shortenIri } from "../core/iriNames.ts"
import type { HierarchyDisplayMode } from "../editing/preferencesService.ts"
import { hasOntologyFocus } from "../editing/textFields.ts"
import type { EntityKind } from "../entities/entityItem.ts"
import { entityKindLooks } from "../entities/entityKinds.ts"
import { Button } from "../ui/Button.tsx"
import { commandOfKey, keyLabel } from "../ui/command.ts"
import { Splitter } from "../ui/Splitter.tsx"
import { sharedLabels } from "../ui/sharedLabels.ts"
import { HierarchyContextMenu, hasContextMenu } from "./HierarchyContextMenu.tsx"
import { HierarchyHeader } from "./HierarchyHeader.tsx"
import {
  type HierarchyNode,
  type HierarchyRowModel,
  type HierarchyViewMode,
  indexOfNode,
  LOAD_MORE_ID,
  repeatedIds,
  visibleRows,
} from "./HierarchyNode.ts"
import { LoadingRows, NoChoice, NoRows } from "./HierarchyPlaceholder.tsx"
import { HierarchyRow, type HierarchyRowActions } from "./HierarchyRow.tsx"
import { HierarchySearch } from "./HierarchySearch.tsx"
import { HierarchyTree } from "./HierarchyTree.tsx"
import {
  type AddMode,
  addSubclass,
  commandsOf,
  type HierarchyCommand,
  type HierarchyContext,
  hierarchyViews,
} from "./hierarchyCommands.ts"
import { bestMatch } from "./hierarchyFilter.ts"
import { rowLabel } from "./rowLabel.ts"
import { useRenameLock } from "./useRenameLock.ts"
import { useRowPresence } from "./useRowPresence.ts"

export interface EntityHierarchyPanelProps<Node extends HierarchyNode> {
  readonly entitiesTab: EntityKind
  readonly filteredData: readonly Node[]
  readonly selectedItem?: { readonly id: string; readonly label: string } | null
  readonly expandedNodes?: readonly string[]
  readonly loadingNodes?: ReadonlySet<string>
  readonly searchQuery?: string
  readonly onSearchQueryChange?: (text: string) => void
  /** What the rows show of a search: its text and what matched, apart from the company that these are shown in. */
  readonly matchedText?: string
  readonly matches?: readonly HierarchyNode[] | undefined
  readonly searchMatchSubtreeDepth?: number
  readonly onSearchMatchSubtreeDepthChange?: (depth: number) => void
  /** `parentId` is the parent of the chosen row: a class can stand under several. */
  readonly onSelectItem?: (node: Node, parentId: string | null) => void
  readonly onToggleNode?: (id: string) => void
  /** Told of the open nodes of which the user sees the row or a child. */
  readonly onShowParents?: (ids: readonly string[]) => void
  readonly onAddItem?: (mode: AddMode) => void
  readonly onDeleteItem?: () => void
  readonly onMakeSiblingsDisjoint?: () => void
  /** `parentId` is the parent of the dragged row. */
  readonly onMoveClass?: (draggedId: string, targetId: string, parentId: string | null) => void
  readonly onOpenPreferences?: () => void
  readonly onRenameItem?: (id: string, label: string) => void
  readonly onChangeEntityIri?: (node: Node) => void
  readonly onQuickSetParent?: (node: Node) => void
  readonly onQuickAddNote?: (node: Node) => void
  readonly viewMode?: HierarchyViewMode
  readonly onViewModeChange?: (mode: HierarchyViewMode) => void
  readonly displayMode?: HierarchyDisplayMode
  readonly onDisplayModeChange?: (mode: HierarchyDisplayMode) => void
  readonly customTemplate?: string
  readonly annotationValues?: Readonly<Record<string, string>>
  /** Tell entities of one name apart. */
  readonly prefixes?: readonly PrefixMapping[]
  /** The compact form for dialogs. */
  readonly hideToolbarActions?: boolean
  /** Rows have check boxes: a click or the space bar checks, the arrows only move. */
  readonly multiSelectMode?: boolean
  readonly selectedProperties?: readonly string[]
  readonly onCheckItem?: (node: Node) => void
  /** Says beside each class how many individuals it has. */
  readonly countsInstances?: boolean
  /** Entities that cannot be chosen, with the reason. */
  readonly unavailable?: ReadonlyMap<string, string>
  readonly isViewOnly?: boolean
  readonly onViewOnlyAction?: () => void
  readonly isLoading?: boolean
  readonly onLoadMoreTopLevel?: () => void
  readonly isLoadingMoreTopLevel?: boolean
  readonly topLevelTotal?: number
}

const noIds: readonly string[] = []
const noLoading: ReadonlySet<string> = new Set()
const noValues = {}
const noPrefixes: readonly PrefixMapping[] = []

/**
 * The tree or list of one kind of entity. It owns no ontology data: what it shows comes in, what the user
 * wants goes out, so that the editor screen and the pickers in dialogs share it.
 */
export function EntityHierarchyPanel<Node extends HierarchyNode>(props: EntityHierarchyPanelProps<Node>) {
  const {
    entitiesTab: kind,
    filteredData,
    selectedItem,
    expandedNodes = noIds,
    loadingNodes = noLoading,
    searchQuery = "",
    viewMode = "asserted",
    displayMode = "label",
    customTemplate = "{label} ({id})",
    annotationValues = noValues,
    prefixes = noPrefixes,
    matches,
    matchedText = "",
    hideToolbarActions = false,
    multiSelectMode = false,
    selectedProperties = noIds,
    isViewOnly = false,
  } = props
  const look = entityKindLooks[kind]
  const isInferredView = viewMode === "inferred"

  const [menu, setMenu] = useState<{ readonly row: HierarchyRowModel; readonly at: Point } | null>(null)
  const [chosenKey, setChosenKey] = useState<string>()
  const [dragged, setDragged] = useState<HierarchyRowModel | null>(null)
  const [width, setWidth] = useState(320)
  const rename = useRenameLock()
  const presence = useRowPresence()

  const expanded = useMemo(() => new Set(expandedNodes), [expandedNodes])
  const current = useMemo(
    () => ({
      kind,
      rows: visibleRows<HierarchyNode>(filteredData, expanded, look.isTree),
      matchedIds: matches && new Set(matches.map(({ id }) => id)),
      matchedText: matches ? matchedText.trim() : "",
    }),
    [kind, filteredData, expanded, look.isTree, matches, matchedText],
  )
  // A search can bring hundreds of answers: drawing them waits for whoever types.
  const deferred = useDeferredValue(current)
  const {
    rows,
    matchedIds,
    matchedText: shownText,
  } = deferred.kind === kind && deferred.rows.length > 0 ? deferred : current
  const repeated = useMemo(() => (kind === "Classes" ? repeatedIds(rows) : new Set<string>()), [rows, kind])

  const labelOf = useCallback(
    (node: HierarchyNode) => rowLabel(node, { displayMode, customTemplate, annotationValues }),
    [displayMode, customTemplate, annotationValues],
  )
  const shared = useMemo(
    () => sharedLabels(rows.map(({ node }) => ({ id: node.id, label: labelOf(node).text }))),
    [rows, labelOf],
  )

  const renamedRow = rows[indexOfNode(rows, rename.nodeId, chosenKey)]

  // Rows are drawn again only when what they show changes, so they all get one record of actions.
  const latest = useRef({ props, dragged, rename, presence })
  latest.current = { props, dragged, rename, presence }
  const { select, check, actions } = useMemo(() => {
    const current = () => latest.current.props
    const select = (row: HierarchyRowModel) => {
      setChosenKey(row.key)
      current().onSelectItem?.(row.node as Node, row.parentId)
      if (!current().hideToolbarActions) latest.current.presence.announce(row.node)
    }
    const check = ({ node }: HierarchyRowModel) => {
      const { multiSelectMode, unavailable, onCheckItem } = current()
      if (multiSelectMode && !unavailable?.has(node.id)) onCheckItem?.(node as Node)
    }
    const unlessViewOnly = (run: () => void) =>
      current().isViewOnly ? current().onViewOnlyAction?.() : run()
    const actions: HierarchyRowActions = {
      select: row => {
        select(row)
        check(row)
      },
      toggle: id => current().onToggleNode?.(id),
      openMenu: (row, at) => {
        if (hasContextMenu(current().entitiesTab)) setMenu({ row, at })
      },
      startRename: node => {
        if (current().onRenameItem) unlessViewOnly(() => latest.current.rename.start(node.id))
      },
      confirmRename: (id, label) => {
        current().onRenameItem?.(id, label)
        latest.current.rename.end()
      },
      cancelRename: () => latest.current.rename.end(),
      startDrag: row => {
        const { isViewOnly, entitiesTab, viewMode } = current()
        if (isViewOnly || entitiesTab !== "Classes" || viewMode === "inferred") return false
        setDragged(row)
        return true
      },
      allowsDrop: () => latest.current.dragged !== null && current().viewMode !== "inferred",
      drop: target => {
        const row = latest.current.dragged
        setDragged(null)
        if (!row || current().isViewOnly || row.node.id === target.id) return
        current().onMoveClass?.(row.node.id, target.id, row.parentId)
      },
      endDrag: () => setDragged(null),
    }
    return { select, check, actions }
  }, [])

  const contextOf = (row?: HierarchyRowModel): HierarchyContext => {
    const entity = row?.node ?? selectedItem ?? null
    const { onRenameItem, onChangeEntityIri, onQuickSetParent, onQuickAddNote } = props
    const about = (run: ((node: Node) => void) | undefined) => run && row && (() => run(row.node as Node))
    return {
      kind,
      viewMode,
      entity,
      select: row && (() => select(row)),
      add: props.onAddItem,
      remove: props.onDeleteItem,
      rename:
        onRenameItem && entity ? () => firePageEvent("triggerRename", { itemId: entity.id }) : undefined,
      changeIri: about(onChangeEntityIri),
      setParent: about(onQuickSetParent),
      addNote: about(onQuickAddNote),
      makeSiblingsDisjoint: props.onMakeSiblingsDisjoint,
    }
  }
  const run = (command: HierarchyCommand, context = contextOf()) =>
    isViewOnly ? props.onViewOnlyAction?.() : command.run(context)

  const onKeyDown = useEffectEvent((event: KeyboardEvent) => {
    const isTyping = event.target instanceof HTMLInputElement || event.target instanceof HTMLTextAreaElement
    const mode = hierarchyViews.find(({ key }) => key === event.key.toUpperCase())?.mode
    if (mode && !isTyping) props.onViewModeChange?.(mode)
    if (hideToolbarActions || !hasOntologyFocus()) return
    const command = commandOfKey(commandsOf(kind), event, contextOf())
    if (!command) return
    event.preventDefault()
    run(command)
  })
  useEffect(() => {
    document.addEventListener("keydown", onKeyDown)
    return () => document.removeEventListener("keydown", onKeyDown)
  }, [])

  // Whoever leaves the search field by a key arrives at the best match, as soon as that is known.
  const panel = useRef<HTMLElement>(null)
  const focusTree = () => panel.current?.querySelector<HTMLElement>('[role="tree"]')?.focus()
  const [leavingSearch, setLeavingSearch] = useState<string | null>(null)
  const [isArriving, setArriving] = useState(false)
  const leaveSearch = useEffectEvent((text: string) => {
    const found = text ? rows.filter(({ node }) => matchedIds?.has(node.id)) : []
    const best = bestMatch(
      found.map(({ node }) => node),
      text,
    )
    const row = found.find(({ node }) => node === best)
    if (text && !row) return
    if (row) select(row)
    setArriving(true)
  })
  useEffect(() => {
    if (leavingSearch === null || leavingSearch !== shownText) return
    setLeavingSearch(null)
    leaveSearch(leavingSearch)
  }, [leavingSearch, shownText])
  // Only now has everybody taken over the choice, which the next key may confirm.
  const arrive = useEffectEvent(() => {
    setArriving(false)
    focusTree()
  })
  useEffect(() => {
    if (isArriving) arrive()
  }, [isArriving])

  const showParents = (seen: readonly HierarchyRowModel[]) => {
    const ids = seen.flatMap(({ node, parentId }) => [parentId ?? [], expanded.has(node.id) ? node.id : []])
    props.onShowParents?.([...new Set(ids.flat())])
  }

  const add = (mode: AddMode) => (isViewOnly ? props.onViewOnlyAction?.() : props.onAddItem?.(mode))

  const renderRow = (row: HierarchyRowModel) => {
    const { node } = row
    if (node.id === LOAD_MORE_ID) {
      return <LoadMoreRow {...props} level={row.level} loaded={countLoaded(filteredData)} />
    }
    const { text, tooltip } = labelOf(node)
    return (
      <HierarchyRow
        row={row}
        kind={kind}
        text={text}
        tooltip={tooltip}
        isSelected={selectedItem?.id === node.id}
        isExpanded={expanded.has(node.id)}
        isLoading={loadingNodes.has(node.id)}
        isDragged={dragged?.key === row.key}
        isDraggable={kind === "Classes" && !isInferredView && props.onMoveClass !== undefined}
        isRenamed={renamedRow?.key === row.key}
        showsInferences={isInferredView || hideToolbarActions}
        countsInstances={props.countsInstances ?? false}
        isRepeated={repeated.has(node.id)}
        isChecked={multiSelectMode ? selectedProperties.includes(node.id) : undefined}
        iri={shared.has(text) ? (hideToolbarActions ? node.id : shortenIri(node.id, prefixes)) : undefined}
        searched={shownText}
        isCompany={matchedIds !== undefined && !matchedIds.has(node.id) && !isIn(shownText, text)}
        unavailable={props.unavailable?.get(node.id)}
        lockedBy={presence.lockHolder(node.id)}
        viewers={presence.viewers(node.id)}
        actions={actions}
      />
    )
  }

  return (
    <section
      ref={panel}
      aria-label={look.label}
      // A button that its own work has disabled, such as that for deleting, loses the keyboard.
      onBlur={({ target, relatedTarget }) => {
        if (!relatedTarget && target.matches(":disabled")) focusTree()
      }}
      style={{ "--panel-width": `${width}px` }}
      className={
        hideToolbarActions
          ? "flex min-h-0 w-full flex-1"
          : "flex h-1/2 min-h-72 w-full shrink-0 border-b border-line bg-surface md:h-auto md:w-(--panel-width) md:border-b-0"
      }
    >
      <div className="flex min-h-0 min-w-0 flex-1 flex-col">
        {!hideToolbarActions && (
          <HierarchyHeader
            context={contextOf()}
            displayMode={displayMode}
            isViewOnly={isViewOnly}
            onViewModeChange={props.onViewModeChange}
            onDisplayModeChange={props.onDisplayModeChange}
            onRun={run}
            onOpenPreferences={props.onOpenPreferences}
          />
        )}
        <HierarchySearch
          placeholder={`Search ${look.label.toLowerCase()}...`}
          searchQuery={searchQuery}
          onSearchQueryChange={text => props.onSearchQueryChange?.(text)}
          onLeave={setLeavingSearch}
          depth={props.searchMatchSubtreeDepth ?? 5}
          onDepthChange={props.onSearchMatchSubtreeDepthChange}
        />
        {props.isLoading ? (
          <LoadingRows kind={kind} />
        ) : rows.length > 0 ? (
          <HierarchyTree
            kind={kind}
            rows={rows}
            selectedId={selectedItem?.id}
            chosenKey={chosenKey}
            searchQuery={shownText}
            takesFocus={!hideToolbarActions}
            expandedNodes={expanded}
            onSelect={select}
            onCheck={multiSelectMode ? check : undefined}
            onToggle={actions.toggle}
            onOpenMenu={actions.openMenu}
            onSee={showParents}
            renderRow={renderRow}
          />
        ) : hideToolbarActions ? (
          <NoChoice kind={kind} searchQuery={searchQuery} />
        ) : (
          <NoRows kind={kind} viewMode={viewMode} searchQuery={searchQuery} onAdd={add} />
        )}
        {kind === "Classes" && !isInferredView && !hideToolbarActions && <Tip />}
      </div>
      {!hideToolbarActions && (
        <Splitter
          label="Drag to resize panel"
          size={width}
          min={280}
          max={720}
          onResize={setWidth}
          className="hidden md:block"
        />
      )}
      {menu && (
        <HierarchyContextMenu
          context={contextOf(menu.row)}
          at={menu.at}
          onRun={run}
          onClose={() => setMenu(null)}
        />
      )}
    </section>
  )
}

interface Point {
  readonly x: number
  readonly y: number
}

function isIn(searched: string, text: string): boolean {
  return text.toLowerCase().includes(searched.toLowerCase())
}

function countLoaded(data: readonly HierarchyNode[]): number {
  const root = data.find(node => node.id !== LOAD_MORE_ID)
  return root?.children?.filter(child => child.id !== LOAD_MORE_ID).length ?? 0
}

function LoadMoreRow({
  level,
  loaded,
  topLevelTotal = 0,
  isLoadingMoreTopLevel = false,
  onLoadMoreTopLevel,
}: {
  readonly level: number
  readonly loaded: number
  readonly topLevelTotal?: number
  readonly isLoadingMoreTopLevel?: boolean
  readonly onLoadMoreTopLevel?: () => void
}) {
  if (!onLoadMoreTopLevel) return null
  const remaining = topLevelTotal > 0 ? topLevelTotal - loaded : 0
  const text = remaining > 0 ? `Load ${remaining.toLocaleString()} more classes` : "Load more classes"
  return (
    <div style={{ paddingLeft: level * 16 + 4 }} className="flex h-6 items-center">
      <Button
        look="quiet"
        size="small"
        className="h-5"
        disabled={isLoadingMoreTopLevel}
        busy={isLoadingMoreTopLevel}
        onClick={onLoadMoreTopLevel}
      >
        {isLoadingMoreTopLevel ? "Loading more classes…" : text}
      </Button>
    </div>
  )
}

function Tip() {
  // Each part begins with its separator, which is cut off where a line begins.
  const part = "-ml-px border-l border-line-strong px-2 leading-4 whitespace-nowrap"
  return (
    <div className="hidden shrink-0 overflow-hidden border-t border-line px-1 py-1.5 text-xs text-faint md:[@media(min-height:560px)]:block">
      <p className="flex flex-wrap gap-y-1 overflow-hidden">
        <span className={part}>
          <Lightbulb size={11} aria-hidden className="mr-0.5 mb-0.5 inline" />
          <b className="font-semibold">Tip:</b> Drag & drop to reorganize
        </span>
        {hierarchyViews.map(({ key, title }) => (
          <span key={key} className={part}>
            <Key>{key}</Key> {title}
          </span>
        ))}
        <span className={part}>
          <Key>{keyLabel(addSubclass.keys[0])}</Key> {addSubclass.name}
        </span>
      </p>
    </div>
  )
}

function Key({ children }: { readonly children: string }) {
  return (
    <kbd className="rounded-sm border border-line-strong bg-sunken px-1 font-sans text-muted">{children}</kbd>
  )
}
