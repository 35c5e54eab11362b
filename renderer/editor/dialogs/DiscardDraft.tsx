/*
 * Asks for confirmation and then calls the request's onDiscard, with or without the user's pull
 * request as its argument. The presence of a pull request decides the layout: without one there is
 * a single discard button, with one there are two and a further paragraph about what could still
 * be published.
 */
import type { DraftPullRequest } from "../../../protocol/routes/pullRequests.ts"
import { countOf } from "../../core/countOf.ts"
import { Button } from "../../ui/Button.tsx"
import { DialogFrame } from "../../ui/DialogFrame.tsx"
import type { ScreenDialog } from "./ScreenDialog.ts"

/** Asks before a draft goes for good, and what becomes of its changes that others may still publish. */
export const discardDraft: ScreenDialog<{
  readonly draftCount: number
  /** The user's own, which waits for its review. */
  readonly pullRequest: DraftPullRequest | undefined
  /** Closes the given pull request, too. */
  readonly onDiscard: (withdrawn?: DraftPullRequest) => Promise<void>
}> = {
  Dialog({ request: { draftCount, pullRequest, onDiscard }, onClose }) {
    // Builds a click handler and discards nothing by itself, so calling discard() while rendering
    // only binds the argument. The handler closes the dialog first and does not wait for the
    // promise.
    const discard = (withdrawn?: DraftPullRequest) => () => {
      onClose()
      void onDiscard(withdrawn)
    }
    return (
      <DialogFrame
        title="Discard draft"
        role="alertdialog"
        width="small"
        hasCross={false}
        onClose={onClose}
        footer={
          <>
            <Button onClick={onClose}>Cancel</Button>
            <Button look="danger" onClick={discard()}>
              {pullRequest ? "Discard draft only" : "Discard draft"}
            </Button>
            {pullRequest && (
              <Button look="danger" onClick={discard(pullRequest)}>
                Discard and close PR
              </Button>
            )}
          </>
        }
      >
        <p className="text-muted">{discardDraftMessage(draftCount)}</p>
        {pullRequest && (
          <p className="wrap-anywhere text-muted">
            Your pull request <b>{pullRequest.title}</b> holds {countOf(pullRequest.changeCount, "change")}.
            Unless you close it as well, a reviewer can still publish{" "}
            {pullRequest.changeCount === 1 ? "it" : "them"}.
          </p>
        )}
      </DialogFrame>
    )
  },
}

export function discardDraftMessage(count: number): string {
  // A count of 0 is worded without a number and gives "all your draft changes". Other counts go
  // through countOf, which gets the noun in the singular.
  const changes = count === 0 ? "all your draft changes" : `all ${countOf(count, "unsaved draft change")}`
  return `This will discard ${changes} and return your draft to the current Public version. This can't be undone.`
}
