/*
 * Draws one entity of the hierarchy as a tree item, with its expander, badge, name or rename
 * field, inferences, lock, viewers and instance count. Apart from the drop highlight all state
 * comes in as props, and every gesture goes out through the shared actions record. That record has
 * to stay the same object between renders, or memo could not skip the rows that did not change.
 * The row does not know what is being dragged; it asks the actions whether a drag may start or end
 * on it.
 */
import { ChevronDown, ChevronRight, Eye, Lock } from "lucide-react"
import { memo, useState } from "react"
import { shortIriName } from "../core/iriNames.ts"
import type { EntityKind } from "../ontology/entityItem.ts"
import { entityKindLooks } from "../ontology/entityKinds.ts"
import type { HierarchyNode, HierarchyRowModel } from "../ontology/HierarchyNode.ts"
import { classNames } from "../ui/classNames.ts"
import { EntityTypeBadge } from "../ui/EntityTypeIcon.tsx"
import { FittingLine } from "../ui/FittingLine.tsx"
import { InlineRenameInput } from "../ui/InlineRenameInput.tsx"
import { inkOf } from "../ui/inkOf.ts"
import { LongName } from "../ui/LongName.tsx"
import { Spinner } from "../ui/Spinner.tsx"

/** What a row tells the panel; one record for all rows, the same for the panel's life. */
export interface HierarchyRowActions {
  select(row: HierarchyRowModel): void
  toggle(id: string): void
  openMenu(row: HierarchyRowModel, at: { readonly x: number; readonly y: number }): void
  startRename(node: HierarchyNode): void
  confirmRename(id: string, label: string): void
  cancelRename(): void
  /**
   * False refuses the drag, and the row then cancels it.
   */
  startDrag(row: HierarchyRowModel): boolean
  /**
   * Asked at every dragover event, which browsers fire continuously during a drag, so the answer
   * has to be cheap. It gets no target: it is about the drag as a whole, not about this row.
   */
  allowsDrop(): boolean
  drop(target: HierarchyNode): void
  /**
   * Browsers send dragend to the dragged row after a drop as well as after a drag that was given
   * up, so this can follow `drop`.
   */
  endDrag(): void
}

export interface RowViewer {
  readonly username: string
  readonly color: string
}

interface HierarchyRowProps {
  readonly row: HierarchyRowModel
  readonly kind: EntityKind
  readonly text: string
  readonly tooltip: string
  readonly isSelected: boolean
  /** Of all rows of the selected entity the one from which the arrow keys go on. */
  readonly isCurrent: boolean
  readonly isExpanded: boolean
  readonly isLoading: boolean
  readonly isDragged: boolean
  /**
   * Only sets the HTML attribute; startDrag can still refuse when the drag begins.
   */
  readonly isDraggable: boolean
  readonly isRenamed: boolean
  /** Shows what the entity is equal to, or of which type, beside its name. */
  readonly showsInferences: boolean
  /** Says how many individuals a class has. */
  readonly countsInstances: boolean
  /** The class stands in several rows. */
  readonly isRepeated: boolean
  /** Given in trees for choosing several; undefined elsewhere. */
  readonly isChecked: boolean | undefined
  /** Given where another entity has the same name: its IRI or a short form of it. */
  readonly iri: string | undefined
  /** From where on the name differs from one that looks alike. */
  readonly tellingFrom: number | undefined
  /** The text that a search has looked for; empty without one. */
  readonly searched: string
  /** By which other label that has found it. */
  readonly foundLabel: string | undefined
  /** Only shown because a match stands above or below it. */
  readonly isCompany: boolean
  /** Why the entity cannot be chosen. */
  readonly unavailable: string | undefined
  /**
   * Holds the name of whoever has the lock, not a flag; undefined means that nobody else does.
   */
  readonly lockedBy: string | undefined
  readonly viewers: readonly RowViewer[] | undefined
  readonly actions: HierarchyRowActions
}

