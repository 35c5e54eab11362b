import { useEditorScreen } from "../model/EditorScreenContext.ts"
import { isOverlayUp } from "../model/files/loadingMarks.ts"
import type { EditorScreenModel } from "../model/types.ts"
import { OntologyLoadingOverlay } from "./OntologyLoadingOverlay.tsx"

/** The overlay lies over the screen, which then answers neither mouse nor keyboard. */
export function isCovered(model: EditorScreenModel): boolean {
  return isOverlayUp(model) || model.loadFailure !== null
}

/** The overlay with what the screen knows of the file that is being opened. */
export function LoadingOverlay() {
  const { loadFailure, ...loading } = useEditorScreen(model => ({
    isOpen: isCovered(model),
    projectName: model.loadingFileName || undefined,
    loadingStatusMessage: model.loadingStatusMessage || undefined,
    progress: model.uploadProgress,
    queuePosition: model.queuePosition,
    totalInQueue: model.totalInQueue,
    estimatedWaitTimeMs: model.estimatedWaitTimeMs,
    inImportQueue: model.inImportQueue,
    readyToBrowse: model.readyToBrowse,
    loadFailure: model.loadFailure,
    onBrowseNow: model.browseNow,
    onRetry: model.retryOpenFailedFile,
    onOpenAnotherFile: model.openAnotherFile,
    onBackToProjects: model.onBackToProjects && model.handleBackToProjects,
  }))
  return (
    <OntologyLoadingOverlay
      {...loading}
      failed={loadFailure !== null}
      failureMessage={loadFailure?.message}
    />
  )
}
