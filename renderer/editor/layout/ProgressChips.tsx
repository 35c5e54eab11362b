import { ImportQueuePosition } from "../../accounts/ImportQueuePosition.tsx"
import { ImportQueueStats } from "../../accounts/ImportQueueStats.tsx"
import { cancelExport } from "../../core/exportDownload.ts"
import { Button } from "../../ui/Button.tsx"
import { Spinner } from "../../ui/Spinner.tsx"
import { useEditorScreen } from "../model/EditorScreenContext.ts"

/** Work of the server that goes on while the user does, in the corners of the window. */
export function ProgressChips() {
  const imported = useEditorScreen(model => ({
    projectId: model.currentProjectId ?? model.pendingImportProjectId,
    isRunning: model.isImportInProgress || model.isExpectingFileReady,
  }))
  const exported = useEditorScreen(model => model.exportInProgress)
  return (
    <>
      <ImportQueuePosition
        projectId={imported.projectId}
        visible={imported.isRunning && imported.projectId !== null}
      />
      <ImportQueueStats />
      {exported && (
        <div
          role="status"
          className="fixed right-4 bottom-4 z-50 flex items-center gap-2 rounded border border-line-strong bg-raised px-3 py-1.5 shadow-raised"
        >
          <Spinner size={13} className="text-accent" />
          <span className="max-w-80 truncate">Exporting {exported.filename}…</span>
          <Button size="small" onClick={() => cancelExport(exported.projectId)}>
            Cancel
          </Button>
        </div>
      )}
    </>
  )
}
