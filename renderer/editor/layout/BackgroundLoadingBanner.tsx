/*
 * Shows the name, status, queue place and progress of a background import, all read from the
 * store, and draws nothing when there is none or when the overlay covers it.
 */
import { formatEta } from "../../files/importMessages.ts"
import { ProgressBar } from "../../ui/ProgressBar.tsx"
import { Spinner } from "../../ui/Spinner.tsx"
import { useEditorScreen } from "../model/EditorScreenContext.ts"
import { isCovered } from "./LoadingOverlay.tsx"

/** A thin line above the menu bar while an import goes on without the overlay. */
export function BackgroundLoadingBanner() {
  const loading = useEditorScreen(model => ({
    isBackgroundLoading: model.isBackgroundLoading && !isCovered(model),
    fileName: model.loadingFileName,
    status: model.loadingStatusMessage,
    progress: model.uploadProgress,
    queuePosition: model.inImportQueue ? model.queuePosition : null,
    totalInQueue: model.totalInQueue,
    estimatedWaitTimeMs: model.estimatedWaitTimeMs,
  }))
  if (!loading.isBackgroundLoading) return null
  // Zero or missing parts drop out: position 3 with 5 waiting and no estimate gives "queue #3, 5
  // waiting". Outside the queue the position is null and the text is not shown at all.
  const place = [
    `queue #${loading.queuePosition}`,
    loading.totalInQueue && `${loading.totalInQueue} waiting`,
    loading.estimatedWaitTimeMs && `est. ${formatEta(loading.estimatedWaitTimeMs)}`,
  ].filter(Boolean)
  // Progress of 0 or none hides bar and number together; 41.6 is shown as 42%.
  return (
    <div
      role="status"
      className="flex h-6 shrink-0 items-center gap-2 border-b border-line bg-accent-tint px-3 text-sm"
    >
      <Spinner size={12} className="text-accent" />
      <span className="truncate">
        Loading "{loading.fileName}" in the background{loading.status ? ` — ${loading.status}` : "..."}
        {loading.queuePosition ? ` (${place.join(", ")})` : ""}
      </span>
      {Boolean(loading.progress) && (
        <>
          <ProgressBar label="Import" percent={loading.progress} className="w-24 shrink-0" />
          <span className="tabular-nums">{Math.round(loading.progress ?? 0)}%</span>
        </>
      )}
    </div>
  )
}
