/*
 * Draws the rows of a hierarchy in a virtual list and turns key presses into a new selection or an
 * opened or closed node. Rows, selected id and open nodes come in as props; a key finds its target
 * relative to the selected row's index and reports it through onSelect or onToggle, and the result
 * returns as new props. Only refs live here: the list handle, the row chosen last and the latest
 * index.
 */
import { type KeyboardEvent, type ReactNode, useEffect, useRef } from "react"
import type { EntityKind } from "../../entities/entityItem.ts"
import { entityKindLooks } from "../../entities/entityKinds.ts"
import { classNames } from "../../ui/classNames.ts"
import { keepFocusOnList, VirtualList, type VirtualListHandle } from "../../ui/VirtualList.tsx"
import { type HierarchyRowModel, LOAD_MORE_ID } from "./HierarchyNode.ts"
import { rowId } from "./HierarchyRow.tsx"

interface HierarchyTreeProps {
  readonly kind: EntityKind
  readonly rows: readonly HierarchyRowModel[]
  readonly selectedId: string | undefined
  readonly expandedNodes: ReadonlySet<string>
  readonly onSelect: (row: HierarchyRowModel) => void
  readonly onToggle: (id: string) => void
  readonly renderRow: (row: HierarchyRowModel) => ReactNode
}

const ROW_HEIGHT = 24
const PLAIN_ROWS = 200

/** The scrolling rows with their keyboard: arrows move and open, as in every file tree. */
export function HierarchyTree(props: HierarchyTreeProps) {
  const { kind, rows, selectedId, expandedNodes, onSelect, onToggle, renderRow } = props
  const list = useRef<VirtualListHandle>(null)
  // A class can stand in several rows: the keyboard goes on from the one that was chosen last.
  const chosenKey = useRef<string>(undefined)
  const selectedIndex = findSelected(rows, selectedId, chosenKey.current)
  // Index -1 stands for no selection and yields undefined here.
  const selectedRow = rows[selectedIndex]

  // Only a new selection scrolls; a reader who scrolled away while rows load stays where he is.
  const hasSelectedRow = selectedRow !== undefined
  const latestIndex = useRef(selectedIndex)
  // Written on each render so the effect reads the current index without depending on it. As a
  // dependency, rows loaded above the selection would shift the index and scroll the view.
  latestIndex.current = selectedIndex
  useEffect(() => {
    if (selectedId && hasSelectedRow) list.current?.scrollToIndex(latestIndex.current)
  }, [selectedId, hasSelectedRow])

  const choose = (row: HierarchyRowModel | undefined) => {
    // Undefined arrives when a key points past either end, or when there is no parent row.
    if (!row || row.node.id === LOAD_MORE_ID) return
    // Set before onSelect, so the render that follows already finds this very row.
    chosenKey.current = row.key
    onSelect(row)
    list.current?.scrollToIndex(rows.indexOf(row))
  }

  const onKeyDown = (event: KeyboardEvent) => {
    if (event.ctrlKey || event.metaKey || event.altKey || event.target instanceof HTMLInputElement) return
    const isExpanded = selectedRow && expandedNodes.has(selectedRow.node.id)
    const canExpand = entityKindLooks[kind].isTree && Boolean(selectedRow?.node.hasChildren)
    const page = 20
    switch (event.key) {
      case "ArrowDown":
        choose(rows[selectedIndex + 1])
        break
      case "ArrowUp":
        choose(rows[selectedIndex < 0 ? rows.length - 1 : selectedIndex - 1])
        break
      case "PageDown":
        // With 30 rows, index 15 goes to min(29, 35) = 29; with nothing selected, -1 + 20 gives
        // 19.
        choose(rows[Math.min(rows.length - 1, selectedIndex + page)])
        break
      case "PageUp":
        choose(rows[Math.max(0, selectedIndex - page)])
        break
      case "Home":
        choose(rows[0])
        break
      case "End":
        choose(rows.at(-1))
        break
      case "ArrowRight":
        if (selectedRow && canExpand && !isExpanded) onToggle(selectedRow.node.id)
        else if (isExpanded) choose(rows[selectedIndex + 1])
        break
      case "ArrowLeft":
        if (selectedRow && canExpand && isExpanded) onToggle(selectedRow.node.id)
        else choose(findParent(rows, selectedIndex))
        break
      default:
        // Leaves before preventDefault, so keys not handled here, such as Tab, keep their usual
        // effect.
        return
    }
    event.preventDefault()
  }

  return (
    <VirtualList
      role="tree"
      tabIndex={0}
      aria-label={`${entityKindLooks[kind].label} hierarchy`}
      aria-activedescendant={selectedRow && rowId(selectedRow)}
      onKeyDown={onKeyDown}
      onClick={keepFocusOnList}
      handle={list}
      items={rows}
      rowHeight={ROW_HEIGHT}
      overscan={12}
      plainUpTo={PLAIN_ROWS}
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

/**
 * The chosen key counts only while its row still carries the selected id, since the selection can
 * also change from outside. If a class stands at 3 and 9 and 9 was chosen, the answer is 9;
 * otherwise the first match, 3.
 */
function findSelected(
  rows: readonly HierarchyRowModel[],
  selectedId: string | undefined,
  chosenKey: string | undefined,
): number {
  if (!selectedId) return -1
  const chosen = rows.findIndex(row => row.key === chosenKey && row.node.id === selectedId)
  return chosen >= 0 ? chosen : rows.findIndex(row => row.node.id === selectedId)
}

/**
 * The parent is the nearest earlier row of a lower level: for levels 0, 1, 2, 2 and index 3 it is
 * row 1. A top-level row has none.
 */
function findParent(rows: readonly HierarchyRowModel[], index: number): HierarchyRowModel | undefined {
  const level = rows[index]?.level ?? 0
  return rows.slice(0, Math.max(0, index)).findLast(row => row.level < level)
}
