/*
 * Lists axioms under a heading, the stated ones first and, in the inferred view, the inferred ones
 * after them. Both lists are merged into one array of tagged rows, which a virtual list draws; the
 * tag picks how a row is built. Handlers for the rows are passed through untouched, so the section
 * itself handles only adding. A new axiom is entered either through the caller's `onAddClick` or
 * in an inline editor below the rows, whose open state is kept here. The heading is also exported
 * on its own, together with the spacing rule for empty sections.
 */
import { Plus } from "lucide-react"
import { type KeyboardEvent, type ReactNode, useState } from "react"
import { classNames } from "../ui/classNames.ts"
import { VirtualList } from "../ui/VirtualList.tsx"
import { AxiomInlineEditor } from "./AxiomInlineEditor.tsx"
import { AxiomRow, type AxiomRowHandlers } from "./AxiomRow.tsx"
import type { AxiomEntry } from "./classItem.ts"
import { focusNeighbour, focusStop } from "./rowFocus.ts"

export type SectionTheme = "yellow" | "blue" | "green" | "orange" | "purple"

/**
 * The `Record` type demands an entry for each theme, so a new theme without a bar does not
 * compile. Orange and yellow look the same here.
 */
const bars: Readonly<Record<SectionTheme, string>> = {
  blue: "border-info/40",
  green: "border-success/40",
  orange: "border-warning/40",
  yellow: "border-warning/40",
  purple: "border-individual/40",
}

/**
 * `sectionName` is left out because the section hands its own title to the stated rows.
 */
interface AxiomSectionProps extends Omit<AxiomRowHandlers, "sectionName"> {
  readonly title: string
  readonly axioms: readonly AxiomEntry[] | undefined
  /** Shown after the stated ones in the inferred view. */
  readonly inferredAxioms?: readonly AxiomEntry[] | undefined
  readonly viewMode?: "asserted" | "inferred"
  /** Takes a new axiom as text, from the section's own editor; used only without `onAddClick`. */
  readonly onAdd?: (text: string) => void
  readonly onAddClick?: (() => void) | undefined
  readonly emptyMessage?: string | undefined
  readonly activeOntologyIri?: string
  readonly themeColor?: SectionTheme
  /**
   * Called for stated rows only; inferred rows carry no note.
   */
  readonly renderRowFooter?: (axiom: AxiomEntry) => ReactNode
}

/**
 * With 5 rows the list has its natural height and the heading shows no count; with 6 the heading
 * shows "6" and the list scrolls within a fixed maximum height.
 */
const rowsWithoutScrolling = 5

