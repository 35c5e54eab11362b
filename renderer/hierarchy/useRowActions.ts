/*
 * Keeps which row is chosen, dragged or has its menu open, and joins this with the rename lock and
 * the presence of others into one record of row actions. That record is built once, while its
 * actions read the props and the drag of the latest render through a ref. A drag begins in
 * `startDrag` and is cleared by `drop` or `endDrag`.
 */
import { useEffect, useEffectEvent, useMemo, useRef, useState } from "react"
import type { HierarchyNode, HierarchyRowModel } from "../ontology/HierarchyNode.ts"
import { hasContextMenu } from "./HierarchyContextMenu.tsx"
import type { HierarchyRowActions } from "./HierarchyRow.tsx"
import type { EntityHierarchyPanelProps } from "./hierarchyPanelProps.ts"
import { useRenameLock } from "./useRenameLock.ts"
import { useRowPresence } from "./useRowPresence.ts"

interface Point {
  readonly x: number
  readonly y: number
}

/** What can be done with the rows of a tree or list, and which of them is chosen, dragged, renamed or has its menu open. */
export function useRowActions<Node extends HierarchyNode>(props: EntityHierarchyPanelProps<Node>) {
  const [menu, setMenu] = useState<{ readonly row: HierarchyRowModel; readonly at: Point } | null>(null)
  // The row's key, not the entity's id: a class under two parents has two rows with the same id.
  const [chosenKey, setChosenKey] = useState<string>()
  const [dragged, setDragged] = useState<HierarchyRowModel | null>(null)
  const rename = useRenameLock()
  const presence = useRowPresence()

  // With `hideToolbarActions` a selection does not count, just as `select` then announces nothing.
  const isSomethingSelected = Boolean(props.selectedItem) && !props.hideToolbarActions
  const wasSomethingSelected = useRef(false)
  // Calls the `leave` of the latest render, so the effect below need not run again whenever that
  // function changes.
  const leave = useEffectEvent(presence.leave)
  useEffect(() => {
    // Else others still see this user at a class that was deleted, once that is back.
    if (wasSomethingSelected.current && !isSomethingSelected) leave()
    wasSomethingSelected.current = isSomethingSelected
  }, [isSomethingSelected])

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
        // Where `onRenameItem` is not given, nothing happens at all, not even `onViewOnlyAction`.
        if (current().onRenameItem) unlessViewOnly(() => latest.current.rename.start(node.id))
      },
      confirmRename: (id, label) => {
        current().onRenameItem?.(id, label)
        latest.current.rename.end()
      },
      cancelRename: () => latest.current.rename.end(),
      startDrag: row => {
        const { isViewOnly, entitiesTab, viewMode } = current()
        // Only classes in a view other than the inferred one can be dragged; false tells the row
        // that no drag began.
        if (isViewOnly || entitiesTab !== "Classes" || viewMode === "inferred") return false
        setDragged(row)
        return true
      },
      allowsDrop: () => latest.current.dragged !== null && current().viewMode !== "inferred",
      drop: target => {
        // The row is taken from the ref before the state is cleared. Its `parentId` goes along
        // because the id alone does not tell which of several parents the class was dragged from.
        // A drop on the same entity moves nothing.
        const row = latest.current.dragged
        setDragged(null)
        if (!row || current().isViewOnly || row.node.id === target.id) return
        current().onMoveClass?.(row.node.id, target.id, row.parentId)
      },
      endDrag: () => setDragged(null),
    }
    return { select, check, actions }
  }, [])
  const closeMenu = () => setMenu(null)
  return { select, check, actions, chosenKey, dragged, menu, closeMenu, rename, presence }
}
