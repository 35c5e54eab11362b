/*
 * Draws one row for an ontology merged into a draft: a summary line that opens into a list with
 * one entry for each kind and action that occurred. Whether it is open is decided by the parent,
 * which passes the flag and the toggle.
 */
import type { DraftOperation } from "../../../protocol/routes/drafts.ts"
import { readText } from "../../core/readField.ts"
import { Disclosure } from "../drafts/Disclosure.tsx"
import { changeMarks, Mark } from "../drafts/Mark.tsx"
import {
  describeMergeSummary,
  mergedKinds,
  mergeKindCount,
  mergeKindItems,
  mergeKindTitle,
  mergeSummaryActions,
} from "../mergeSummary.ts"

/** A whole ontology that was merged into the draft, with what it brought. */
export function MergeChangeRow({
  change: { operationData },
  expanded,
  onToggle,
}: {
  readonly change: DraftOperation
  readonly expanded: boolean
  readonly onToggle: () => void
}) {
  const { mergeSummary: summary } = operationData
  // Without any kinds there is nothing to unfold, so the row is disabled but still shows its
  // summary.
  const kinds = mergedKinds(summary)
  return (
    <>
      <Disclosure isOpen={expanded} isDisabled={kinds.length === 0} onToggle={onToggle}>
        <Mark {...changeMarks.added} />
        <span className="min-w-0 wrap-anywhere">
          {describeMergeSummary(summary, readText(operationData, "value"))}
        </span>
      </Disclosure>
      {expanded && (
        <ul className="pr-2 pb-1.5 pl-10 text-sm text-muted">
          {kinds.flatMap(merged =>
            mergeSummaryActions.map(action => {
              // The count may exceed the names at hand: 12 with 10 names ends in "+2 more". A
              // count of 0 draws no entry.
              const count = mergeKindCount(merged, action)
              const names = mergeKindItems(merged, action)
              const words = action === "copies" ? "copies added" : action
              return (
                count > 0 && (
                  <li key={`${merged.kind} ${action}`} className="wrap-anywhere">
                    {mergeKindTitle(merged.kind)} — {words} ({count}): {names.join(", ")}
                    {count > names.length && ` +${count - names.length} more`}
                  </li>
                )
              )
            }),
          )}
        </ul>
      )}
    </>
  )
}