/** A titled list of axioms. */
export function AxiomSection({
  title,
  axioms = [],
  inferredAxioms = [],
  viewMode = "asserted",
  onAdd,
  onAddClick,
  emptyMessage = "No axioms defined",
  activeOntologyIri,
  themeColor,
  renderRowFooter,
  ...handlers
}: AxiomSectionProps) {
  const [isAdding, setAdding] = useState(false)
  const { isViewOnly, onViewOnlyAction } = handlers
  // The tag comes from the list an axiom arrived in, not from the axiom's own flag.
  const rows = [
    ...axioms.map(axiom => ({ axiom, isInferred: false })),
    ...(viewMode === "inferred" ? inferredAxioms : []).map(axiom => ({ axiom, isInferred: true })),
  ]
  const isLong = rows.length > rowsWithoutScrolling
  // Same order as for editing a row: view-only first, then the caller's own dialog, then the
  // inline editor.
  const add = () => {
    if (isViewOnly) onViewOnlyAction?.()
    else if (onAddClick) onAddClick()
    else setAdding(true)
  }

  // The handlers are spread first so that the props set here take precedence. `isInferred` is not
  // passed, so a stated row still falls back on the axiom's own flag and loses its actions if that
  // is set.
  const statedRow = (axiom: AxiomEntry) => (
    <AxiomRow
      {...handlers}
      axiom={axiom}
      sectionName={title}
      ontologyIri={axiom.ontologyIri}
      isInActiveOntology={axiom.ontologyIri === activeOntologyIri}
      note={renderRowFooter?.(axiom)}
    />
  )
  const { properties, dataProperties, onNavigate, projectId, parentEntityIri } = handlers
  // Gets no edit or delete callback and no conflict set, so an inferred row is read-only and never
  // marked as conflicting.
  const inferredRow = (axiom: AxiomEntry) => (
    <AxiomRow
      {...{ axiom, properties, dataProperties, onNavigate, projectId, parentEntityIri }}
      isInferred
      ontologyIri="Inferred by reasoner"
    />
  )

  // A row's key joins tag, id and ancestor, since one axiom may be both stated and inferred or
  // come from several ancestors: id "a1" gives keys starting "false a1" and "true a1", which do
  // not collide. An open editor gives an empty section the wider spacing of a filled one.
  return (
    <section aria-label={title} className={sectionSpacing(rows.length === 0 && !isAdding)}>
      <SectionHeader
        title={title}
        note={isLong ? rows.length.toLocaleString() : rows.length === 0 && emptyMessage}
        isEmpty={rows.length === 0}
        themeColor={themeColor}
        onAdd={onAddClick || onAdd ? add : undefined}
      />
      {rows.length > 0 && (
        // What is typed between the rows needs more room.
        <div className={classNames("flex flex-col", isLong && "max-h-48 has-[textarea]:max-h-96")}>
          <VirtualList
            role="list"
            aria-label={title}
            items={rows}
            rowHeight={24}
            measured
            plainUpTo={100}
            itemKey={({ axiom, isInferred }) => `${isInferred} ${axiom.id} ${axiom.ancestorIri ?? ""}`}
            renderItem={({ axiom, isInferred }) => (isInferred ? inferredRow(axiom) : statedRow(axiom))}
          />
        </div>
      )}
      {isAdding && onAdd && (
        <div className="px-4">
          <AxiomInlineEditor
            onCancel={() => setAdding(false)}
            onSave={text => {
              // `onAdd` returns nothing to wait for, so the editor closes at once, whatever
              // becomes of the new axiom.
              onAdd(text)
              setAdding(false)
            }}
          />
        </div>
      )}
    </section>
  )
}

/** Empty sections stand close together. */
export function sectionSpacing(isEmpty: boolean): string {
  return isEmpty ? "my-px" : "my-2.5 first:mt-px"
}

/** With something to add the whole heading is its button. An empty section is no more than its heading. */
export function SectionHeader({
  title,
  note,
  isEmpty,
  themeColor,
  onAdd,
}: {
  readonly title: string
  /** How many rows there are where not all are in sight, or that there are none. */
  readonly note?: ReactNode
  readonly isEmpty: boolean
  readonly themeColor: SectionTheme | undefined
  /**
   * Undefined turns the heading into plain text that cannot be focused.
   */
  readonly onAdd: (() => void) | undefined
}) {
  const look = classNames(
    "flex h-6 w-full items-center gap-2 border-l-3 pr-3 pl-[13px] text-left text-sm font-semibold",
    isEmpty ? "text-faint" : "text-muted",
    themeColor ? bars[themeColor] : "border-transparent [font-variant:small-caps]",
  )
  // The browser's default for a key is suppressed only when `focusNeighbour` reports that it dealt
  // with it; other keys, such as Enter on the button, keep working.
  const onKeyDown = (event: KeyboardEvent<HTMLElement>) => {
    if (focusNeighbour(event)) event.preventDefault()
  }
  const text = (
    <>
      <span className="truncate">{title}</span>
      <span className="font-normal text-faint tabular-nums">{note}</span>
    </>
  )
  if (!onAdd) return <h3 className={look}>{text}</h3>
  return (
    <h3>
      <button
        type="button"
        {...focusStop}
        title={`Add ${title} (Enter when focused)`}
        onClick={onAdd}
        onKeyDown={onKeyDown}
        className={classNames(
          look,
          "hover:bg-hover hover:text-ink focus-visible:bg-accent-tint focus-visible:-outline-offset-2",
        )}
      >
        {text}
        <span aria-hidden className="min-w-0 flex-1 truncate font-normal text-faint">
          {!themeColor && (
            <span className="opacity-0 in-focus-visible:opacity-100">(Press Enter to add)</span>
          )}
        </span>
        <Plus size={14} aria-hidden className="text-faint" />
      </button>
    </h3>
  )
}
