/*
 * Turns messages from the page's host into changes of the editor screen, looking each one up by
 * its type in a table of handlers. Import and queue statuses can also arrive as page events and
 * then go through the same functions. Uploads share the loading marks in the store: `showLoading`
 * sets them along with the pending project id, and later messages are checked against that id or
 * the open one before they change anything. Stored files are opened through one routine that tells
 * files of the open project from ontologies with an id of their own.
 */
import type { HostToPageMessage, HostToPageType } from "../../../protocol/hostMessages.ts"
import { onPageEvent } from "../../../protocol/pageEvents.ts"
import type { ImportQueueStatus } from "../../../protocol/records.ts"
import { isDesktopApp, onHostMessage } from "../../core/hostEnvironment.ts"
import { notificationService } from "../../core/notificationService.ts"
import { wordsOf } from "../../core/readField.ts"
import { humanizeImportMessage } from "../../files/importMessages.ts"
import { copyFileName } from "../../files/projectFiles.ts"
import type { EditorScreenStore } from "./createEditorScreenStore.ts"
import { takeImportStatus } from "./files/importEvents.ts"
import { importFailed, noImport, nothingLoading } from "./files/loadingMarks.ts"
import { isProjectFileId } from "./files/opening.ts"
import type { ScreenGroup } from "./screenGroup.ts"
import type { EditorScreenModel } from "./types.ts"

/** What the page's host tells of files that it stores, imports or opens for the user. */
const handlers: {
  /**
   * Types may be left out; a message without a handler here is passed over by the optional call at
   * the end.
   */
  readonly [Type in HostToPageType]?: (message: HostToPageMessage<Type>, store: EditorScreenStore) => unknown
} = {
  uploadProgress({ projectId, percent, message }, { getState, setState }) {
    // Progress of an upload that nobody waits for is dropped, so it can't overwrite the status of
    // another file.
    if (!getState().isOpeningFile && !isAwaited(getState(), projectId)) return
    setState({ uploadProgress: percent, loadingStatusMessage: message || `Uploading: ${percent}%` })
  },

  showLoading({ projectId, fileName }, { getState, setState }) {
    // Read before `setState` sets `isOpeningFile` to true. Read afterwards, the check below would
    // always return and the project library would never open.
    const { isOpeningFile, parentProjectId, openDialog, fetchProjects } = getState()
    setState({
      isOpeningFile: true,
      pendingImportProjectId: projectId,
      readyToBrowse: false,
      loadingFileName: fileName || projectId || "Processing file upload...",
      uploadProgress: 0,
      loadingStatusMessage: "Preparing upload...",
      isExpectingFileReady: true,
      loadFailure: null,
      ...(isDesktopApp() && { isProcessingFile: true }),
    })
    // `isExpectingFileReady` is already set by now, so a queue status that comes back is accepted
    // by `takeQueueStatus`.
    if (projectId) window.vscode?.postMessage({ type: "getQueueStatus", projectId })
    // What is only stored in the project is there in a moment; other files can be opened while an import runs.
    if (isDesktopApp() || isOpeningFile || projectId === parentProjectId) return
    openDialog("projectLibrary")
    void fetchProjects()
  },

  // What has arrived may be loading by now.
  hideLoading: (_, { setState }) => setState(noImport),

  // `type` is taken out so that it doesn't end up in the dialog's state. A missing copy name is
  // derived from the file name and put in the dialog and the input field alike; an empty error
  // becomes null.
  duplicateFilePrompt({ type: _type, error = "", ...prompt }, { setState }) {
    const defaultCopyName = prompt.defaultCopyName || copyFileName(prompt.fileName)
    setState({
      duplicateFileDialog: { context: "project", ...prompt, defaultCopyName, isOpen: true },
      duplicateCopyName: defaultCopyName,
      duplicateCopyError: error || null,
    })
  },

  async openProjectFile({ projectId, fileId, fileName }, { getState }) {
    const { parentProjectId, fetchProjectFiles, handleLoadProjectFile } = getState()
    // The check applies only when a project is open; without one, the message goes on.
    if (parentProjectId && projectId !== parentProjectId) {
      notificationService.error("Open Failed", "Selected file belongs to a different project.")
      return
    }
    // The file list is fetched before the file is loaded, and it is fetched even when the message
    // names no file.
    await fetchProjectFiles(parentProjectId)
    if (fileId && fileName) await handleLoadProjectFile(fileId, fileName)
  },

  fileReady: openStoredFile,
  fileLoaded: openStoredFile,

  loadingFailed({ error }, { setState }) {
    setState({ ...nothingLoading, isOpeningFile: false })
    notificationService.error("Loading Failed", error)
  },

  switchView({ view }, { getState, setState }) {
    // Other views are ignored, and so is "swrl" while its tab is hidden, so the active tab can't
    // become one that isn't visible.
    if (view === "swrl" && getState().visibleTabs.includes("SWRL")) setState({ activeEditorTab: "SWRL" })
  },

  importStatusUpdate: ({ status }, store) => takeImportStatus(status, store),

  // With nothing open, or when the failed project is the awaited one, the failure goes into the
  // loading state. The last check reads `loadFailure` afresh, after that change, to decide whether
  // a notice is needed as well.
  importFailed({ projectId, error }, { getState, setState }) {
    const reason = wordsOf(error)
    const { currentProjectId, parentProjectId } = getState()
    // A file that could not be stored in the project takes nothing from the one that is open.
    if (projectId === parentProjectId) setState(noImport)
    else if (!currentProjectId || isAwaited(getState(), projectId)) {
      const message = humanizeImportMessage(reason) || "Import failed"
      setState(model => importFailed(model, projectId, message))
    }
    // Where the file is waited for, the reason stands there.
    if (!getState().loadFailure)
      notificationService.error("Import Failed", `Failed to import ontology: ${reason || "Unknown error"}`)
  },

  // All loading marks are cleared without looking at the project id, so the screen is released
  // even if the import goes on elsewhere.
  importTimeout(_, { setState }) {
    setState({ ...nothingLoading, isOpeningFile: false })
    const message = "The import operation took too long. Your ontology may still be processing."
    notificationService.error("Import Timeout", `${message} Please check back later.`)
  },

  updateLoadingStatus: ({ message }, { setState }) => setState({ loadingStatusMessage: message }),

  queueStatusUpdate: ({ status }, store) => takeQueueStatus(status, store),

  async citationFormatted({ citation, projectId, metadata }, { getState }) {
    // A citation formatted for another project is dropped, since the user may have switched in the
    // meantime.
    if (!citation || projectId !== getState().currentProjectId) return
    // A falsy result from `appendCitation` ends here, so success is reported only for a citation
    // that went in.
    if (!(await getState().appendCitation(citation))) return
    const title = titleOf(metadata)
    if (title) notificationService.success("Citation Inserted", `Added: ${title}`)
  },
}