/** One line of the hierarchy panel. */
export const HierarchyRow = memo(function HierarchyRow(props: HierarchyRowProps) {
  const { row, isSelected, isDragged, isRenamed, isChecked, unavailable } = props
  const { lockedBy, viewers, actions } = props
  const { node, level } = row
  // Local to the row, so that moving a drag across the tree renders just the rows it enters and
  // leaves.
  const [isDropTarget, setDropTarget] = useState(false)
  // Computed once for two uses: the accessible name below and the visible marks near the end of
  // the row.
  const inferences = inferencesOf(props)
  // A count of 0 is treated like a missing one, so empty classes show no number and announce none.
  const instances =
    props.countsInstances && node.totalInstanceCount ? node.totalInstanceCount.toLocaleString() : undefined
  return (
    <div
      id={rowId(row)}
      role="treeitem"
      tabIndex={-1}
      aria-level={level + 1}
      aria-posinset={row.position}
      aria-setsize={row.siblings}
      aria-label={[
        [props.text, inferences.equivalents.join(", ")].filter(Boolean).join(" ≡ "),
        props.foundLabel,
        props.iri,
        ...inferences.types.map(({ label }) => label),
      ]
        .filter(Boolean)
        .join(" ")}
      aria-description={
        [
          instances && `${instances} instances`,
          lockedBy && `locked by ${lockedBy}`,
          viewers && whoIsViewing(viewers),
        ]
          .filter(Boolean)
          .join(", ") || undefined
      }
      aria-selected={isSelected}
      aria-expanded={node.hasChildren ? props.isExpanded : undefined}
      aria-checked={isChecked}
      aria-disabled={unavailable !== undefined || undefined}
      data-class-id={node.id}
      draggable={props.isDraggable}
      onClick={() => unavailable === undefined && actions.select(row)}
      onContextMenu={event => {
        // Keeps the browser's own menu from opening on top of this one.
        event.preventDefault()
        actions.openMenu(row, { x: event.clientX, y: event.clientY })
      }}
      onDragStart={event => {
        // Cancelling dragstart stops the drag before it begins.
        if (!actions.startDrag(row)) return event.preventDefault()
        event.dataTransfer.effectAllowed = "move"
        // Some browsers start a drag only if it carries data. The drop handler does not read this
        // value; it passes on just the target.
        event.dataTransfer.setData("text/plain", node.id)
      }}
      onDragOver={event => {
        // A dragover that is not cancelled tells the browser that nothing may be dropped here, so
        // returning early is what refuses the drop.
        if (!actions.allowsDrop()) return
        event.preventDefault()
        event.dataTransfer.dropEffect = "move"
        // The dragged row takes part in dragover too, but is not marked as a target for itself.
        setDropTarget(!isDragged)
      }}
      onDragLeave={() => setDropTarget(false)}
      onDrop={event => {
        // Stops the browser from doing something of its own with the dropped text. The highlight
        // is cleared by hand, because a drop is not followed by a dragleave.
        event.preventDefault()
        setDropTarget(false)
        actions.drop(node)
      }}
      onDragEnd={actions.endDrag}
      style={{ paddingLeft: indentOf(level), backgroundSize: Math.min(level, wideSteps) * 16 }}
      className={classNames(
        "tree-guides flex h-6 items-center gap-1 pr-2 whitespace-nowrap select-none outline-none",
        isSelected ? "bg-accent-pressed" : "hover:bg-hover",
        props.isCurrent &&
          "group-focus-visible/tree:ring-1 group-focus-visible/tree:ring-accent group-focus-visible/tree:ring-inset",
        isDragged && "opacity-50",
        isDropTarget && "bg-accent-tint ring-2 ring-accent ring-inset",
      )}
    >
      <Expander {...props} />
      {isChecked !== undefined && (
        <input
          type="checkbox"
          tabIndex={-1}
          aria-label={props.text}
          checked={isChecked}
          disabled={unavailable !== undefined}
          onChange={() => actions.select(row)}
          onClick={event => event.stopPropagation()}
          className="size-3.5 accent-accent"
        />
      )}
      <KindBadge {...props} />
      {isRenamed ? (
        <InlineRenameInput
          initialValue={node.label}
          onConfirm={text => actions.confirmRename(node.id, text)}
          onCancel={actions.cancelRename}
        />
      ) : (
        <LongName
          text={props.text}
          searched={props.searched}
          tellingFrom={props.tellingFrom}
          title={props.tooltip}
          onDoubleClick={() => actions.startRename(node)}
          className={classNames(
            isSelected && "font-semibold",
            props.isCompany && !isSelected && "text-faint",
            unavailable !== undefined && "text-faint",
            node.isUnsatisfiable && "font-bold text-error",
          )}
        />
      )}
      {props.foundLabel && (
        <LongName
          text={props.foundLabel}
          searched={props.searched}
          // Its beginning says enough, and leaves room for the name.
          tellingFrom={props.foundLabel.length}
          title={props.foundLabel}
          className="max-w-1/3 shrink-0 text-sm text-muted"
        />
      )}
      {props.iri && (
        // It gives way before the name does, and its end tells most.
        <span dir="rtl" className="min-w-0 shrink-[99999] truncate font-mono text-xs text-faint">
          <bdi dir="ltr">{props.iri}</bdi>
        </span>
      )}
      {unavailable && <span className="shrink-0 text-sm text-faint">({unavailable})</span>}
      <Inferences {...inferences} />
      {lockedBy !== undefined && (
        <span
          title={`Locked by ${lockedBy} — editing in progress`}
          data-drawn={lockedBy}
          className={classNames(drawn, "flex shrink-0 items-center gap-1 text-xs text-warning")}
        >
          <Lock size={11} aria-hidden />
        </span>
      )}
      {viewers && !isRenamed && <Viewers viewers={viewers} />}
      {instances && (
        <span
          title="Instances"
          data-drawn={instances}
          className={classNames(drawn, "ml-auto shrink-0 pl-2 text-xs text-muted tabular-nums")}
        />
      )}
    </div>
  )
})

