import { type KeyboardEvent, type ReactNode, useEffect, useEffectEvent, useLayoutEffect, useRef } from "react"
import type { EntityKind } from "../ontology/entityItem.ts"
import { entityKindLooks } from "../ontology/entityKinds.ts"
import { type HierarchyRowModel, indexOfNode, loadMoreId } from "../ontology/HierarchyNode.ts"
import { classNames } from "../ui/classNames.ts"
import { keepFocusOnList, VirtualList, type VirtualListHandle } from "../ui/VirtualList.tsx"
import { rowId } from "./HierarchyRow.tsx"
import type { TreePlace } from "./hierarchyPanelProps.ts"

interface HierarchyTreeProps {
  readonly kind: EntityKind
  readonly rows: readonly HierarchyRowModel[]
  readonly selectedId: string | undefined
  /** The row that was chosen last: a class can stand in several. */
  readonly chosenKey: string | undefined
  /** The keyboard belongs to the tree once it is there, unless the user is at something else. */
  readonly takesFocus: boolean
  readonly searchQuery: string
  readonly expandedNodes: ReadonlySet<string>
  readonly madeRowId: string | null | undefined
  readonly place: TreePlace | undefined
  readonly onLeavePlace: ((kind: EntityKind, place: TreePlace) => void) | undefined
  readonly sightings: number | undefined
  readonly onSelect: (row: HierarchyRowModel) => void
  /** Given where several can be chosen. */
  readonly onCheck: ((row: HierarchyRowModel) => void) | undefined
  readonly onToggle: (id: string) => void
  readonly onOpenMenu: (row: HierarchyRowModel, at: { readonly x: number; readonly y: number }) => void
  /** Told of the rows in sight. */
  readonly onSee: (rows: readonly HierarchyRowModel[]) => void
  readonly renderRow: (row: HierarchyRowModel) => ReactNode
}

const rowHeight = 24
const plainRows = 200

