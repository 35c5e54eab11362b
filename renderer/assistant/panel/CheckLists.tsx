/*
 * Turns the checks of a proposal into three lists: those still running, those that failed, and
 * those that passed but have a detail to tell. Each list filters the same array for itself and
 * draws nothing when no check is left, so a caller can place it without asking first. The wording
 * for the first two comes from one table keyed by check name, read through textsOf; the third
 * shows only the detail.
 */
import type { ProposalCheck } from "../../../protocol/routes/assistant.ts"
import { Spinner } from "../../ui/Spinner.tsx"

/**
 * Each list uses the check's name as its React key, so a name should occur only once among the
 * checks that a list shows.
 */
type Checks = { readonly checks: readonly ProposalCheck[] }

/** What each check says when it passes or runs, and when it fails. */
const VALIDATION_CHECK_LABELS: Readonly<Record<string, readonly [pass: string, fail?: string]>> = {
  has_edits: ["The proposal contains edits", "The proposal has no edits to apply"],
  single_target_path: ["All edits target one format", "The edits target more than one format"],
  range_well_formed: ["Line ranges are valid", "One or more edit line ranges are invalid"],
  no_intra_group_overlap: ["Edits don't overlap", "Two or more edits in this group overlap"],
  size_limits: ["Edits are within size limits", "This edit is too large to apply"],
  original_text_matches_live: [
    "The original text still matches the current document",
    "The document has changed since this edit was proposed",
  ],
  syntax_valid: ["The edited document parses", "The edited document no longer parses"],
  complete_reference_coverage: [
    "Every other reference is updated too",
    "Not every reference to this was updated",
  ],
  references_resolve: [
    "Referenced names exist in the ontology",
    "This refers to a name that doesn't exist in the ontology",
  ],
  no_conflicting_declaration: ["No conflicting declaration", "This conflicts with an existing declaration"],
  consistency_preserved: [
    "This change keeps the ontology logically consistent",
    "This change would make the ontology logically inconsistent",
  ],
  rename_occurrences_complete: [
    "The rename covers every occurrence",
    "The rename doesn't cover every occurrence",
  ],
  insertion_moved_to_statement_boundary: ["Insertion point adjusted"],
  insertion_moved_past_sibling_edit: ["Insertion point adjusted"],
}

/**
 * A name that is not in the table is still shown, with its underscores as spaces: "some_new_check"
 * becomes "some new check". Such a result has no second text.
 */
function textsOf({ name }: ProposalCheck): readonly [pass: string, fail?: string] {
  return VALIDATION_CHECK_LABELS[name] ?? [name.replaceAll("_", " ")]
}

/**
 * Goes by status alone and uses the first text, the one for passing, also while the check runs.
 */
export function PendingChecksList({ checks }: Checks) {
  const pending = checks.filter(({ status }) => status === "pending")
  if (pending.length === 0) return null
  return (
    <ul aria-label="Checks still running" className="text-muted">
      {pending.map(check => (
        <li key={check.name} className="flex items-start gap-1.5">
          <Spinner size={13} className="mt-[3px] shrink-0" />
          <span>
            {textsOf(check)[0]}
            {check.detail && `: ${check.detail}`}
          </span>
        </li>
      ))}
    </ul>
  )
}

/**
 * Goes by passed alone and does not look at status.
 */
export function FailedChecksList({ checks }: Checks) {
  const failed = checks.filter(({ passed }) => !passed)
  if (failed.length === 0) return null
  return (
    <ul aria-label="Checks that failed" className="flex flex-col gap-1 wrap-anywhere">
      {failed.map(check => {
        // Where there is no text for failing, the first one stands in. This holds for names
        // outside the table and for the two insertion_moved entries, which have a single text.
        const [pass, fail = pass] = textsOf(check)
        return (
          <li key={check.name}>
            <strong className="font-semibold">{fail}</strong>
            {check.detail && `: ${check.detail}`}
          </li>
        )
      })}
    </ul>
  )
}

/** What a check has to say although it passed. */
export function AdjustmentsList({ checks }: Checks) {
  // Without a detail there would be an empty list item, so a check that merely passed is left out.
  // The test of status keeps out a check that is marked as passed while it is still pending.
  const told = checks.filter(({ passed, status, detail }) => passed && status !== "pending" && detail)
  if (told.length === 0) return null
  return (
    <ul aria-label="Adjustments" className="text-muted wrap-anywhere">
      {told.map(({ name, detail }) => (
        <li key={name}>{detail}</li>
      ))}
    </ul>
  )
}
