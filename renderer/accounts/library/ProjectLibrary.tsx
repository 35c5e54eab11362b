/*
 * Shows the files of one project and lets the user open, create, upload, rename and delete them.
 * Hooks hold the file list, storage usage, uploads and notices, while a store made once per mount
 * holds the import states; the component joins them by file id. A stored file is looked up in a
 * reloaded list, selected and imported. Opening goes through a check that ends in the editor or in
 * an import, after which the awaited file opens. Waiting has to be announced before the work it
 * waits for begins, and the host's messages feed the same paths as the user's own uploads.
 */
import { useDeferredValue, useEffect, useState } from "react"
import { useStore } from "zustand"
import { onPageEvent } from "../../../protocol/pageEvents.ts"
import { hasWords } from "../../../protocol/searchWords.ts"
import { useAuth } from "../../core/AuthContext.tsx"
import { openFeedbackPage } from "../../core/addresses/feedbackRoutes.ts"
import { apiClient } from "../../core/apiClient.ts"
import { apiErrorText, serverReason } from "../../core/apiErrorText.ts"
import type { ArrivingFile } from "../../core/appState.ts"
import { clearDesktopActiveFile, readDesktopActiveFile } from "../../core/desktop/desktopActiveFile.ts"
import { unlinkDesktopFiles } from "../../core/desktop/desktopFiles.ts"
import { hasCodeEditorHost, isDesktopApp } from "../../core/hostEnvironment.ts"
import { toFile } from "../../core/pickOntologyFile.ts"
import { NewFilePrompt } from "../../dialogs/NewFilePrompt.tsx"
import { SimpleConfirmDialog } from "../../dialogs/SimpleConfirmDialog.tsx"
import { createFileImports } from "../../files/createFileImports.ts"
import { importKey } from "../../files/fileImports.ts"
import { canManageFile, type ProjectFile } from "../../files/projectFiles.ts"
import { Button } from "../../ui/Button.tsx"
import { ToastStack } from "../../ui/ToastStack.tsx"
import { useDelayedSpinner } from "../../ui/useDelayedSpinner.ts"
import { useFileDrop } from "../../ui/useFileDrop.ts"
import { useIsShown } from "../../ui/useIsShown.ts"
import { SearchAndView, type ViewMode } from "../SearchAndView.tsx"
import { UnreadableNotice } from "../UnreadableNotice.tsx"
import { fileLook } from "./fileLook.ts"
import type { LibraryFileActions, LibraryFileProps } from "./LibraryFileParts.tsx"
import { LibraryGridView } from "./LibraryGridView.tsx"
import { LibraryHeader } from "./LibraryHeader.tsx"
import { LibraryListView } from "./LibraryListView.tsx"
import { FilesNotLoaded, LoadingFiles, NoFiles, NoFilesFound } from "./LibraryPlaceholders.tsx"
import { LibraryStatusLine } from "./LibraryStatusLine.tsx"
import { UploadButton } from "./UploadButton.tsx"
import { UploadProblems } from "./UploadProblems.tsx"
import { useAwaitedFile } from "./useAwaitedFile.ts"
import { type RunningUpload, useFileUploads } from "./useFileUploads.ts"
import { useLibraryHostMessages } from "./useLibraryHostMessages.ts"
import { useLibraryNotice } from "./useLibraryNotice.ts"
import { useProjectFiles } from "./useProjectFiles.ts"
import { useStorageUsage } from "./useStorageUsage.ts"

interface ProjectLibraryProps {
  readonly projectId: string
  readonly projectName: string
  /** A local file that the page's host is storing in the project. */
  readonly arrivingFile?: Pick<ArrivingFile, "file" | "failure"> | undefined
  /** The user has sent the file again or does without it. */
  readonly onArrivalSettled?: (projectId: string) => void
  readonly onBack: () => void
  /** Opens a file in the editor. */
  readonly onFileSelect: (fileId: string, fileName: string) => void
  /** Opens the editor without a file. */
  readonly onOpenEditor?: () => void
}

/** The files of one project. */
export function ProjectLibrary(props: ProjectLibraryProps) {
  // Another project starts with a page of its own: nothing of the former one may arrive in it.
  return <Library key={props.projectId} {...props} />
}

/**
 * Holds all the state of the page. The key set by its parent means projectId stays the same for as
 * long as this component is mounted, so state made from it at the start remains valid.
 */
