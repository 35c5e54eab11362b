import { Plus } from "lucide-react"
import { type KeyboardEvent, type ReactNode, useState } from "react"
import { classNames } from "../ui/classNames.ts"
import { VirtualList } from "../ui/VirtualList.tsx"
import { AxiomInlineEditor } from "./AxiomInlineEditor.tsx"
import { AxiomRow, type AxiomRowHandlers } from "./AxiomRow.tsx"
import type { AxiomEntry } from "./classItem.ts"
import { focusNeighbour, focusStop } from "./rowFocus.ts"

export type SectionTheme = "yellow" | "blue" | "green" | "orange" | "purple"

const bars: Readonly<Record<SectionTheme, string>> = {
  blue: "border-info/70",
  green: "border-success/70",
  orange: "border-warning/70",
  yellow: "border-warning/70",
  purple: "border-accent/70",
}

interface AxiomSectionProps extends Omit<AxiomRowHandlers, "sectionName"> {
  readonly title: string
  readonly axioms: readonly AxiomEntry[] | undefined
  /** Shown after the stated ones in the inferred view. */
  readonly inferredAxioms?: readonly AxiomEntry[] | undefined
  readonly viewMode?: "asserted" | "inferred"
  /** Takes a new axiom as text, from the section's own editor; used only without `onAddClick`. */
  readonly onAdd?: (text: string) => void
  readonly onAddClick?: () => void
  readonly emptyMessage?: ReactNode
  readonly activeOntologyIri?: string
  readonly themeColor?: SectionTheme
  readonly renderRowFooter?: (axiom: AxiomEntry) => ReactNode
}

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
  const rows = [
    ...axioms.map(axiom => ({ axiom, isInferred: false })),
    ...(viewMode === "inferred" ? inferredAxioms : []).map(axiom => ({ axiom, isInferred: true })),
  ]
  const isLong = rows.length > rowsWithoutScrolling
  const add = () => {
    if (isViewOnly) onViewOnlyAction?.()
    else if (onAddClick) onAddClick()
    else setAdding(true)
  }

  const statedRow = (axiom: AxiomEntry) => (
    // What belongs under a row stands beside it where there is room.
    <div className="flex flex-wrap items-center">
      <AxiomRow
        {...handlers}
        axiom={axiom}
        sectionName={title}
        ontologyIri={axiom.ontologyIri}
        isInActiveOntology={axiom.ontologyIri === activeOntologyIri}
      />
      {renderRowFooter?.(axiom)}
    </div>
  )
  const { properties, dataProperties, onNavigate } = handlers
  const inferredRow = (axiom: AxiomEntry) => (
    <AxiomRow
      {...{ axiom, properties, dataProperties, onNavigate }}
      isInferred
      ontologyIri="Inferred by reasoner"
    />
  )

  return (
    <section aria-label={title}>
      <SectionHeader
        title={title}
        count={isLong ? rows.length : undefined}
        themeColor={themeColor}
        onAdd={onAddClick || onAdd ? add : undefined}
      />
      {rows.length > 0 ? (
        <div className={classNames("flex flex-col", isLong && "max-h-48")}>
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
      ) : (
        !isAdding && <div className="min-h-1 px-4 text-sm text-faint">{emptyMessage}</div>
      )}
      {isAdding && onAdd && (
        <div className="px-4">
          <AxiomInlineEditor
            onCancel={() => setAdding(false)}
            onSave={text => {
              onAdd(text)
              setAdding(false)
            }}
          />
        </div>
      )}
    </section>
  )
}

/** With something to add the whole heading is its button. */
export function SectionHeader({
  title,
  count,
  themeColor,
  onAdd,
}: {
  readonly title: string
  /** Told where not all rows are in sight. */
  readonly count?: number | undefined
  readonly themeColor: SectionTheme | undefined
  readonly onAdd: (() => void) | undefined
}) {
  const look = classNames(
    "flex h-7 w-full items-center gap-2 border-l-3 pr-3 pl-[13px] text-left text-sm font-semibold text-muted focus-visible:bg-accent-hover focus-visible:-outline-offset-2",
    themeColor ? bars[themeColor] : "border-transparent [font-variant:small-caps]",
  )
  const onKeyDown = (event: KeyboardEvent<HTMLElement>) => {
    if (focusNeighbour(event)) event.preventDefault()
  }
  const number = count !== undefined && (
    <span aria-hidden className="font-normal text-faint tabular-nums">
      {count.toLocaleString()}
    </span>
  )
  if (!onAdd) {
    return (
      <h3 className={look}>
        {title}
        {number}
      </h3>
    )
  }
  return (
    <h3>
      <button
        type="button"
        {...focusStop}
        title={`Add ${title} (Enter when focused)`}
        onClick={onAdd}
        onKeyDown={onKeyDown}
        className={classNames(look, "hover:bg-hover hover:text-ink")}
      >
        <span className="truncate">{title}</span>
        {number}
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
