/*
 * Brings the parts of one hierarchy display together: useHierarchyRows turns the props into a flat
 * list of rows, useRowActions supplies selection, renaming, dragging and the menu, and the
 * component hands both to header, search field, tree or placeholder. Header buttons, menu entries
 * and key presses on the whole document end in one `run` function, which calls onViewOnlyAction
 * instead of the command for users who may only look. Leaving the search field by key passes
 * through two states, leavingSearch and isArriving, so that choosing the match and focusing the
 * tree fall into separate renders. With hideToolbarActions set there is no header, splitter or
 * command key, and an empty list gets a different placeholder.
 */
import { useEffect, useEffectEvent, useRef, useState } from "react"
import { firePageEvent } from "../../protocol/pageEvents.ts"
import type { PrefixMapping } from "../../protocol/routes/header.ts"
import { hasWords } from "../../protocol/searchWords.ts"
import { localStore } from "../core/browserStorage.ts"
import { shortenIri } from "../core/iriNames.ts"
import { hasOntologyFocus, isDialogOpen } from "../editing/textFields.ts"
import { typeAhead } from "../editing/typedAhead.ts"
import { owlThing } from "../ontology/classItem.ts"
import type { EntityKind } from "../ontology/entityItem.ts"
import { entityKindLooks } from "../ontology/entityKinds.ts"
import {
  type HierarchyNode,
  type HierarchyRowModel,
  indexOfNode,
  loadMoreId,
} from "../ontology/HierarchyNode.ts"
import { topDataProperty, topObjectProperty } from "../ontology/propertyItem.ts"
import { commandOfKey, isPressed } from "../ui/command.ts"
import { keepFocusInside } from "../ui/keepFocusInside.ts"
import { Splitter } from "../ui/Splitter.tsx"
import { HierarchyContextMenu, hasContextMenu } from "./HierarchyContextMenu.tsx"
import { HierarchyHeader } from "./HierarchyHeader.tsx"
import { LoadingRows, NoChoice, NoneYet, NoRows } from "./HierarchyPlaceholder.tsx"
import { HierarchyRow } from "./HierarchyRow.tsx"
import { HierarchySearch } from "./HierarchySearch.tsx"
import { HierarchyTip } from "./HierarchyTip.tsx"
import { HierarchyTree } from "./HierarchyTree.tsx"
import {
  type AddMode,
  commandsOf,
  type HierarchyCommand,
  type HierarchyContext,
  hierarchyViews,
} from "./hierarchyCommands.ts"
import { bestMatch } from "./hierarchyFilter.ts"
import type { EntityHierarchyPanelProps } from "./hierarchyPanelProps.ts"
import { LoadMoreRow } from "./LoadMoreRow.tsx"
import { useHierarchyRows } from "./useHierarchyRows.ts"
import { useRowActions } from "./useRowActions.ts"

const widthKey = "kelvarin_tree_width"
/**
 * These defaults live outside the component so that an absent prop is the same object in every
 * render. A literal in the destructuring would be new each time and look like a change to whatever
 * compares it.
 */
