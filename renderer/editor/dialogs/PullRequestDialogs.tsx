import type { PullRequestReference } from "../../../protocol/pageEvents.ts"
import { RevertPullRequestDialog } from "../../dialogs/RevertPullRequestDialog.tsx"
import { useEditorScreen } from "../model/EditorScreenContext.ts"
import type { ScreenDialog } from "./ScreenDialog.ts"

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

/** Takes back what an approved pull request has brought. */
export const revertPullRequest = pullRequestDialog("revert")
/** Brings a reverted pull request in again. */
export const reapplyPullRequest = pullRequestDialog("reapply")
