/*
 * Puts stated and inferred axioms into one list of rows and draws it in a titled frame. Stated
 * rows get the full set of handlers, inferred ones only what they need to be displayed and
 * followed. The add button either calls the owner's `onAddClick` or opens the inline editor here,
 * whose text goes to `onAdd`; with neither callback there is no button.
 */
import { type ReactNode, useState } from "react"
import type { AxiomEntry } from "../../ontology/classItem.ts"
import { AxiomInlineEditor } from "../AxiomInlineEditor.tsx"
import { AxiomRow, type AxiomRowHandlers } from "../AxiomRow.tsx"
import { SectionFrame, type SectionTheme } from "../SectionFrame.tsx"

interface AxiomSectionProps extends Omit<AxiomRowHandlers, "sectionName"> {
  readonly title: string
  readonly meaning?: string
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
  readonly renderRowFooter?: (axiom: AxiomEntry) => ReactNode
}

/** A titled list of axioms. */
export function AxiomSection({
  title,
  meaning,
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
  // An axiom may be both stated and inferred under the same id. The flag is part of the row key
  // below, so the two rows stay distinct, as `false a1` and `true a1`.
  const rows = [
    ...axioms.map(axiom => ({ axiom, isInferred: false })),
    ...(viewMode === "inferred" ? inferredAxioms : []).map(axiom => ({ axiom, isInferred: true })),
  ]
  const add = () => {
    // The order matters: in view-only mode neither the owner's dialog nor the inline editor may
    // open, even when a callback is given.
    if (isViewOnly) onViewOnlyAction?.()
    else if (onAddClick) onAddClick()
    else setAdding(true)
  }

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
  // Picked by name instead of spreading `handlers`, so that edit and delete callbacks don't reach
  // inferred rows: there is no stated axiom behind them to change.
  const { properties, dataProperties, onNavigate, copy, parentEntityIri } = handlers
  const inferredRow = (axiom: AxiomEntry) => (
    <AxiomRow
      {...{ axiom, properties, dataProperties, onNavigate, copy, parentEntityIri }}
      isInferred
      ontologyIri="Inferred by reasoner"
    />
  )

  return (
    <SectionFrame
      title={title}
      meaning={meaning}
      rows={rows}
      rowKey={({ axiom, isInferred }) => `${isInferred} ${axiom.id} ${axiom.ancestorIri ?? ""}`}
      renderRow={({ axiom, isInferred }) => (isInferred ? inferredRow(axiom) : statedRow(axiom))}
      emptyMessage={emptyMessage}
      themeColor={themeColor}
      onAdd={onAddClick || onAdd ? add : undefined}
    >
      {isAdding && onAdd && (
        <div className="px-4">
          <AxiomInlineEditor
            onCancel={() => setAdding(false)}
            onSave={text => {
              // The editor closes without waiting for the outcome, so reporting a failed save is
              // up to `onAdd`.
              onAdd(text)
              setAdding(false)
            }}
          />
        </div>
      )}
    </SectionFrame>
  )
}