/** They leave the row to its name. */
function Viewers({ viewers }: { readonly viewers: readonly RowViewer[] }) {
  // The short form shows just the number, and without a color, since it stands for several people
  // at once.
  const count = viewers.length.toLocaleString()
  return (
    <FittingLine
      title={whoIsViewing(viewers)}
      short={<Viewer name={count} />}
      className="h-4 min-w-9 flex-1 text-xs text-muted"
    >
      {viewers.map(({ username, color }) => (
        <Viewer key={username} name={username} color={inkOf(color)} />
      ))}
    </FittingLine>
  )
}

/**
 * The name is not in the markup as text: it sits in data-drawn and appears after the icon as
 * generated content. Screen readers learn of the viewers from the row's aria-description.
 */
function Viewer({ name, color }: { readonly name: string; readonly color?: string }) {
  return (
    <span
      style={{ color }}
      data-drawn={name}
      className={classNames(drawn, "mr-1 flex shrink-0 items-center gap-1")}
    >
      <Eye size={11} aria-hidden />
    </span>
  )
}

/**
 * Serves both the tooltip and the row's description. One viewer gives "u1 is viewing this item",
 * two give "u1, u2 are viewing this item".
 */
function whoIsViewing(viewers: readonly RowViewer[]): string {
  const names = viewers.map(({ username }) => username).join(", ")
  return `${names} ${viewers.length === 1 ? "is" : "are"} viewing this item`
}

/** What stands in a row without being part of its name is drawn by the style sheet. */
const drawn = "after:content-[attr(data-drawn)]"

/** Deep down the steps are small, so that names stay readable. */
const wideSteps = 6

/**
 * Steps are 16 pixels up to level 6 and 4 pixels beyond, plus 4 at the start: level 0 gives 4,
 * level 3 gives 52, level 6 gives 100 and level 8 gives 96 + 8 + 4 = 108. The guide lines in the
 * row's style use the same limit, so changing wideSteps moves both.
 */
function indentOf(level: number): number {
  return Math.min(level, wideSteps) * 16 + Math.max(0, level - wideSteps) * 4 + 4
}

