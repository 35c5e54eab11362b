import type { LoadingFields } from "../types.ts"

/** The marks of the sections, all on or all off. */
export function sectionsLoading(isLoading: boolean) {
  return {
    isLoadingClasses: isLoading,
    isLoadingMetadata: isLoading,
    isLoadingProperties: isLoading,
    isLoadingIndividuals: isLoading,
    isLoadingAnnotationProperties: isLoading,
    isLoadingDatatypes: isLoading,
  } satisfies Partial<LoadingFields>
}

/** The screen waits for no upload and no import. */
export const noImport = {
  isProcessingFile: false,
  isExpectingFileReady: false,
  isImportInProgress: false,
  isBackgroundLoading: false,
  inImportQueue: false,
  queuePosition: null,
  totalInQueue: null,
  estimatedWaitTimeMs: null,
  uploadProgress: null,
  pendingImportProjectId: null,
} satisfies Partial<LoadingFields>

/** Nothing is being opened: no overlay, no banner. */
export const nothingLoading = {
  ...noImport,
  ...sectionsLoading(false),
  isLoadingOntology: false,
  readyToBrowse: false,
  loadingStatusMessage: "",
} satisfies Partial<LoadingFields>

/** A file is being opened and the screen waits for it under the overlay. */
export function isOverlayUp(model: LoadingFields): boolean {
  return model.isLoadingOntology || model.isProcessingFile || model.isExpectingFileReady
}
