import { ImportQueuePosition } from "../../accounts/ImportQueuePosition.tsx"
import { ImportQueueStats } from "../../accounts/ImportQueueStats.tsx"
import { useEditorScreen } from "../model/EditorScreenContext.ts"

/** Work of the server that goes on while the user does, in the corners of the window. */
export function ProgressChips() {
  const imported = useEditorScreen(model => ({
    projectId: model.currentProjectId ?? model.pendingImportProjectId,
    isRunning: model.isImportInProgress || model.isExpectingFileReady,
  }))
  return (
    <>
      <ImportQueuePosition
        projectId={imported.projectId}
        visible={imported.isRunning && imported.projectId !== null}
      />
      <ImportQueueStats />
    </>
  )
}
