/*
 * Shows a pull request's changes as notes or as a full comparison, and falls back to a loading
 * line or a failure with a retry when there is neither. The selected tab, the conflict choices and
 * the notice all belong to the parent, which hears of changes through callbacks. The diff decides
 * whether the tabs appear at all; without a usable one the notes are shown, whatever tab is
 * selected.
 */
import type { ConflictChoice, ConflictChoices } from "../../../protocol/comparison.ts"
import type { DraftPullRequest } from "../../../protocol/routes/pullRequests.ts"
import { countOf } from "../../core/countOf.ts"
import { Button } from "../../ui/Button.tsx"
import { Notice } from "../../ui/Notice.tsx"
import { Spinner } from "../../ui/Spinner.tsx"
import { Tabs } from "../../ui/Tabs.tsx"
import { conflictKeysOf } from "../drafts/draftDiff.ts"
import { FullChangesView } from "../drafts/FullChangesView.tsx"
import { ChangeNotes } from "./ChangeNotes.tsx"
import type { PullRequestDetails } from "./useReview.ts"

export type ReviewTab = "notes" | "full"

/** What a pull request changes: as its author did it, or entity by entity beside what everybody sees. */
export function PullRequestChangesView({
  request,
  details: { diff, notes, preview, isLoading, hasFailed },
  tab,
  onSelectTab,
  resolutions,
  onResolve,
  notice,
  isAuthor,
  onRetry,
}: {
  readonly request: DraftPullRequest
  readonly details: PullRequestDetails
  /**
   * "full" counts only while the diff can be compared. Otherwise the notes stand in for it, and
   * the selection itself is left as it was.
   */
  readonly tab: ReviewTab
  readonly onSelectTab: (tab: ReviewTab) => void
  readonly resolutions: ConflictChoices
  /**
   * An undefined choice takes back the one made for that key.
   */
  readonly onResolve: (key: string, choice: ConflictChoice | undefined) => void
  /** Stands above the full changes. */
  readonly notice: string
  /**
   * For the author's own request, the full comparison is given no author name.
   */
  readonly isAuthor: boolean
  readonly onRetry: () => void
}) {
  // Zero while the diff has not arrived, so the tab label then carries no count.
  const conflicts = diff ? conflictKeysOf(diff).length : 0
  // Conflicts alone are enough to open the comparison, because the reviewer has to settle them
  // there: a diff with a lost baseline and 2 conflicts still gets its tabs, and one with none gets
  // the notice instead. Without a diff this is undefined, so neither tabs nor notice appear during
  // loading.
  const isComparable = diff && ((diff.available && !diff.baselineLost) || conflicts > 0)
  const full = conflicts > 0 ? `Full changes · ${countOf(conflicts, "conflict")}` : "Full changes"
  return (
    <div className="flex flex-col gap-2">
      {isComparable && (
        <Tabs<ReviewTab>
          label="Changes"
          look="segments"
          className="self-start"
          tabs={[
            { id: "notes", label: "Change notes" },
            { id: "full", label: full },
          ]}
          selected={tab}
          onSelect={onSelectTab}
        />
      )}
      {diff && !isComparable && (
        <Notice>
          The full comparison is unavailable
          {diff.baselineLost ? " because this draft's starting point was lost" : " for this draft"}. The
          change notes are listed below.
        </Notice>
      )}
      {isComparable && tab === "full" ? (
        <FullChangesView
          diff={diff}
          resolutions={resolutions}
          onResolve={onResolve}
          notice={notice || undefined}
          author={isAuthor ? undefined : request.authorUsername}
        />
      ) : notes ? (
        <ChangeNotes notes={notes} preview={preview} author={request.authorUsername} />
      ) : (
        <>
          {isLoading && (
            <p role="status" className="flex items-center gap-2 text-muted">
              <Spinner size={14} />
              Loading changes…
            </p>
          )}
          {hasFailed && (
            <Notice
              tone="error"
              actions={
                <Button size="small" onClick={onRetry}>
                  Retry
                </Button>
              }
            >
              Could not load the changes.
            </Notice>
          )}
        </>
      )}
    </div>
  )
}