function Library(props: ProjectLibraryProps) {
  const { projectId, projectName, arrivingFile, onBack, onFileSelect, onOpenEditor } = props
  const { user } = useAuth()
  const workspaceId = user?.workspaceId
  const { notice, showLibraryNotice, closeNotice } = useLibraryNotice()
  const { files, unreadable, role, isLoading, loadError, loadProjectFiles } = useProjectFiles(
    projectId,
    showLibraryNotice,
  )
  const { usage, loadStorageUsage } = useStorageUsage(workspaceId)
  /** Kept for another try when the host fails. */
  const [givenFile] = useState(arrivingFile?.file)
  // The initializer runs once per mount, so renders share one store. Creating it in the body would
  // lose the running imports at the next render.
  const [fileImports] = useState(() => createFileImports(projectId, workspaceId))
  const { imports, queue } = useStore(fileImports)

  const [view, setView] = useState<ViewMode>("grid")
  const [search, setSearch] = useState("")
  // Selection follows clicks as well as arrivals, whereas storedFileId changes only when a file
  // arrives. Keeping them apart means a click does not make the list scroll.
  const [selectedFileId, setSelectedFileId] = useState<string | null>(null)
  /** The file that has arrived last; the list brings it into sight. */
  const [storedFileId, setStoredFileId] = useState<string | null>(null)
  const [openingFileId, setOpeningFileId] = useState<string | null>(null)
  const [renamingFileId, setRenamingFileId] = useState<string | null>(null)
  // Doubles as the open state of the confirm dialog: null means closed.
  const [fileToDelete, setFileToDelete] = useState<ProjectFile | null>(null)
  const [isNaming, setIsNaming] = useState(false)

  // A page that starts with an arriving file is already waiting for it. The callback looks the id
  // up in the current list and opens nothing if the file is not there, for instance because it was
  // deleted meanwhile.
  const { awaitFile, noteStored } = useAwaitedFile(givenFile !== undefined, imports, fileId => {
    const file = files?.find(({ id }) => id === fileId)
    if (file) onFileSelect(file.id, file.name)
  })

  const isShown = useIsShown()
  useEffect(() => {
    // Polls are resumed only after the list is loaded, and the loaded list is handed to them. On
    // unmount the cleanup ends both the subscription and the store's work, so no import goes on
    // reporting to a page that is gone.
    void loadProjectFiles().then(fileImports.resumeImportPolls)
    const unsubscribe = onPageEvent("queueStatusUpdate", fileImports.takeQueueStatus)
    return () => {
      unsubscribe()
      fileImports.stop()
    }
  }, [fileImports, loadProjectFiles])

  // The list has to be reloaded first, because the import needs the file's record and not just its
  // id. With no id, or one that the list lacks, it stops after the refresh. noteStored comes
  // before the import starts, so that a page waiting for a file knows which one it is when the
  // import ends.
  const showStoredFile = async (fileId: string | undefined) => {
    void loadStorageUsage()
    const list = await loadProjectFiles()
    const file = list.find(({ id }) => id === fileId)
    if (!file) return
    setSelectedFileId(file.id)
    setStoredFileId(file.id)
    noteStored(file.id)
    void fileImports.startFileImport(file)
  }
  // An arrival that had already failed before this page opened is passed in as refusedBefore and
  // appears as a problem from the start, with its content turned back into a file for another try.
  const { upload, problems, uploadFiles, settleTakenName, createFile, reportProblem, ...dismissing } =
    useFileUploads({
      projectId,
      showLibraryNotice,
      onStored: showStoredFile,
      refusedBefore: arrivingFile?.failure
        ? {
            fileName: arrivingFile.file.fileName,
            reason: arrivingFile.failure,
            file: toFile(arrivingFile.file),
          }
        : undefined,
    })
  const { dismissProblem, dismissProblems } = dismissing
  useLibraryHostMessages({
    projectId,
    loadProjectFiles,
    loadStorageUsage,
    // Unlike after an upload from the page, no import is started outright. Only if the user was
    // waiting for this file is it opened, and openLibraryFile then finds out whether an import is
    // needed.
    onStored: file => {
      setSelectedFileId(file.id)
      setStoredFileId(file.id)
      if (noteStored(file.id)) void openLibraryFile(file)
    },
    // The page holds the content of the given file only. A failure under another name is reported
    // without a file, which leaves the user nothing but to dismiss it.
    onFailure: (fileName, reason, isTaken) => {
      const file = givenFile?.fileName === fileName ? toFile(givenFile) : undefined
      reportProblem({ fileName, reason, file, isTaken })
    },
  })

  const isGiven = (fileName: string | undefined) => givenFile !== undefined && givenFile.fileName === fileName
  // Reports only the arriving file to the owner. Problems of other files pass through here without
  // effect, so the handlers below can call it for whatever name they have.
  const settle = (fileName: string | undefined) => {
    if (isGiven(fileName)) props.onArrivalSettled?.(projectId)
  }

  const renameProjectFile = async ({ id }: ProjectFile, newName: string) => {
    // The field closes before the request is sent, so a refusal shows as a notice beside the old
    // name.
    setRenamingFileId(null)
    try {
      const answer = await apiClient.request("PATCH /api/projects/{projectId}/files/{fileId}/rename", {
        params: { projectId, fileId: id },
        body: { fileName: newName },
      })
      // The server may settle on a different name than the one asked for, so its answer is
      // preferred.
      showLibraryNotice(`Renamed to "${answer.fileName ?? newName}"`, "success")
      void loadProjectFiles()
    } catch (error) {
      showLibraryNotice(serverReason(error) ?? "Failed to rename file", "error")
    }
  }

  const deleteProjectFile = async ({ id }: ProjectFile) => {
    try {
      const params = { projectId, fileId: id }
      await apiClient.request("DELETE /api/projects/{projectId}/files/{fileId}", { params })
      // Local traces are removed only after the server has agreed; if the request fails, the
      // import state and the desktop links stay. The active path is cleared only when it belongs
      // to this file, as another one may be open.
      fileImports.forget(id)
      if (readDesktopActiveFile()?.fileId === id) clearDesktopActiveFile()
      unlinkDesktopFiles(id)
      showLibraryNotice("File deleted successfully", "success")
      await loadProjectFiles()
      await loadStorageUsage()
    } catch (error) {
      console.error("[ProjectLibrary] Error deleting file:", error)
      showLibraryNotice(`Failed to delete file: ${apiErrorText(error, "Please try again.")}`, "error")
    }
  }

  // The waiting is set up first, so the file opens when the import is done.
  const importAgain = (file: ProjectFile) => {
    awaitFile(file.id)
    void fileImports.startFileImport(file)
  }

  // Decides between opening, waiting and importing. A running import is simply awaited, so a
  // second click on the same file renews the wait. Otherwise the desktop opens at once, a known
  // import state opens only when COMPLETED, and a file without a state is asked about on the
  // server. Whatever cannot be opened is imported.
  const openLibraryFile = async (file: ProjectFile) => {
    setSelectedFileId(file.id)
    // Read from the store and not from the render's imports, since this can be called from a host
    // message or after an await, when the rendered value may be behind.
    const state = fileImports.getState().imports.get(file.id)
    if (state?.status === "IMPORTING") return awaitFile(file.id)
    setOpeningFileId(file.id)
    try {
      const canOpen =
        isDesktopApp() || (state ? state.status === "COMPLETED" : await isOntologyLoaded(projectId, file))
      // The user may have gone to another project, whose file this is not.
      if (!isShown.current) return
      if (canOpen) onFileSelect(file.id, file.name)
      else importAgain(file)
    } finally {
      // Runs on the early return and after an error too, so the file does not stay marked as
      // opening.
      setOpeningFileId(null)
    }
  }

  const createNewOntologyFile = () => {
    if (hasCodeEditorHost()) {
      // The file has no id yet, so the wait is for whichever file is stored next; noteStored
      // supplies the id later.
      awaitFile()
      window.vscode?.postMessage({ type: "createNewFile", projectId })
    } else setIsNaming(true)
  }

  const fileActions: LibraryFileActions = {
    onOpen: file => void openLibraryFile(file),
    // Goes straight to the editor, whereas onOpen checks first whether the ontology is loaded.
    onShow: file => onFileSelect(file.id, file.name),
    onImportAgain: importAgain,
    onStartRename: file => setRenamingFileId(file.id),
    onRename: (file, newName) => void renameProjectFile(file, newName),
    onCancelRename: () => setRenamingFileId(null),
    onDelete: setFileToDelete,
  }

  // The field follows the keys at once while the filtering may lag behind. The placeholders below
  // test this same value, so "not found" belongs to the list that was really filtered.
  const query = useDeferredValue(search)
  const canUpload = role !== "VIEWER"
  // A list that is not loaded yet is treated as empty here; the rendering below tells the two
  // apart by looking at files itself.
  const shown = (files ?? [])
    .filter(file => hasWords(file.name, query))
    .map((file): LibraryFileProps => {
      const importState = imports.get(file.id)
      return {
        ...fileActions,
        file,
        importState,
        look: fileLook(file.id, importState, { openingFileId, selectedFileId }),
        isRenaming: renamingFileId === file.id,
        canManage: canManageFile(file, role, user?.userId),
      }
    })

  // Viewers get no handler, in line with the disabled upload buttons.
  const { isOver, dropTarget } = useFileDrop(canUpload ? uploadFiles : undefined)
  const isSlow = useDelayedSpinner(isLoading)
  const View = view === "grid" ? LibraryGridView : LibraryListView

  return (
    <main className="relative flex h-full flex-col" {...dropTarget}>
      <LibraryHeader
        projectName={projectName}
        usage={usage}
        canUpload={canUpload}
        isUploading={upload !== null}
        onBack={onBack}
        onNewFile={createNewOntologyFile}
        onOpenEditor={onOpenEditor}
        onFeedback={(kind, whenOffline) =>
          navigator.onLine === false
            ? showLibraryNotice(whenOffline, "error")
            : openFeedbackPage(kind, { projectName, projectId })
        }
        onFiles={uploadFiles}
      />
      <div className="flex min-h-0 flex-1 flex-col gap-3 px-5 pt-3">
        <SearchAndView
          placeholder="Search files..."
          search={search}
          onSearch={setSearch}
          view={view}
          onView={setView}
        >
          <LibraryStatusLine upload={upload ?? uploadOf(arrivingFile)} queue={queue} />
        </SearchAndView>
        <UploadProblems
          problems={problems}
          onRetry={files => {
            // A retry carries a single file, so the first name is enough. Settling ends the
            // owner's offer of the file; awaiting it again keeps the promise that the arriving
            // file opens once it is in. Other files are uploaded without being opened.
            settle(files[0]?.name)
            if (isGiven(files[0]?.name)) awaitFile()
            void uploadFiles(files)
          }}
          onChoose={(file, choice) => {
            settle(file.name)
            if (isGiven(file.name)) awaitFile()
            settleTakenName(file, choice)
          }}
          onDismiss={fileName => {
            settle(fileName)
            dismissProblem(fileName)
          }}
          onDismissAll={() => {
            // Dismissing everything includes the given file. If there is none, the name is
            // undefined and nothing is reported.
            settle(givenFile?.fileName)
            dismissProblems()
          }}
        />
        <UnreadableNotice count={unreadable} noun="file" />
        {isSlow || (isLoading && !files) ? (
          <LoadingFiles view={view} />
        ) : !files ? (
          <FilesNotLoaded reason={loadError} onRetry={() => void loadProjectFiles()} />
        ) : shown.length > 0 ? (
          <View files={shown} revealedKey={storedFileId} />
        ) : query ? (
          <NoFilesFound />
        ) : (
          <NoFiles>
            <UploadButton
              look="primary"
              size="large"
              canUpload={canUpload}
              isUploading={upload !== null}
              onFiles={uploadFiles}
            >
              Upload Your First File
            </UploadButton>
            <Button size="large" disabled={!canUpload} onClick={createNewOntologyFile}>
              New File
            </Button>
          </NoFiles>
        )}
      </div>

      {isOver && (
        <div className="pointer-events-none absolute inset-2 z-20 flex items-center justify-center rounded-lg border-2 border-dashed border-accent bg-canvas/85 text-lg font-medium">
          Drop files to add them to {projectName}
        </div>
      )}
      <SimpleConfirmDialog
        isOpen={fileToDelete !== null}
        title="Delete File"
        danger
        message={
          <>
            Are you sure you want to delete <strong className="text-ink">{fileToDelete?.name}</strong>? This
            action cannot be undone.
          </>
        }
        cancelLabel="Cancel"
        confirmLabel="Delete"
        onConfirm={() => fileToDelete && void deleteProjectFile(fileToDelete)}
        onClose={() => setFileToDelete(null)}
      />
      <NewFilePrompt
        isOpen={isNaming}
        projectId={projectId}
        onCancel={() => setIsNaming(false)}
        onConfirm={name => {
          // The wait begins before the upload, so even a quick answer finds the page waiting and
          // the new file opens by itself.
          setIsNaming(false)
          awaitFile()
          createFile(name)
        }}
      />
      <ToastStack
        toasts={notice ? [{ id: "notice", tone: notice.kind, message: notice.text }] : []}
        onDismiss={closeNotice}
      />
    </main>
  )
}

/** A host does not tell how far it is. */
function uploadOf(arriving: ProjectLibraryProps["arrivingFile"]): RunningUpload | null {
  // A failed arrival is listed among the problems and must not also look like a running upload.
  // The null percentage stands for unknown progress.
  return arriving && !arriving.failure
    ? { fileName: arriving.file.fileName, percent: null, waiting: 0 }
    : null
}

/** Whether the server holds the file's ontology. When it cannot say, opening the file tells. */
async function isOntologyLoaded(projectId: string, { id, name }: ProjectFile): Promise<boolean> {
  // Both conditions must hold: an existing graph of size 7 is loaded, while size 0 or a missing
  // size means the file has to be imported. A failed check counts as loaded, so trouble with the
  // check does not keep the user from the file.
  try {
    const answer = await apiClient.request("GET /api/ontology/{id}/graphdb/check", {
      params: { id: importKey(projectId, id) },
      query: { fileName: name, fileId: id },
    })
    return answer.exists === true && (answer.graphSize ?? 0) > 0
  } catch {
    return true
  }
}
