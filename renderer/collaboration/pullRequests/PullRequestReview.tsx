/*
 * Puts a pull request's changes above the form that answers it, and sends the approval or the
 * rejection. The tab, the conflict choices and the notice live here because the approval, the
 * comparison and the form share them. An approval refused over conflicts hands these to the
 * review, opens the full comparison and leaves the form open, so that a second approval can carry
 * the choices. The typed note and the busy state come from the desk.
 */
import { useState } from "react"
import type { ConflictChoices } from "../../../protocol/comparison.ts"
import type { DraftPullRequest } from "../../../protocol/routes/pullRequests.ts"
import { apiClient } from "../../core/apiClient.ts"
import { readField } from "../../core/readField.ts"
import { failureStatus } from "../../core/serverAnswers.ts"
import { Button } from "../../ui/Button.tsx"
import type { PullRequestDesk } from "./PullRequestCard.tsx"
import { PullRequestChangesView, type ReviewTab } from "./PullRequestChangesView.tsx"
import { ReviewForm } from "./ReviewForm.tsx"
import type { useReview } from "./useReview.ts"

const conflictNotice =
  "This draft conflicts with Public. Choose Keep draft or Take Public's for each highlighted row, then approve again."

/** What a reviewer reads, chooses and answers. */
export function PullRequestReview({
  request,
  desk: { projectId, userId, isBusy, reviewNote: typed, setReviewNote, run, onApproved },
  review: { details, loadPullRequestDetails, showConflicts },
  isReviewed,
  onReview,
}: {
  readonly request: DraftPullRequest
  readonly desk: PullRequestDesk
  readonly review: ReturnType<typeof useReview>
  /** The form for the answer is open. */
  readonly isReviewed: boolean
  readonly onReview: (isReviewed: boolean) => void
}) {
  const { id: prId } = request
  const [tab, setTab] = useState<ReviewTab>("notes")
  // Holds decided conflicts only: a key that is missing here is still open.
  const [resolutions, setResolutions] = useState<ConflictChoices>({})
  const [notice, setNotice] = useState("")

  // The note arrives trimmed from the form. An empty one spreads nothing into the body, so the
  // field is left out instead of being sent as an empty string.
  const approvePullRequest = (reviewNote: string) =>
    run(async () => {
      // The catch sits inside the callback given to run, so a conflict that is handled here never
      // reaches run as a failure.
      try {
        await apiClient.request("POST /api/ontology/{shared}/draft-prs/{prId}/approve", {
          params: { shared: projectId, prId },
          body: {
            reviewerId: userId,
            ...(reviewNote && { reviewNote }),
            resolutions,
            revision: request.revision,
          },
          edit: [{ type: "draftPrApproved" }],
        })
      } catch (error) {
        const conflicts = readField(readField(error, "data"), "conflicts")
        // Both conditions must hold. A 409 without a conflict list, like any other status, is
        // thrown on to run with its failure message.
        if (failureStatus(error) !== 409 || !conflicts) throw error
        showConflicts(conflicts)
        setTab("full")
        setNotice(conflictNotice)
        // Leaves before the form is closed and the approval is reported: nothing was merged, and
        // the reviewer still needs the note and the choices.
        return
      }
      onReview(false)
      onApproved()
    }, "Failed to approve pull request")

  // Sends neither choices nor a revision, as nothing is merged. A failure goes straight to run and
  // leaves the form open, since closing comes after the request.
  const rejectPullRequest = (reviewNote: string) =>
    run(async () => {
      await apiClient.request("POST /api/ontology/{shared}/draft-prs/{prId}/reject", {
        params: { shared: projectId, prId },
        body: { reviewerId: userId, ...(reviewNote && { reviewNote }) },
      })
      onReview(false)
    }, "Failed to reject pull request")

  return (
    <>
      <PullRequestChangesView
        request={request}
        details={details}
        tab={tab}
        onSelectTab={setTab}
        resolutions={resolutions}
        onResolve={(key, choice) => {
          // The former entry is taken out first, so that an undefined choice removes the key
          // instead of storing undefined under it.
          const { [key]: _former, ...others } = resolutions
          setResolutions(choice ? { ...others, [key]: choice } : others)
        }}
        notice={notice}
        isAuthor={request.authorId === userId}
        onRetry={() => void loadPullRequestDetails()}
      />
      {isReviewed ? (
        <ReviewForm
          note={typed}
          onType={setReviewNote}
          diff={details.diff}
          resolutions={resolutions}
          isBusy={isBusy}
          onApprove={approvePullRequest}
          onReject={rejectPullRequest}
          onCancel={() => onReview(false)}
        />
      ) : (
        <Button look="primary" className="self-start" onClick={() => onReview(true)}>
          Review
        </Button>
      )}
    </>
  )
}