const noIds: readonly string[] = []
const noLoading: ReadonlySet<string> = new Set()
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
    loadingNodes = noLoading,
    searchQuery = "",
    viewMode = "asserted",
    displayMode = "label",
    prefixes = noPrefixes,
    hideToolbarActions = false,
    multiSelectMode = false,
    selectedProperties = noIds,
    isViewOnly = false,
  } = props
  const look = entityKindLooks[kind]
  const isInferredView = viewMode === "inferred"

  // The stored width is read once, when the panel mounts. A missing entry or one that is no number
  // becomes 0 or NaN, both falsy, so the width falls back to 320.
  const [width, setWidth] = useState(() => Number(localStore.get(widthKey)) || 320)
  const { select, check, actions, chosenKey, dragged, menu, closeMenu, rename, presence } =
    useRowActions(props)

  // `searched` is the text these rows were computed for and can lag behind searchQuery.
  // `matchedIds` names the real hits among the rows; the others are only there to keep a hit
  // company.
  const shownRows = useHierarchyRows(props)
  const { rows, expanded, matchedIds, searched } = shownRows

  // An entity can stand in several rows, so the lookup also gets chosenKey. Further down rows are
  // compared by key and not by node id, which leaves one row as the current one and one with the
  // rename field. Without a matching row the value is undefined.
  const renamedRow = rows[indexOfNode(rows, rename.nodeId, chosenKey)]
  const selectedRow = rows[indexOfNode(rows, selectedItem?.id, chosenKey)]

  // The row may still be on its way to the tree. Whoever goes on meanwhile does not want to rename it when it comes.
  const isRenameLeft =
    rename.nodeId !== null && renamedRow === undefined && selectedItem?.id !== rename.nodeId
  const endRename = useEffectEvent(rename.end)
  // For example, a rename waits for node A, which has no row yet. While A is the selected item
  // nothing happens; once B is selected, isRenameLeft turns true and the rename ends, so A will
  // not open a field when its row arrives.
  useEffect(() => {
    if (isRenameLeft) endRename()
  }, [isRenameLeft])

  // Given a row, the context is about that row's entity; without one it is about the selected
  // item, or null if there is none. The header and the keys pass no row, so select, changeIri,
  // setParent and addNote are undefined for them, while rename needs only an entity.
  const contextOf = (row?: HierarchyRowModel): HierarchyContext => {
    const entity = row?.node ?? selectedItem ?? null
    const { onRenameItem, onChangeEntityIri, onQuickSetParent, onQuickAddNote } = props
    // Gives undefined unless both the callback and a row exist, so a command can tell from the
    // missing function that it does not apply. Otherwise the row's node is bound in, and the
    // command can call it without arguments.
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
      changeIri: about(onChangeEntityIri && (node => rename.isFree(node.id) && onChangeEntityIri(node))),
      setParent: about(onQuickSetParent),
      addNote: about(onQuickAddNote),
      makeSiblingsDisjoint: props.onMakeSiblingsDisjoint,
    }
  }
  // The default context is built at the moment of the call, so a key press acts on what is
  // selected then. The context menu passes its own, which may be about a row that is not selected.
  const run = (command: HierarchyCommand, context = contextOf()) =>
    isViewOnly ? props.onViewOnlyAction?.() : command.run(context)

  // The keys for switching the view are handled before the hideToolbarActions check, so they work
  // in pickers too if onViewModeChange is given. Everything after that check is for the full
  // panel.
  const onKeyDown = useEffectEvent((event: KeyboardEvent) => {
    const mode = hierarchyViews.find(({ key }) => isPressed(key, event))?.mode
    if (mode && !takesLetters(event.target)) props.onViewModeChange?.(mode)
    if (hideToolbarActions) return
    const command = commandOfKey(commandsOf(kind), event, contextOf())
    // All three conditions must hold before preventDefault, or keys meant for other parts of the
    // page would lose their normal effect. For users who may only look the key is still taken, and
    // `run` then tells them why nothing happens.
    if (!command || typeAhead(event) || !hasOntologyFocus()) return
    event.preventDefault()
    run(command)
  })
  // Registered once per mount and removed with the same function. The empty dependency list is
  // enough because an effect event sees the props and state of the latest render.
  useEffect(() => {
    document.addEventListener("keydown", onKeyDown)
    return () => document.removeEventListener("keydown", onKeyDown)
  }, [])

  // Whoever leaves the search field by a key arrives at the best match, as soon as that is known.
  const panel = useRef<HTMLElement>(null)
  // The button for the first class goes with its work, the one for deleting is disabled by it.
  useEffect(() => keepFocusInside(panel.current), [])
  // Does nothing while a placeholder stands where the tree would be.
  const focusTree = () => panel.current?.querySelector<HTMLElement>('[role="tree"]')?.focus()
  // Null means that nobody is leaving. The empty string is a real value, for leaving an empty
  // field, so this state must be compared with null and not tested for truth.
  const [leavingSearch, setLeavingSearch] = useState<string | null>(null)
  const [isArriving, setArriving] = useState(false)
  // Only real hits compete, not the rows shown for company. If the best node stands in several
  // rows, the first is taken. A text without any hit returns early and leaves the focus where it
  // is; an empty text selects nothing and just moves on to the tree.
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
  // Waits until the rows belong to the text that was left. If someone types "pers" and leaves
  // while `searched` is still "pe", the first run returns, and the run after `searched` becomes
  // "pers" goes on. The state is cleared before choosing, so later results for the same text do
  // not select again.
  useEffect(() => {
    if (leavingSearch === null || leavingSearch !== searched) return
    setLeavingSearch(null)
    leaveSearch(leavingSearch)
  }, [leavingSearch, searched])
  // Only now has everybody taken over the choice, which the next key may confirm.
  const arrive = useEffectEvent(() => {
    // Has to go back to false, or the next arrival would not change the state and its effect would
    // not run.
    setArriving(false)
    focusTree()
  })
  useEffect(() => {
    if (isArriving) arrive()
  }, [isArriving])

  // Collects the parents whose children are in sight: the parent of each seen row, and the row
  // itself if it is expanded. For an expanded root A with a collapsed child B, flatMap gives [[],
  // "A", "A", []], flat() drops the empty lists, and the Set leaves ["A"].
  const showParents = (seen: readonly HierarchyRowModel[]) => {
    const ids = seen.flatMap(({ node, parentId }) => [parentId ?? [], expanded.has(node.id) ? node.id : []])
    props.onShowParents?.([...new Set(ids.flat())])
  }

  // The placeholders ask for an AddMode and not for a command, so they bypass `run` and need the
  // same check for view-only users here.
  const add = (mode: AddMode) => (isViewOnly ? props.onViewOnlyAction?.() : props.onAddItem?.(mode))

  const renderRow = (row: HierarchyRowModel) => {
    const { node } = row
    // This id marks a row that is no entity but asks for more of its level, so it has to be caught
    // before anything looks up a label for it.
    if (node.id === loadMoreId) {
      return <LoadMoreRow {...props} level={row.level} tree={filteredData} />
    }
    // The lookups in `shared` and `telling` below go by this displayed text, not by the id, since
    // they are about names that look the same on screen.
    const { text, tooltip } = shownRows.labelOf(node)
    return (
      <HierarchyRow
        row={row}
        kind={kind}
        text={text}
        tooltip={tooltip}
        isSelected={selectedItem?.id === node.id}
        isCurrent={selectedRow?.key === row.key}
        isExpanded={expanded.has(node.id)}
        isLoading={loadingNodes.has(node.id)}
        isDragged={dragged?.key === row.key}
        isDraggable={kind === "Classes" && !isInferredView && props.onMoveClass !== undefined}
        isRenamed={renamedRow?.key === row.key}
        showsInferences={isInferredView || hideToolbarActions}
        countsInstances={props.countsInstances ?? false}
        isRepeated={shownRows.repeated.has(node.id)}
        isChecked={multiSelectMode ? selectedProperties.includes(node.id) : undefined}
        iri={
          shownRows.shared.has(text)
            ? hideToolbarActions
              ? node.id
              : shortenIri(node.id, prefixes)
            : undefined
        }
        tellingFrom={shownRows.telling.get(text)}
        searched={searched}
        foundLabel={searched && !hasWords(text, searched) ? props.foundLabels?.get(node.id) : undefined}
        isCompany={matchedIds !== undefined && !matchedIds.has(node.id) && !hasWords(text, searched)}
        unavailable={props.unavailable?.get(node.id)}
        lockedBy={presence.heldByOther(node.id)}
        viewers={presence.viewers(node.id)}
        actions={actions}
      />
    )
  }

  // The width goes in as a CSS variable because only the md breakpoint and above use it. On
  // narrower screens and in pickers the panel takes the full width, and the splitter is hidden or
  // left out.
  return (
    <section
      ref={panel}
      aria-label={look.label}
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
            inferenceGap={props.inferenceGap}
            isViewOnly={isViewOnly}
            onViewModeChange={props.onViewModeChange}
            onDisplayModeChange={props.onDisplayModeChange}
            onRun={run}
            onOpenPreferences={props.onOpenPreferences}
            onOpenMenu={
              hasContextMenu(kind)
                ? at => {
                    // The selected entity may have no row at the moment, for instance when a
                    // search does not show it. Then there is nothing to attach a menu to.
                    if (selectedRow) actions.openMenu(selectedRow, at)
                  }
                : undefined
            }
          />
        )}
        <HierarchySearch
          placeholder={props.searchWords?.placeholder ?? `Search ${look.label.toLowerCase()}...`}
          searchQuery={searchQuery}
          onSearchQueryChange={text => props.onSearchQueryChange?.(text)}
          onLeave={setLeavingSearch}
          depth={props.searchMatchSubtreeDepth ?? 5}
          onDepthChange={props.onSearchMatchSubtreeDepthChange}
        />
        {/* The rows tell it to the eye. */}
        <p role="status" className="sr-only">
          {searched && matchedIds && !props.isLoading && `${matchedIds.size.toLocaleString()} found`}
        </p>
        {props.isLoading ? (
          <LoadingRows kind={kind} />
        ) : rows.length > 0 ? (
          <HierarchyTree
            key={kind}
            kind={kind}
            madeRowId={props.madeRowId}
            place={props.place}
            onLeavePlace={props.onLeavePlace}
            sightings={props.sightings}
            rows={rows}
            selectedId={selectedItem?.id}
            chosenKey={chosenKey}
            searchQuery={searched}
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
          <NoChoice kind={kind} searchQuery={searchQuery} nothingFound={props.searchWords?.nothingFound} />
        ) : (
          <NoRows
            {...{ kind, searchQuery }}
            viewMode={props.isKindUnused ? "asserted" : viewMode}
            onAdd={add}
            failure={props.failure}
            onExplainContradiction={props.onExplainContradiction}
          />
        )}
        {!hideToolbarActions && !isInferredView && !searchQuery && isRootAlone(rows) && isRooted(kind) && (
          <NoneYet kind={kind} onAdd={isViewOnly ? undefined : () => add("sibling")} />
        )}
        {props.notice}
        {kind === "Classes" && !isInferredView && !hideToolbarActions && <HierarchyTip />}
      </div>
      {!hideToolbarActions && (
        <Splitter
          label="Drag to resize panel"
          size={width}
          min={280}
          max={720}
          onResize={width => {
            setWidth(width)
            localStore.set(widthKey, String(width))
          }}
          className="hidden md:block"
        />
      )}
      {menu && (
        <HierarchyContextMenu context={contextOf(menu.row)} at={menu.at} onRun={run} onClose={closeMenu} />
      )}
    </section>
  )
}

/** Fields do, and lists, where letters find an entry; a dialog stands before the tree. */
function takesLetters(target: EventTarget | null): boolean {
  // closest() also looks at the ancestors, so a key pressed on an element inside a list or menu
  // counts as typed there.
  const places = "input, textarea, select, [contenteditable], [role=listbox], [role=menu]"
  return isDialogOpen() || (target instanceof Element && target.closest(places) !== null)
}

/**
 * No return type is written on purpose of narrowing: TypeScript infers that `kind` is one of these
 * three, which is what NoneYet accepts. Declaring it as boolean would lose that, and the call
 * above would no longer compile.
 */
function isRooted(kind: EntityKind) {
  return kind === "Classes" || kind === "ObjectProperties" || kind === "DataProperties"
}

/**
 * An empty list has no root and gives false. So does a collapsed root that has children: its row
 * stands alone, but hasChildren shows that the ontology is not empty.
 */
function isRootAlone([root, ...others]: readonly HierarchyRowModel[]): boolean {
  const roots = [owlThing, topObjectProperty, topDataProperty]
  return root !== undefined && others.length === 0 && roots.includes(root.node.id) && !root.node.hasChildren
}
