import type { ScreenGroup } from "../screenGroup.ts"
import type { EditorScreenModel } from "../types.ts"

/** What the screen waits for, and what it says about that. */
interface LoadingGroup {
  readonly ofOntology: {
    readonly isLoadingClasses: boolean
    readonly isLoadingMetadata: boolean
    readonly isLoadingProperties: boolean
    readonly isLoadingIndividuals: boolean
    readonly isLoadingAnnotationProperties: boolean
    readonly isLoadingDatatypes: boolean
    readonly loadingStatusMessage: string
    readonly loadFailure: { readonly message: string; readonly projectId: string } | null
    /** A file of the project is being loaded, or was until a moment ago. */
    readonly fileLoadInFlight: boolean
  }
  /** A file is awaited before its ontology is the open one. */
  readonly ofScreen: {
    readonly isLoadingOntology: boolean
    readonly isProcessingFile: boolean
    readonly isExpectingFileReady: boolean
    readonly isImportInProgress: boolean
    readonly isBackgroundLoading: boolean
    readonly inImportQueue: boolean
    readonly readyToBrowse: boolean
    readonly isOpeningFile: boolean
    readonly loadingFileName: string
    readonly uploadProgress: number | null
    readonly queuePosition: number | null
    readonly totalInQueue: number | null
    readonly estimatedWaitTimeMs: number | null
    readonly pendingImportProjectId: string | null
  }
}

/** The marks of the sections, all on or all off. */
export function sectionsLoading(isLoading: boolean) {
  return {
    isLoadingClasses: isLoading,
    isLoadingMetadata: isLoading,
    isLoadingProperties: isLoading,
    isLoadingIndividuals: isLoading,
    isLoadingAnnotationProperties: isLoading,
    isLoadingDatatypes: isLoading,
  }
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
} satisfies Partial<EditorScreenModel>

/** Nothing is being opened: no overlay, no banner. */
export const nothingLoading = {
  ...noImport,
  ...sectionsLoading(false),
  isLoadingOntology: false,
  readyToBrowse: false,
  loadingStatusMessage: "",
  fileLoadInFlight: false,
} satisfies Partial<EditorScreenModel>

/** An import that the screen waited for has failed. Whoever has another ontology open goes on with that. */
export function importFailed(
  { currentProjectId }: EditorScreenModel,
  projectId: string,
  message: string,
): Partial<EditorScreenModel> {
  return currentProjectId === null || currentProjectId === projectId
    ? { ...nothingLoading, isOpeningFile: false, loadFailure: { message, projectId } }
    : { ...noImport, isOpeningFile: false }
}

export const loadingGroup: ScreenGroup<LoadingGroup> = {
  // An ontology that is being turned to is about to be read.
  ofOntology: projectId => ({
    ...sectionsLoading(projectId !== null),
    loadingStatusMessage: projectId === null ? "" : "Loading ontology…",
    loadFailure: null,
    fileLoadInFlight: false,
  }),
  ofScreen: {
    ...noImport,
    isLoadingOntology: false,
    readyToBrowse: false,
    isOpeningFile: false,
    loadingFileName: "",
  },
}

/** A file is being opened and the screen waits for it under the overlay. */
export function isOverlayUp(model: EditorScreenModel): boolean {
  return model.isLoadingOntology || model.isProcessingFile || model.isExpectingFileReady
}
