/*
 * Renders the edit history of the current project in a dialog that is loaded by a dynamic import;
 * without a project id, nothing is rendered.
 */
import { screenOnDemand } from "../../ui/screenOnDemand.tsx"
import { useEditorScreen } from "../model/EditorScreenContext.ts"
import type { ScreenDialog } from "./ScreenDialog.ts"

const EditHistoryDialog = screenOnDemand(
  async () => (await import("../../collaboration/dialogs/EditHistoryDialog.tsx")).EditHistoryDialog,
)

export const editHistory: ScreenDialog = {
  Dialog({ onClose }) {
    const projectId = useEditorScreen(model => model.currentProjectId)
    return projectId && <EditHistoryDialog projectId={projectId} isOpen onClose={onClose} />
  },
}
