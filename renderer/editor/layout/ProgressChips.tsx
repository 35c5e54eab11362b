/*
 * Shows running imports, exports and reasoning as small boxes at the bottom of the window, the
 * last two with a button to end them. Each part reads its own slice of the editor model and draws
 * nothing when its work is not running. Export and reasoning share one chip component; the import
 * has its own, which is told whether to be visible.
 */
import { cancelExport } from "../../browserHost/exportDownload.ts"
import { Button } from "../../ui/Button.tsx"
import { classNames } from "../../ui/classNames.ts"
import { Spinner } from "../../ui/Spinner.tsx"
import { useDelayedSpinner } from "../../ui/useDelayedSpinner.ts"
import { useClaimedPlace } from "../../ui/useFreePlace.ts"
import { useEditorScreen } from "../model/EditorScreenContext.ts"
import { ImportQueuePosition } from "./ImportQueuePosition.tsx"
import { isCovered } from "./LoadingOverlay.tsx"

/** Work of the server that goes on while the user does, in the corners of the window. */
export function ProgressChips() {
  // An import can run before its project is open, so the pending id stands in when there is no
  // current one. While the loading overlay covers the screen, the import is not shown here as
  // well.
  const imported = useEditorScreen(model => ({
    projectId: model.currentProjectId ?? model.pendingImportProjectId,
    isRunning: (model.isImportInProgress || model.isExpectingFileReady) && !isCovered(model),
  }))
  const exported = useEditorScreen(model => model.exportInProgress)
  return (
    <>
      <ImportQueuePosition
        projectId={imported.projectId}
        visible={imported.isRunning && imported.projectId !== null}
      />
      {exported && (
        <ProgressChip
          text={`Exporting ${exported.filename}…`}
          className="right-4"
          action="Cancel"
          onAction={() => cancelExport(exported.projectId)}
        />
      )}
      <ReasonerChip />
    </>
  )
}

function ReasonerChip() {
  // Three loading flags and the advice count as one piece of work. An advice therefore keeps the
  // chip up by itself, and its text takes the place of the usual "is reasoning" line.
  const { reasoner, advice, isWorking, stop } = useEditorScreen(model => ({
    reasoner: model.selectedReasoner,
    advice: model.longRunAdvice,
    isWorking:
      model.isReasonerLoading ||
      model.isConsistencyLoading ||
      model.isLoadingInferredTree ||
      model.longRunAdvice !== null,
    stop: model.stopReasoner,
  }))
  // Most ontologies take no time.
  const isShown = useDelayedSpinner(isWorking, { showDelayMs: 500, minVisibleMs: 400 })
  // Follows the delayed flag and not `isWorking`: work done within 500 ms shows nothing, and a
  // chip once shown stays at least 400 ms.
  if (!isShown) return null
  return (
    <ProgressChip
      text={advice ?? `${reasoner} is reasoning…`}
      className="left-1/2 -translate-x-1/2"
      action="Stop"
      onAction={() => void stop()}
    />
  )
}

interface ProgressChipProps {
  readonly text: string
  readonly className: string
  readonly action: string
  readonly onAction: () => void
}

function ProgressChip({ text, className, action, onAction }: ProgressChipProps) {
  // Needs no condition, because the callers mount the chip just while there is something to show.
  useClaimedPlace()
  return (
    <div
      role="status"
      data-takes-clicks
      className={classNames(
        "fixed bottom-4 z-50 flex w-max items-center gap-2 rounded border border-line-strong bg-raised px-3 py-1.5 shadow-raised",
        className,
      )}
    >
      <Spinner size={13} className="shrink-0 text-accent" />
      <span className="line-clamp-4 max-w-80 wrap-anywhere">{text}</span>
      <Button size="small" onClick={onAction}>
        {action}
      </Button>
    </div>
  )
}
