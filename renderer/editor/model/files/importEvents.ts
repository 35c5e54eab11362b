/*
 * Turns the server's messages about an import into what the screen shows. Each message with a
 * project id can enter the list of imports, whichever ontology it concerns, and finished ones
 * leave that list after a while. Only an import that is open or pending moves the progress marks;
 * its completion opens the ontology, and its failure ends the waiting. Failures of other imports
 * reach the user as a notice.
 */
import type { ImportStatusRecord } from "../../../../protocol/records.ts"
import { notificationService } from "../../../core/notificationService.ts"
import {
  humanizeImportMessage,
  importStageText,
  isImportCompletedEvent,
  isMetadataStageDone,
} from "../../../files/importMessages.ts"
import type { EditorScreenStore } from "../createEditorScreenStore.ts"
import type { EditorScreenModel } from "../types.ts"
import { importFailed, isOverlayUp, noImport } from "./loadingMarks.ts"

/** What the server's messages about storage mean for the user; the first that fits. */
const failureTexts: readonly (readonly [RegExp, string])[] = [
  [
    /UnknownHostException/,
    "Cannot connect to the ontology service. Please ensure backend services are running.",
  ],
  [
    /Connection refused|ConnectException/,
    "Ontology service connection refused. Please verify backend services are running.",
  ],
  [
    /HTTP error code 404/,
    "Ontology data store not found or not initialized. Please check service configuration.",
  ],
  [
    /unable to start transaction/,
    "Unable to start database transaction. Please verify backend services are running.",
  ],
]

/** How long a finished import is still listed as one. */
const completedShown = 3_000
const failedShown = 100_000

/** Follows the import of any ontology, and ends the waiting for the one that the screen waits for. */
export function takeImportStatus(status: ImportStatusRecord, store: EditorScreenStore): void {
  const { getState, setState } = store
  const { projectId } = status
  const { currentProjectId, pendingImportProjectId } = getState()
  const isOpen = projectId === currentProjectId
  const isAwaited = isOpen || projectId === pendingImportProjectId
  // Has to be read before `listImport` puts this status into the list; afterwards each failure
  // would look like one already told.
  const isKnown = getState().importStatus[projectId]?.type === status.type
  listImport(status, store)
  if (status.type === "IMPORT_FAILED") void fail(status, store, isAwaited, isKnown)
  if (!isAwaited) return

  if (isImportCompletedEvent(status)) void openImported(projectId, store)
  if (status.type === "IMPORT_STARTED") setState({ isImportInProgress: true })
  if (status.type !== "IMPORT_PROGRESS") return
  if (isOpen && status.status === "METADATA_READY") void getState().refreshMetadataSilently()
  if (isMetadataStageDone(status)) return
  const { metadata, progress } = status
  const isWaiting = getState().isProcessingFile || getState().isImportInProgress
  // Only what the message carries is set, so one without a text leaves the former text standing. A
  // progress of 0 is still taken, as the test is for undefined.
  setState({
    ...((metadata?.message || metadata?.stage) && { loadingStatusMessage: importStageText(metadata) }),
    ...(progress !== undefined && { uploadProgress: progress }),
    ...(isOpen && !isWaiting && { isBackgroundLoading: true }),
  })
}

function listImport(status: ImportStatusRecord, { setState }: EditorScreenStore): void {
  const { projectId, type } = status
  if (!projectId) return
  if (!isMetadataStageDone(status))
    setState(({ importStatus }) => ({ importStatus: { ...importStatus, [projectId]: status } }))
  const hasEnded = type === "IMPORT_COMPLETED" || type === "IMPORT_FAILED"
  if (!hasEnded) return
  const forget = () =>
    setState(({ importStatus }) => {
      const { [projectId]: listed, ...others } = importStatus
      // It may have been started again meanwhile.
      return listed === status ? { importStatus: others } : {}
    })
  // Success is listed for 3 seconds, failure for 100.
  setTimeout(forget, type === "IMPORT_COMPLETED" ? completedShown : failedShown)
}

/** Told once: where the file is waited for, else by a notice, which reaches whoever has turned to something else. */
async function fail(
  status: ImportStatusRecord,
  { getState, setState }: EditorScreenStore,
  isAwaited: boolean,
  isKnown: boolean,
): Promise<void> {
  const { projectId, statusMessage, metadata } = status
  const reason = statusMessage || metadata?.error || "Import failed"
  // A reason containing "Connection refused" becomes the second text of the table; one that fits
  // no pattern is put into plainer words instead.
  const message = failureTexts.find(([pattern]) => pattern.test(reason))?.[1] ?? humanizeImportMessage(reason)
  if (isAwaited) setState(model => importFailed(model, projectId, message))
  // `importFailed` has just set `loadFailure` if this ontology is open or none is, and then no
  // notice is needed. With another one open it sets none, and the notice follows.
  if (isKnown || getState().loadFailure?.projectId === projectId) return
  // A file may be listed by its own id while the import carries the joined one: "p--f" finds the
  // file "f".
  const isIt = ({ id }: { readonly id: string }) => id === projectId || projectId.endsWith(`--${id}`)
  const findName = ({ projectFiles, myFiles, sharedFiles }: EditorScreenModel) =>
    [...projectFiles, ...myFiles, ...sharedFiles].find(isIt)?.filename
  // `loadingFileName` belongs to the file that the screen waits for, so it must not name any other
  // import.
  const known = status.filename ?? ((isAwaited && getState().loadingFileName) || findName(getState()))
  // The lists may be older than the file; they are fetched once and searched again below.
  if (!known) await getState().fetchProjects()
  const name = known ?? findName(getState())
  notificationService.error(
    "Import Failed",
    `${name ? `Failed to import "${name}"` : "A file could not be imported"}: ${message}`,
  )
}

/** Shows the imported ontology, unless it is being opened already. */
async function openImported(projectId: string, { getState, setState }: EditorScreenStore): Promise<void> {
  // These values are from before anything changes here, and the decisions further down rest on
  // them.
  const { currentProjectId, classHierarchy, isLoadingClasses, parentProjectId } = getState()
  const isThere = projectId === currentProjectId && (classHierarchy.length > 0 || isLoadingClasses)
  getState().closeDialog("projectLibrary")
  // Whoever waits under the overlay does so until the classes are there.
  const isNext = (projectId === currentProjectId || currentProjectId === null) && classHierarchy.length === 0
  // `model` still has the old marks, which `noImport` clears in the same step. `isLoadingOntology`
  // takes over from them, so the overlay does not vanish between import and loading.
  setState(model => ({ ...noImport, isLoadingOntology: isNext && isOverlayUp(model) }))
  const open = async () => {
    getState().setCurrentProjectId(projectId)
    await getState().fetchData(projectId, false, parentProjectId)
  }
  // The user may have gone on with another ontology meanwhile.
  if (projectId !== currentProjectId) getState().leaveSafely(() => void open())
  else if (!isThere) await open()
  await getState().fetchProjects()
}
