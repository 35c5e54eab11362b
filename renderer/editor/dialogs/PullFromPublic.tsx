/*
 * Offers to pull public changes into the open project, and tells the store when that is confirmed.
 */
import { PullFromPublicModal } from "../../collaboration/drafts/PullFromPublicModal.tsx"
import { useEditorScreen, useEditorScreenStore } from "../model/EditorScreenContext.ts"
import { currentUserId } from "../model/readParameters.ts"
import type { ScreenDialog } from "./ScreenDialog.ts"

export const pullFromPublic: ScreenDialog = {
  Dialog({ onClose }) {
    const store = useEditorScreenStore()
    const { projectId, userId } = useEditorScreen(model => ({
      projectId: model.currentProjectId,
      userId: currentUserId(model),
    }))
    // Without an open project there is nothing to pull into. The return has to stay below the
    // hooks, which must run on every render.
    if (!projectId) return null
    return (
      <PullFromPublicModal
        projectId={projectId}
        userId={userId}
        onConfirm={() => store.getState().handlePullComplete(projectId)}
        onClose={onClose}
      />
    )
  },
}