/** The scrolling rows with their keyboard: arrows move and open, as in every file tree. */
export function HierarchyTree(props: HierarchyTreeProps) {
  const { kind, rows, selectedId, chosenKey, takesFocus, expandedNodes, sightings } = props
  const { searchQuery, onSelect, onCheck, onToggle, renderRow } = props
  const list = useRef<VirtualListHandle>(null)
  const selectedIndex = indexOfNode(rows, selectedId, chosenKey)
  const selectedRow = rows[selectedIndex]

  // The button for more classes can only be the last row. It is no class, but comes into sight with the last one.
  const hasMore = rows.at(-1)?.node.id === loadMoreId
  const last = rows.length - (hasMore ? 2 : 1)
  const scrollTo = (index: number) => list.current?.scrollToIndex(index === last ? rows.length - 1 : index)

  // Whoever comes back finds the rows where they were, unless something else was selected meanwhile.
  const isPlaceKept = useRef(props.place?.selectedId === selectedId && props.place?.sightings === sightings)
  const returnToPlace = useEffectEvent(() => {
    if (list.current && props.place && isPlaceKept.current) list.current.top = props.place.top
  })
  const leavePlace = useEffectEvent((top: number) =>
    props.onLeavePlace?.(kind, { top, selectedId, sightings }),
  )
  useLayoutEffect(() => {
    const view = list.current
    returnToPlace()
    return () => {
      if (view) leavePlace(view.top)
    }
  }, [])

  const takeFocus = useEffectEvent(() => {
    if (takesFocus && document.activeElement === document.body) list.current?.focus()
  })
  useEffect(() => takeFocus(), [])

  // Only a new selection scrolls; a reader who scrolled away while rows load stays where he is. A search shows its
  // matches from the first on, and its end what is selected.
  const hasSelectedRow = selectedRow !== undefined
  const showSelected = useEffectEvent(() => scrollTo(selectedIndex))
  const isSearching = searchQuery !== ""
  const shown = useRef({ selectedId, sightings })
  useEffect(() => {
    const isNew = shown.current.selectedId !== selectedId || shown.current.sightings !== sightings
    shown.current = { selectedId, sightings }
    // A link that led here is gone with the entity in which it stood.
    if (isNew) takeFocus()
    const wasThere = isPlaceKept.current
    isPlaceKept.current = false
    if (selectedId && hasSelectedRow && !wasThere && (isNew || !isSearching)) showSelected()
  }, [selectedId, sightings, hasSelectedRow, isSearching])
  useEffect(() => {
    if (searchQuery) list.current?.scrollToIndex(0)
  }, [searchQuery])

  // Where the selected row was: when it goes, the arrow keys go on from there.
  const formerPlace = useRef<{ readonly rows: readonly HierarchyRowModel[]; readonly index: number }>(
    undefined,
  )
  useEffect(() => {
    if (selectedIndex >= 0) formerPlace.current = { rows, index: selectedIndex }
  }, [rows, selectedIndex])
  /** The nearest row that is still there, in one direction or else in the other. */
  const neighbour = (step: 1 | -1): number => {
    if (selectedIndex >= 0) return selectedIndex + step
    const { rows: former = [], index = -1 } = formerPlace.current ?? {}
    const above = former.slice(0, Math.max(0, index)).reverse()
    const below = former.slice(index + 1)
    const indexes = new Map(rows.map((row, at) => [row.key, at]))
    const left = (step > 0 ? [...below, ...above] : [...above, ...below]).find(({ key }) => indexes.has(key))
    return (left && indexes.get(left.key)) ?? (step > 0 ? 0 : last)
  }

  const { madeRowId } = props
  const madeIndex = indexOfNode(rows, madeRowId, undefined)
  const made = rows[madeIndex]
  const formerMade = useRef<HierarchyRowModel>(undefined)
  const followMade = useEffectEvent(() => {
    const former = formerMade.current
    formerMade.current = made
    const isNew = former?.node.id !== made?.node.id
    // With a new name it moves once more, among the same others; what others add must not move the reader.
    const hasMoved = former?.siblings === made?.siblings && former?.position !== made?.position
    if (made && (isNew || hasMoved)) scrollTo(madeIndex)
  })
  useEffect(() => followMade())

  const choose = (index: number) => {
    const row = index > last ? undefined : rows[index]
    if (!row) return
    onSelect(row)
    scrollTo(index)
  }

  const openMenu = () => {
    const place = selectedRow && document.getElementById(rowId(selectedRow))?.getBoundingClientRect()
    if (place) props.onOpenMenu(selectedRow, { x: place.left + 24, y: place.bottom })
  }

  const onKeyDown = (event: KeyboardEvent) => {
    if (event.key === "ContextMenu" || (event.key === "F10" && event.shiftKey)) {
      event.preventDefault()
      openMenu()
      return
    }
    if (event.target instanceof HTMLInputElement) return
    if (event.ctrlKey || event.metaKey || event.altKey) {
      // The browser would mark every word on the page.
      if (event.key.toLowerCase() === "a") event.preventDefault()
      return
    }
    const isExpanded = selectedRow && expandedNodes.has(selectedRow.node.id)
    const canExpand = entityKindLooks[kind].isTree && Boolean(selectedRow?.node.hasChildren)
    const page = 20
    switch (event.key) {
      case "ArrowDown":
        choose(neighbour(1))
        break
      case "ArrowUp":
        choose(neighbour(-1))
        break
      case "PageDown":
        choose(Math.min(last, selectedIndex + page))
        break
      case "PageUp":
        choose(Math.max(0, selectedIndex - page))
        break
      case "Home":
        choose(0)
        break
      case "End":
        choose(last)
        break
      case "ArrowRight":
        if (selectedRow && canExpand && !isExpanded) onToggle(selectedRow.node.id)
        else if (selectedRow && rows[selectedIndex + 1]?.level === selectedRow.level + 1) {
          choose(selectedIndex + 1)
        }
        break
      case "ArrowLeft":
        if (selectedRow && canExpand && isExpanded) onToggle(selectedRow.node.id)
        else choose(parentIndex(rows, selectedIndex))
        break
      case " ":
        if (!onCheck || !selectedRow) return
        onCheck(selectedRow)
        break
      default:
        return
    }
    event.preventDefault()
  }

  return (
    <VirtualList
      role="tree"
      tabIndex={0}
      aria-label={`${entityKindLooks[kind].label} hierarchy`}
      aria-multiselectable={onCheck !== undefined || undefined}
      aria-activedescendant={selectedRow && rowId(selectedRow)}
      onKeyDown={onKeyDown}
      onClick={keepFocusOnList}
      onDragEnd={keepFocusOnList}
      // After the menu key the browser asks for a menu of the whole tree too.
      onContextMenu={event => event.target === event.currentTarget && event.preventDefault()}
      onSee={props.onSee}
      handle={list}
      items={rows}
      rowHeight={rowHeight}
      overscan={12}
      plainUpTo={plainRows}
      itemKey={row => row.key}
      renderItem={renderRow}
      className={classNames(
        "group/tree py-1",
        // The focus shows on the selected row, or around the tree while there is none.
        selectedRow ? "focus-visible:outline-none" : "focus-visible:-outline-offset-2",
      )}
    />
  )
}

function parentIndex(rows: readonly HierarchyRowModel[], index: number): number {
  const level = rows[index]?.level ?? 0
  return rows.slice(0, Math.max(0, index)).findLastIndex(row => row.level < level)
}
