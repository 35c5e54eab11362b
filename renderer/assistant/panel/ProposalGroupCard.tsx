/*
 * Shows one change group of a review entry: its checks, its differences, the Apply and Skip
 * buttons while it can be approved, and the decision once there is one. The decision, error and
 * undo state are read from the entry by the group's id; nothing is held here. Applying and
 * skipping go through the chat, which brings the new state back as props. After either, goOn moves
 * the focus to the next open group, which it finds in the document by that same id.
 */
import { Check, CircleAlert, ShieldAlert } from "lucide-react"
import type { ProposalGroup } from "../../../protocol/routes/assistant.ts"
import { Button } from "../../ui/Button.tsx"
import { classNames } from "../../ui/classNames.ts"
import { keepFocusInside } from "../../ui/keepFocusInside.ts"
import { Spinner } from "../../ui/Spinner.tsx"
import { Tooltip } from "../../ui/Tooltip.tsx"
import { decisionOf, findReviewEntry, type GroupDecision, isApprovable, type ReviewEntry } from "../chat.ts"
import { applyGroup, skipGroup } from "../proposals.ts"
import { useOntologyChat } from "./ChatContext.ts"
import { AdjustmentsList, FailedChecksList, PendingChecksList } from "./CheckLists.tsx"
import { DiffEntryView } from "./DiffEntryView.tsx"
import { Mark } from "./Mark.tsx"
import { UndoRedoControl } from "./UndoRedoControl.tsx"

/** One group of changes that belong together: what it changes, how it was checked, and what became of it. */
export function ProposalGroupCard({
  entry,
  group,
  disabledReason,
}: {
  readonly entry: ReviewEntry
  readonly group: ProposalGroup
  /** Why nothing can be applied or undone now. */
  readonly disabledReason: string | null
}) {
  const chat = useOntologyChat()
  const { serverGroupId: id, diff, labels, validation } = group
  const decision = decisionOf(entry, id)
  const error = entry.errors[id]
  // No record of undo counts as an empty one, so an applied group is taken as not undone until its
  // state says so.
  const undo = entry.undo?.[id] ?? {}
  const isUndone = decision === "applied" && undo.undone === true
  /** To the next group that waits for a decision, unless the user has gone elsewhere meanwhile. */
  const goOn = () => {
    // Reads the entry from the store again, because the one in the props dates from the render in
    // which the button was pressed and still has the old decision.
    const now = findReviewEntry(chat.getState(), entry.id)
    // The id sits on the article, so this is true only while the focus is on the card or inside
    // it.
    const isHere = document.getElementById(id)?.contains(document.activeElement)
    // A group that ended as failed, stale or in conflict keeps the focus, so the user stays with
    // its message.
    if (!now || !isHere || !["applied", "skipped"].includes(decisionOf(now, id))) return
    // Looks only forward: from the second of four groups it tries the third and fourth, and does
    // not start over at the first. The position comes from the older entry, so both must list the
    // groups in the same order.
    const next = now.groups.slice(entry.groups.indexOf(group) + 1).find(other => isApprovable(now, other))
    // focus() works on an article only because the card sets tabIndex to -1.
    if (next) document.getElementById(next.serverGroupId)?.focus()
  }
  return (
    <article
      id={id}
      aria-label={`Change group ${entry.groups.indexOf(group) + 1}`}
      tabIndex={-1}
      ref={keepFocusInside}
      className="flex min-w-0 flex-col gap-2 rounded border border-line px-2 py-2"
    >
      <div className={classNames("flex min-w-0 flex-col gap-2", isUndone && "opacity-60")}>
        {validation.passed ? (
          <AdjustmentsList checks={validation.checks} />
        ) : (
          <>
            <Mark tone="error" icon={<CircleAlert />}>
              Failed validation — cannot apply
            </Mark>
            <FailedChecksList checks={validation.checks} />
          </>
        )}
        <PendingChecksList checks={validation.checks} />
        {diff.map((difference, index) => (
          <DiffEntryView key={index} difference={difference} labels={labels} />
        ))}
      </div>
      {isApprovable(entry, group) && (
        <div className="flex flex-wrap items-center gap-2">
          <Tooltip text={disabledReason}>
            <Button
              look="primary"
              size="small"
              aria-disabled={disabledReason !== null}
              onClick={() => void applyGroup(chat, entry.id, id).then(goOn)}
            >
              Apply
            </Button>
          </Tooltip>
          <Button
            size="small"
            disabled={Boolean(entry.applyAllRun)}
            onClick={() => {
              // Has to come first: goOn looks for "skipped" in the store and would otherwise stop
              // at once. It is not awaited, so the decision must be there as soon as the call
              // returns.
              skipGroup(chat, entry.id, id)
              goOn()
            }}
          >
            Skip
          </Button>
          {error && (
            <Mark tone="error" icon={<CircleAlert />}>
              {error}
            </Mark>
          )}
        </div>
      )}
      {decision !== "pending" && (
        <div className="flex flex-wrap items-center gap-x-3 gap-y-1">
          {!isUndone && <GroupDecisionBadge decision={decision} error={error} />}
          {decision === "applied" && (
            <UndoRedoControl entryId={entry.id} groupId={id} state={undo} disabledReason={disabledReason} />
          )}
        </div>
      )}
    </article>
  )
}

/**
 * Starts with a space and a dash because it is joined directly to the end of a sentence.
 */
const askAgain = " — ask again to get a fresh proposal"

/**
 * Gives each decision its sign and words. An error text replaces the standard sentence for
 * conflict and recovery, while applied, skipped and stale ignore it.
 */
function GroupDecisionBadge({
  decision,
  error,
}: {
  readonly decision: GroupDecision
  readonly error: string | undefined
}) {
  const alert = <CircleAlert />
  switch (decision) {
    case "applying":
      return <Spinner size={13} label="Applying" />
    case "applied":
      return (
        <Mark tone="success" icon={<Check />}>
          Applied
        </Mark>
      )
    case "skipped":
      return <Mark>Skipped</Mark>
    case "stale":
      return (
        <Mark tone="warning" icon={alert}>
          Changed by another applied group{askAgain}
        </Mark>
      )
    // Takes one full stop off the end, so that "The file moved." reads on as "The file moved — ask
    // again to get a fresh proposal".
    case "conflict":
      return (
        <Mark tone="warning" icon={alert}>
          {(error ?? "The document changed since this was checked").replace(/\.$/, "")}
          {askAgain}
        </Mark>
      )
    case "recovery":
      return (
        <Mark tone="error" icon={<ShieldAlert />}>
          {error ?? "This change didn't finish cleanly and the project needs checking."}
        </Mark>
      )
    // There is no standard sentence here: without an error text nothing is drawn.
    case "failed":
      return (
        error && (
          <Mark tone="error" icon={alert}>
            {error}
          </Mark>
        )
      )
    case "pending":
      return null
  }
}