/** Whether a file is the open ontology or the one that is still to come. */
function isAwaited(
  { currentProjectId, pendingImportProjectId }: EditorScreenModel,
  projectId?: string,
): boolean {
  // Without a project id the answer is false, even when no pending id is set either.
  return projectId !== undefined && [currentProjectId, pendingImportProjectId].includes(projectId)
}

/** A number at the end tells copies of one upload apart, but two files of a project are two ontologies. */
function isSameOntology(one: string, other: string | null): boolean {
  // Also deals with null, which is never the same as an id and couldn't be shortened below.
  if (one === other || other === null) return one === other
  // "wine-1" and "wine-2" both become "wine" and match. "p--12" and "p--13" would both become
  // "p-", which is why ids of project files are ruled out and must be equal in full.
  const name = (id: string) => id.replace(/-\d+$/, "")
  return !isProjectFileId(one) && !isProjectFileId(other) && name(one) === name(other)
}

const storingTime = 300

/**
 * Two ways in: a file stored in the open project is looked up in its list and loaded by file id,
 * while any other id is opened as an ontology itself.
 */
async function openStoredFile(
  message: HostToPageMessage<"fileReady" | "fileLoaded">,
  { getState, setState }: EditorScreenStore,
): Promise<void> {
  const { projectId, uploadedFileId: fileId, uploadedFileName: fileName } = message
  const { parentProjectId, fetchProjects, fetchProjectFiles, leaveSafely } = getState()
  if (parentProjectId !== null && projectId === parentProjectId) {
    const { pause } = getState().startRequest()
    // At most three looks at the list, with a pause after each one that lacks the file. The loop
    // ends early when the file is listed, no file id was given or the pause reports false. After
    // the third miss loading is tried anyway.
    for (let attempt = 1; attempt <= 3; attempt++) {
      const files = await fetchProjectFiles(parentProjectId)
      // The list may be a moment behind.
      if (!fileId || files.some(({ id }) => id === fileId) || !(await pause(storingTime))) break
    }
    void fetchProjects()
    // The waiting above leaves time to close the screen or change the project, so the state is
    // read again before the file is loaded into it.
    const isHere = getState().isMounted && getState().parentProjectId === projectId
    if (fileId && fileName && isHere) await getState().handleLoadProjectFile(fileId, fileName)
    return
  }

  const open = async () => {
    const isOpen = isSameOntology(projectId, getState().currentProjectId)
    // For a copy of the same upload the open id is kept, and the fetch below uses it: with
    // "wine-1" open, "wine-2" reloads "wine-1".
    if (!isOpen) getState().setCurrentProjectId(projectId)
    setState({ isOpeningFile: true, currentFileId: null, loadingFileName: fileName ?? "" })
    await getState().fetchData(getState().currentProjectId ?? projectId, false, parentProjectId)
    // After a failed fetch the marks are left alone, so that the failure isn't wiped from the
    // screen.
    if (!getState().loadFailure) setState(nothingLoading)
    await fetchProjects()
  }
  // Reloading the same ontology needs no question. Switching to another goes through
  // `leaveSafely`, which asks first when there is unsaved work.
  if (isSameOntology(projectId, getState().currentProjectId)) await open()
  else leaveSafely(() => void open())
}

