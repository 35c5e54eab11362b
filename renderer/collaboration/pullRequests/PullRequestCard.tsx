/*
 * Draws one pull request as a header that opens into its description, notices and the actions its
 * status allows. Status, authorship and the right to review decide together which buttons appear.
 * The body is hidden rather than removed when the card closes, so the review state and messages
 * held here survive. Restoring runs through the shared desk, while reverting has its own dialog
 * and only asks the desk for a reload afterwards.
 */
import { ChevronDown, ChevronRight, GitPullRequest, TriangleAlert } from "lucide-react"
import { type ReactNode, useState } from "react"
import type { DraftPullRequest, PullRequestStatus } from "../../../protocol/routes/pullRequests.ts"
import { apiClient } from "../../core/apiClient.ts"
import { notificationService } from "../../core/notificationService.ts"
import { Badge, type Tone } from "../../ui/Badge.tsx"
import { Button } from "../../ui/Button.tsx"
import { classNames } from "../../ui/classNames.ts"
import { Notice } from "../../ui/Notice.tsx"
import { useIsShown } from "../../ui/useIsShown.ts"
import { draftPrFailure } from "./draftPrRevert.ts"
import { PullRequestReview } from "./PullRequestReview.tsx"
import { changedDraftText, isUpdatable, pullRequestFacts } from "./pullRequestTexts.ts"
import { RevertPullRequestDialog } from "./RevertPullRequestDialog.tsx"
import { useReview } from "./useReview.ts"

/**
 * The Record type demands an entry for each status, so a new status does not compile until it has
 * a tone here and an ink further down.
 */
const tones: Readonly<Record<PullRequestStatus, Tone>> = {
  OPEN: "info",
  APPROVED: "success",
  REVERTED: "warning",
  REJECTED: "error",
}

/** What the cards of the dialog share. */
export interface PullRequestDesk {
  readonly projectId: string
  readonly userId: string
  readonly username: string
  readonly canReview: boolean
  /** Something is done with one of the requests, so nothing else can be. */
  readonly isBusy: boolean
  /** What is typed into the open form. */
  readonly reviewNote: string
  setReviewNote(note: string): void
  /** Does something with a request, then loads the list anew. `otherwise` tells of a failure without a reason. */
  run(action: () => Promise<unknown>, otherwise?: string): void
  /**
   * Only loads the list, for when the change itself has already been made elsewhere.
   */
  reload(): void
  updatePullRequest(request: DraftPullRequest): void
  onApproved(): void
}