/**
 * Built from the row's key, since an entity can stand in several rows and its own id would then
 * occur twice. An HTML id must not contain spaces, so "hierarchy-row a b" becomes
 * "hierarchy-row·a·b". Whoever looks up a row's element has to go through this function.
 */
export function rowId(row: HierarchyRowModel): string {
  return `hierarchy-row ${row.key}`.replaceAll(" ", "·")
}

function Expander({ row, kind, isExpanded, isLoading, actions }: HierarchyRowProps) {
  // The empty span is as wide as the button, so that names on one level line up. A node without
  // known children still gets the button while it is loading, because the spinner is drawn inside
  // it.
  if (!entityKindLooks[kind].isTree || (!row.node.hasChildren && !isLoading)) {
    return <span className="w-4 shrink-0" />
  }
  const Chevron = isExpanded ? ChevronDown : ChevronRight
  return (
    <button
      type="button"
      tabIndex={-1}
      aria-label={isExpanded ? "Collapse" : "Expand"}
      disabled={isLoading}
      onClick={event => {
        // Without this the click would reach the row and select the entity as well.
        event.stopPropagation()
        actions.toggle(row.node.id)
      }}
      onDoubleClick={event => event.stopPropagation()}
      className="flex size-4 shrink-0 items-center justify-center rounded-sm text-faint hover:text-ink"
    >
      {isLoading ? <Spinner size={12} /> : <Chevron size={14} />}
    </button>
  )
}

function KindBadge({ row, kind, isRepeated }: HierarchyRowProps) {
  const { type, singular } = entityKindLooks[kind]
  const { node } = row
  // A class counts as defined by its flag or by any equivalent class that is listed. Being
  // repeated wins in the tooltip, but the badge is told about both.
  const isDefined =
    kind === "Classes" &&
    Boolean(node.isDefined || node.equivalentClassesAxioms?.length || node.equivalentClasses?.length)
  const tooltip = isRepeated
    ? "This class has multiple parent classes — it appears once under each parent (correct OWL behavior)"
    : isDefined
      ? "Defined class (has equivalent classes)"
      : singular
  return <EntityTypeBadge type={type} isDefined={isDefined} isRepeated={isRepeated} tooltip={tooltip} />
}

function propertyName(text: string, names: HierarchyNode["names"]): string {
  // Unwraps one level and calls itself for the rest: "inverse(inverse(p))" yields "inverse(p)",
  // then "p", and the wrappers are put back around the readable name. A name without a known label
  // falls back to the short form of its IRI.
  const inverse = /^inverse\((.*)\)$/.exec(text)?.[1]
  return inverse ? `inverse(${propertyName(inverse, names)})` : (names?.[text]?.label ?? shortIriName(text))
}

/** What a reasoner has found out about the entity: names that mean the same, and types. */
function inferencesOf({ row: { node }, kind, showsInferences }: HierarchyRowProps) {
  // Equivalent classes are listed in every view, equivalent properties only where inferences are
  // shown. Entries come either as plain strings, which still need a readable name, or as objects
  // that bring their label.
  const equivalents = [
    ...(node.equivalentClasses ?? []),
    ...(showsInferences ? (node.equivalentProperties ?? []) : []),
  ].map(entry => (typeof entry === "string" ? propertyName(entry, node.names) : entry.label))
  // For other kinds, and where inferences are not shown, the list is empty, so neither the marks
  // nor the accessible name mention types.
  const types = showsInferences && kind === "Individuals" ? (node.inferredTypes ?? []) : []
  return { equivalents, types }
}

/**
 * Its props are the return type of inferencesOf, so a change there is checked here. The
 * equivalents may be cut short when room is scarce, while the types keep their width.
 */
function Inferences({ equivalents, types }: ReturnType<typeof inferencesOf>) {
  return (
    <>
      {equivalents.length > 0 && <span className="truncate text-muted">≡ {equivalents.join(", ")}</span>}
      {types.map(type => (
        <span
          key={type.iri}
          title={type.iri}
          className="shrink-0 rounded-sm bg-hover px-1 text-xs text-muted"
        >
          {type.label}
        </span>
      ))}
    </>
  )
}
