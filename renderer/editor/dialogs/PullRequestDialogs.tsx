/*
 * Holds the dialogs around pull requests: the list for the open project, and the pair that reverts
 * one or applies it again. All of them draw nothing without an open project. What the list learns,
 * an approval or a new count, goes back to the store under the project for which the list was
 * drawn.
 */
import type { PullRequestReference } from "../../../protocol/pageEvents.ts"
import { DraftPullRequestsModal } from "../../collaboration/pullRequests/DraftPullRequestsModal.tsx"
import { RevertPullRequestDialog } from "../../collaboration/pullRequests/RevertPullRequestDialog.tsx"
import { canRaisePR, canReview } from "../model/access.ts"
import { useEditorScreen, useEditorScreenStore } from "../model/EditorScreenContext.ts"
import { currentUserId } from "../model/readParameters.ts"
import type { ScreenDialog } from "./ScreenDialog.ts"

/**
 * Both directions share one dialog and differ in the mode alone. Being done and closing come to
 * the same call, and the host ignores a second one for the same request.
 */
function pullRequestDialog(mode: "revert" | "reapply"): ScreenDialog<PullRequestReference> {
  return {
    Dialog({ request: { prId, title }, onClose }) {
      const projectId = useEditorScreen(model => model.currentProjectId)
      if (!projectId) return null
      return (
        <RevertPullRequestDialog
          mode={mode}
          projectId={projectId}
          prId={prId}
          title={title}
          onClose={onClose}
          onDone={onClose}
        />
      )
    },
  }
}

export const pullRequests: ScreenDialog = {
  Dialog({ onClose }) {
    const store = useEditorScreenStore()
    // An empty username falls through to the email as a missing one does, and without a user the
    // name is an empty string.
    const { projectId, ...props } = useEditorScreen(model => ({
      projectId: model.currentProjectId,
      userId: currentUserId(model),
      username: model.user?.username || model.user?.email || "",
      canReview: canReview(model),
      canRaisePR: canRaisePR(model),
      draftCount: model.draftCount,
    }))
    const { showOpenPrCount, updateDraftCount, handlePullRequestApproved } = store.getState()
    if (!projectId) return null
    return (
      <DraftPullRequestsModal
        {...props}
        projectId={projectId}
        onPRApproved={() => handlePullRequestApproved(projectId)}
        onCount={openPrCount => {
          // A count may arrive after the user has gone to another project. If it was asked for “p”
          // and “other” is open by then, it is dropped, so it cannot show up as the count of
          // “other”.
          if (store.getState().currentProjectId !== projectId) return
          showOpenPrCount(openPrCount)
          void updateDraftCount()
        }}
        onClose={onClose}
      />
    )
  },
}

/** Takes back what an approved pull request has brought. */
export const revertPullRequest = pullRequestDialog("revert")
/** Brings a reverted pull request in again. */
export const reapplyPullRequest = pullRequestDialog("reapply")