/** One pull request. Drawn anew when its author brings it up to date: what was read and chosen before is about other changes. */
export function PullRequestCard({
  request,
  desk,
  isExpanded,
  onToggle,
  isReviewed,
  onReview,
}: {
  readonly request: DraftPullRequest
  readonly desk: PullRequestDesk
  readonly isExpanded: boolean
  readonly onToggle: () => void
  /** The form for the answer is open. */
  readonly isReviewed: boolean
  readonly onReview: (isReviewed: boolean) => void
}) {
  const { projectId, userId, username, canReview, isBusy, run } = desk
  const { id: prId, status } = request
  const isAuthor = request.authorId === userId
  // Gates both the reading of changes and the review form, so a closed request or a user without
  // the right gets neither.
  const isReviewable = status === "OPEN" && canReview
  // Called in every drawing, as hooks must be; the last argument is true only while the card is
  // open and can be reviewed. The header's conflict sign reads from the same result.
  const review = useReview(projectId, request, isExpanded && isReviewable)
  // Holds the outcome of restoring or reverting. A failure is shown in the error colour, a success
  // is given to screen readers only.
  const [message, setMessage] = useState({ text: "", isFailure: false })
  const [leftOut, setLeftOut] = useState<readonly string[]>([])
  const [isReverting, setReverting] = useState(false)
  const isShown = useIsShown()

  // Puts the changes of a reverted request back into the author's draft. Both outcomes are turned
  // into a message here, so a refused restore does not reject and is told in the card instead of
  // at the top of the dialog; the list is loaded again either way.
  const restorePullRequest = () =>
    run(async () => {
      const answer = apiClient.request("POST /api/ontology/{shared}/draft-prs/{prId}/restore", {
        params: { shared: projectId, prId },
        // It changes the draft, whatever the page shows.
        query: { draft: true },
        body: { userId, username },
        edit: [{ type: "draftPrRestored" }],
      })
      // Set only once the answer is in, so an earlier message stands until then.
      setMessage(
        await answer.then(
          ({ message, leftOut = [] }) => {
            // An answer that left nothing out empties the list from an earlier attempt; after a
            // failure it is not touched.
            setLeftOut(leftOut)
            return { text: message || "Restored into your draft", isFailure: false }
          },
          error => {
            const text = draftPrFailure(error).message
            // Read when the failure arrives, not when the button was pressed: with the card gone
            // by then, its message would be seen by nobody.
            if (!isShown.current) notificationService.error("Changes Not Restored", text)
            return { text, isFailure: true }
          },
        ),
      )
    })

  return (
    <li className="rounded border border-line">
      <button
        type="button"
        aria-expanded={isExpanded}
        onClick={onToggle}
        className="flex w-full items-center gap-2 px-2 py-1.5 text-left hover:bg-hover"
      >
        <GitPullRequest size={15} aria-hidden className={classNames("shrink-0", inks[status])} />
        <span className="min-w-0 flex-1">
          <span className="block truncate font-medium">{request.title}</span>
          <span className="block truncate text-sm text-muted">{pullRequestFacts(request)}</span>
        </span>
        {status === "OPEN" && review.details.preview?.conflictType === "IRI_OVERLAP" && (
          <span title="Merge conflicts detected" className="text-warning">
            <TriangleAlert size={15} role="img" aria-label="Merge conflicts detected" />
          </span>
        )}
        <Badge tone={tones[status]}>{status}</Badge>
        {isExpanded ? <ChevronDown size={13} aria-hidden /> : <ChevronRight size={13} aria-hidden />}
      </button>
      {/* It stays while another card is open, with what was read and chosen. */}
      <div hidden={!isExpanded} className="flex flex-col gap-2 border-t border-line p-2">
        {request.description && <p className="wrap-anywhere whitespace-pre-wrap">{request.description}</p>}
        {request.reviewNote && <p className="wrap-anywhere">Review note: {request.reviewNote}</p>}
        {status === "REVERTED" && request.revertReason && (
          <p className="wrap-anywhere">Reverted because: {request.revertReason}</p>
        )}
        {status === "OPEN" && !canReview && !request.description && !request.reviewNote && (
          <p className="text-muted">Awaiting review</p>
        )}
        {status === "APPROVED" && canReview && (
          <Step>
            <Button aria-disabled={isBusy} onClick={() => setReverting(true)}>
              Revert this pull request...
            </Button>
          </Step>
        )}
        {status === "REVERTED" &&
          isAuthor &&
          (request.restoredAt ? (
            <p className="text-muted">These changes were restored into your draft.</p>
          ) : (
            <Step hint="Puts the reverted changes back into your draft. Raise a new pull request when you are ready.">
              <Button aria-disabled={isBusy} onClick={restorePullRequest}>
                Restore these changes to my draft
              </Button>
            </Step>
          ))}
        {message.text && (
          // What has been done stands in the card itself.
          <p role="status" className={message.isFailure ? "text-error" : "sr-only"}>
            {message.text}
          </p>
        )}
        {leftOut.length > 0 && (
          <Notice tone="warning" title="Not all of it was restored:">
            <ul className="list-disc pl-5">
              {leftOut.map(reason => (
                <li key={reason}>{reason}</li>
              ))}
            </ul>
          </Notice>
        )}
        {status === "OPEN" && request.draftChanged && (
          <Notice tone="warning">{changedDraftText(request, isAuthor)}</Notice>
        )}
        {status === "OPEN" && isAuthor && isUpdatable(request) && (
          <Step
            hint={
              request.snapshotKey
                ? "Only if you want the newer changes in this PR. Otherwise leave it and raise another PR later."
                : "Saves a copy of your draft as it is now, so approving publishes exactly that and your later changes stay in your draft."
            }
          >
            <Button aria-disabled={isBusy} onClick={() => desk.updatePullRequest(request)}>
              Update this PR to my current draft
            </Button>
          </Step>
        )}
        {isReviewable && (
          <PullRequestReview
            request={request}
            desk={desk}
            review={review}
            isReviewed={isReviewed}
            onReview={onReview}
          />
        )}
      </div>
      {isReverting && (
        <RevertPullRequestDialog
          projectId={projectId}
          prId={prId}
          title={request.title}
          onClose={() => setReverting(false)}
          onDone={() => {
            // Closes the dialog before the reload. The card then goes from APPROVED to REVERTED,
            // both in the closed list, so it keeps its message as long as its revision is the
            // same.
            setReverting(false)
            setMessage({ text: "Reverted", isFailure: false })
            desk.reload()
          }}
        />
      )}
    </li>
  )
}

/**
 * Declared below the component that uses it, which works because it is read only when a card is
 * drawn, after the module has been evaluated.
 */
const inks: Readonly<Record<PullRequestStatus, string>> = {
  OPEN: "text-info",
  APPROVED: "text-success",
  REVERTED: "text-warning",
  REJECTED: "text-error",
}

/**
 * Sets a button and an optional hint side by side; without a hint no empty element is left behind.
 */
function Step({ hint, children }: { readonly hint?: string; readonly children: ReactNode }) {
  return (
    <div className="flex items-center gap-2">
      {children}
      {hint && <span className="text-sm text-muted">{hint}</span>}
    </div>
  )
}