/**
 * Once the import no longer waits, position, total and time become null, but `isImportInProgress`
 * isn't touched. While it waits, a missing position counts as 0, whereas a total or time of 0 is
 * stored as null.
 */
function takeQueueStatus(status: ImportQueueStatus, { getState, setState }: EditorScreenStore): void {
  if (!getState().isExpectingFileReady && !isAwaited(getState(), status.projectId)) return
  const isWaiting = status.status === "QUEUED" || status.status === "PROCESSING"
  setState({
    inImportQueue: isWaiting,
    ...(isWaiting && { isImportInProgress: true }),
    queuePosition: isWaiting ? (status.queuePosition ?? 0) : null,
    totalInQueue: (isWaiting && status.totalInQueue) || null,
    estimatedWaitTimeMs: (isWaiting && status.estimatedWaitTimeMs) || null,
    ...(status.message && { loadingStatusMessage: humanizeImportMessage(status.message) }),
  })
}

/**
 * Metadata has no known shape, so each step is checked; anything but a string title gives "", and
 * the caller then shows no notice.
 */
function titleOf(metadata: unknown): string {
  const hasTitle = typeof metadata === "object" && metadata !== null && "title" in metadata
  return hasTitle && typeof metadata.title === "string" ? metadata.title : ""
}

export const hostMessageGroup: ScreenGroup = {
  effects: [
    {
      reads: () => [],
      run(_model, store) {
        // Handlers may be asynchronous; nobody waits for their promises, so messages that come in
        // quick succession can overlap.
        const take = <Type extends HostToPageType>(message: HostToPageMessage<Type>) =>
          void handlers[message.type as Type]?.(message, store)
        const endings = [
          onHostMessage(take),
          onPageEvent("importStatusUpdate", status => takeImportStatus(status, store)),
          onPageEvent("queueStatusUpdate", status => takeQueueStatus(status, store)),
          onPageEvent("forceCloseLoadingDialog", () => store.setState(nothingLoading)),
        ]
        // Sent only after the listeners are in place, so that an answer from the host finds
        // somebody listening. Without a host object nothing is sent.
        window.vscode?.postMessage({ type: "webviewReady" })
        // Ends all four subscriptions; one left over would go on changing this store.
        return () => {
          for (const end of endings) end()
        }
      },
    },
  ],
}
