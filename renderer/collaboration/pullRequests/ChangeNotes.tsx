/*
 * Draws the edits of one pull request as collapsible sections, one for each category of change,
 * below a notice about conflicts with the public ontology. The edits arrive as one list and are
 * grouped once per drawing; the sections then follow a fixed category order. A set of conflicting
 * IRIs made from the preview marks both a section's header and the edits in it. One store of open
 * rows serves the sections and the merge rows inside them, while an ordinary edit is drawn as a
 * plain row that does not open.
 */
import type { DraftOperation, PublishPreview } from "../../../protocol/routes/drafts.ts"
import { countOf } from "../../core/countOf.ts"
import { iriLocalName } from "../../core/iriNames.ts"
import { readText } from "../../core/readField.ts"
import { Notice } from "../../ui/Notice.tsx"
import { Disclosure } from "../drafts/Disclosure.tsx"
import { FirstRows } from "../drafts/FirstRows.tsx"
import { ConflictSign, Mark } from "../drafts/Mark.tsx"
import { useOpenRows } from "../drafts/useOpenRows.ts"
import { describeDraftOperation } from "./describeDraftOperation.ts"
import {
  changeSymbol,
  draftCategoryOrder,
  draftEntityLabel,
  draftTargetIri,
  groupDraftOperations,
  humanizeOperationType,
} from "./draftOperations.ts"
import { MergeChangeRow } from "./MergeChangeRow.tsx"

/**
 * With 8 conflicts the title counts 8, five are listed and the last line says "…and 3 more"; with
 * exactly 5 that line is left out.
 */
const conflictsListed = 5

/** What the author of a pull request did, edit by edit. */
export function ChangeNotes({
  notes,
  preview: { conflictType, conflicts = [] } = {},
  author,
}: {
  readonly notes: readonly DraftOperation[]
  /**
   * When it is undefined the defaults in the destructuring apply: no conflict type and no
   * conflicts, so neither notice is drawn and no row is marked.
   */
  readonly preview: PublishPreview | undefined
  readonly author: string
}) {
  // Keyed by category for sections and by operation id for merge rows, so the two kinds of key
  // must not coincide.
  const rows = useOpenRows()
  const groups = groupDraftOperations(notes)
  // Matched against the target IRI of an edit, not its label, so several edits of one entity are
  // all marked.
  const conflicting = new Set(conflicts.map(({ entityIRI }) => entityIRI))
  const isConflicting = ({ operationData }: DraftOperation) => conflicting.has(draftTargetIri(operationData))
  return (
    <>
      {conflictType === "IRI_OVERLAP" && (
        <Notice
          tone="warning"
          title={`${countOf(conflicts.length, "merge conflict")} — same entities changed publicly`}
        >
          {conflicts.slice(0, conflictsListed).map(({ entityIRI, entityLabel, changedBy }) => (
            <p key={entityIRI}>
              · {entityLabel || iriLocalName(entityIRI)}
              {changedBy && ` (by ${changedBy})`}
            </p>
          ))}
          {conflicts.length > conflictsListed && <p>…and {conflicts.length - conflictsListed} more</p>}
        </Notice>
      )}
      {conflictType === "MAIN_CHANGED" && conflicts.length === 0 && (
        <Notice tone="warning">
          Public ontology updated since this draft was created — no direct conflicts.
        </Notice>
      )}
      <p className="text-muted">
        {countOf(notes.length, "change")} by {author}
      </p>
      {draftCategoryOrder.map(category => {
        // A group whose category is not in draftCategoryOrder would not be drawn, though its edits
        // still count in the total above, which is taken from the notes themselves.
        const operations = groups.get(category)
        if (!operations) return null
        // The header shows the conflict sign and the number of edits even while the section is
        // closed; the rows are only made once it is open.
        const isOpen = rows.isOpen(category)
        return (
          <section key={category} className="overflow-hidden rounded border border-line">
            <Disclosure isOpen={isOpen} onToggle={() => rows.toggle(category)}>
              <span className="font-medium">{category}</span>
              {operations.some(isConflicting) && <ConflictSign label="Conflict with public" />}
              <span className="ml-auto text-sm text-muted tabular-nums">{operations.length}</span>
            </Disclosure>
            {isOpen && (
              <div className="border-t border-line">
                <FirstRows rows={operations}>
                  {operation =>
                    operation.operationType === "ontologyMerge" ? (
                      <MergeChangeRow
                        key={operation.id}
                        change={operation}
                        expanded={rows.isOpen(operation.id)}
                        onToggle={() => rows.toggle(operation.id)}
                      />
                    ) : (
                      <OperationRow
                        key={operation.id}
                        operation={operation}
                        isConflicting={isConflicting(operation)}
                      />
                    )
                  }
                </FirstRows>
              </div>
            )}
          </section>
        )
      })}
    </>
  )
}

/**
 * Draws one edit that is not an ontology merge. A description made for its type supplies both the
 * label and the lines below; without one the row falls back to the entity's label and whatever
 * parent and target the data hold.
 */
function OperationRow({
  operation: { operationType: type, operationData: data },
  isConflicting,
}: {
  readonly operation: DraftOperation
  readonly isConflicting: boolean
}) {
  const description = describeDraftOperation(type, data)
  // Parent and target are IRIs. The row prefers the label stored beside them and otherwise shows
  // the local name, with the full IRI in the tooltip.
  const parent = readText(data, "parent")
  const target = readText(data, "target")
  return (
    <div className="flex items-start gap-1.5 px-2 py-1">
      <span className="flex h-5 items-center">
        <Mark {...changeSymbol(type)} />
      </span>
      <div className="min-w-0 flex-1 wrap-anywhere">
        <p className="flex items-center gap-1.5">
          {description ? description.label : draftEntityLabel(type, data)}
          {isConflicting && <ConflictSign label="Conflict with public" />}
        </p>
        <div className="text-sm text-muted">
          {description ? (
            description.lines.map(line => <p key={line}>{line}</p>)
          ) : (
            <>
              {parent && <p title={parent}>⊂ {readText(data, "parentLabel") || iriLocalName(parent)}</p>}
              {target && <p title={target}>→ {readText(data, "targetLabel") || iriLocalName(target)}</p>}
            </>
          )}
        </div>
      </div>
      <span className="shrink-0 text-sm text-faint">{humanizeOperationType(type)}</span>
    </div>
  )
}
