import type { HostToPageMessages } from "../../protocol/hostMessages.ts"
import { withoutExtension } from "../../protocol/ontologyFiles.ts"
import type { FocusFilePayload, OntologyFilePayload } from "../../protocol/records.ts"
import { editorWithoutFile } from "../core/addresses/AppRoute.ts"
import { apiErrorText } from "../core/apiErrorText.ts"
import { type AppStore, noFile, noProject } from "../core/appState.ts"
import { localStore } from "../core/browserStorage.ts"
import { readDesktopActiveFile, writeDesktopActiveFile } from "../core/desktop/desktopActiveFile.ts"
import {
  describeDesktopFile,
  desktopFileAt,
  desktopFileOf,
  linkDesktopFile,
} from "../core/desktop/desktopFiles.ts"
import { isDesktopApp, postToPage, utf8ToBase64 } from "../core/hostEnvironment.ts"
import { notificationService } from "../core/notificationService.ts"
import { type PickedFile, pickOntologyFile, toFile } from "../core/pickOntologyFile.ts"
import { rememberLastOpened } from "../core/session/authRequests.ts"
import { storeProjectFile } from "../files/storeProjectFile.ts"
import type { RouterActions } from "./useRouter.ts"

export type ProjectAndFileChoice = ReturnType<typeof createProjectAndFileChoice>

/** The project dashboard with nothing chosen. */
export const freshDashboard = {
  view: "projectDashboard",
  projectId: null,
  projectName: "",
  fileId: null,
  fileName: "",
} as const

/** How the user gets from a project or a local file to the editor. */
export function createProjectAndFileChoice(store: AppStore, navigateTo: RouterActions["navigateTo"]) {
  /** Keeps a local file until the user says which project gets it. */
  function holdPendingFile(file: PickedFile): void {
    store.setState({ pendingFile: file, ...noProject, ...noFile })
    navigateTo(freshDashboard)
  }

  /** Goes to the project file that was opened for a local path; false when there is none. */
  function focusIfAlreadyOpen(filePath: string | undefined): boolean {
    // Who has gone back to the projects may want the file in another one. At the start nobody has gone anywhere.
    const hasGoneBack = !readDesktopActiveFile() && store.getState().askedRoute !== null
    if (!isDesktopApp() || hasGoneBack) return false
    const { projectId, projectName = "", fileId, fileName } = desktopFileAt(filePath) ?? {}
    if (!projectId || !fileId || !fileName) return false
    store.setState({ pendingFile: null })
    navigateTo({ view: "dashboard", projectId, projectName, fileId, fileName })
    return true
  }

  function acceptDesktopFile(file: OntologyFilePayload): void {
    if (!file.fileName || typeof file.fileContent !== "string") return
    if (!focusIfAlreadyOpen(file.filePath)) holdPendingFile({ ...file, fileSize: file.fileSize ?? 0 })
  }

  function handOverPendingFile(file: PickedFile, projectId: string): void {
    const { fileName, fileContent, fileSize, isBase64 } = file
    console.log("[App] Uploading the pending file:", fileName)
    store.setState({ arrivingFile: { projectId, file } })
    if (!window.vscode) {
      void uploadPendingFileDirect(projectId, file)
      return
    }
    window.vscode.postMessage({
      type: "uploadFileToProject",
      projectId,
      fileName,
      fileContent,
      fileSize,
      ...(isBase64 ? { isBase64 } : {}),
    })
  }

  /** The project has received its file, or the user does not want it there any more. */
  function noteArrival(projectId: string, fileId?: string): void {
    const { arrivingFile } = store.getState()
    if (arrivingFile?.projectId !== projectId) return
    void linkDesktopFile(arrivingFile.file, projectId, fileId)
    store.setState({ arrivingFile: null })
  }

  /** Project, file, address and rights change together: the file is one of the open project's, or of the given one. */
  function handleFileSelected(
    fileId: string,
    fileName: string,
    project?: { readonly id: string; readonly name: string },
  ): void {
    console.log("[App] File selected:", fileId)
    const { selectedProjectId, selectedProjectName } = store.getState()
    const projectId = project?.id ?? selectedProjectId
    const projectName = project?.name ?? selectedProjectName
    const filePath = desktopFileOf(fileId)?.filePath
    if (filePath) {
      writeDesktopActiveFile({
        filePath,
        fileName,
        projectId: projectId ?? undefined,
        projectName: projectName || undefined,
        fileId,
      })
      describeDesktopFile(fileId, { fileName, projectName })
      void window.desktopBridge?.setActiveFilePath?.(filePath)
    }
    if (projectId) localStore.set("kelvarin_lastWorkspaceProjectId", projectId)
    localStore.set("kelvarin_lastWorkspaceProjectName", projectName)
    localStore.set("kelvarin_lastWorkspaceFileId", fileId)
    localStore.set("kelvarin_lastWorkspaceFileName", fileName)
    localStore.set("kelvarin_lastEditorActiveAt", String(Date.now()))
    rememberLastOpened({ projectId, projectName, fileId, fileName })
    // The editor without a file has created one: its address would create another at each visit.
    const replace = store.getState().selectedFileId === editorWithoutFile
    navigateTo({ view: "dashboard", projectId, projectName, fileId, fileName, replace })
  }

  /** A file was not stored. The project's library and the editor say so where they are shown. */
  function noteFailure({
    projectId,
    error,
    filename = "The file",
  }: HostToPageMessages["importFailed"]): void {
    const { arrivingFile, selectedProjectId, selectedFileId } = store.getState()
    const isKept = arrivingFile?.projectId === projectId
    if (isKept) store.setState({ arrivingFile: { ...arrivingFile, failure: error } })
    if (selectedFileId !== null || selectedProjectId === projectId) return
    const wayOn = isKept ? " Open the project to try again." : ""
    notificationService.error(`${filename} was not uploaded`, error + wayOn)
  }

  return {
    holdPendingFile,
    focusIfAlreadyOpen,
    acceptDesktopFile,
    noteArrival,
    noteFailure,
    handleFileSelected,

    /** The user has picked the waiting file by mistake. */
    cancelPendingFile(): void {
      store.setState({ pendingFile: null })
    },

    handleProjectSelected(projectId: string, projectName: string): void {
      console.log("[App] Project selected:", projectId)
      localStore.set("kelvarin_lastWorkspaceProjectId", projectId)
      localStore.set("kelvarin_lastWorkspaceProjectName", projectName)
      localStore.remove("kelvarin_lastWorkspaceFileId", "kelvarin_lastWorkspaceFileName")
      rememberLastOpened({ projectId, projectName, fileId: null, fileName: null })

      const { pendingFile } = store.getState()
      store.setState({ pendingFile: null })
      const known = desktopFileAt(pendingFile?.filePath)
      if (pendingFile && known?.projectId === projectId) {
        handleFileSelected(known.fileId, known.fileName ?? pendingFile.fileName, {
          id: projectId,
          name: projectName,
        })
        return
      }
      if (pendingFile) handOverPendingFile(pendingFile, projectId)
      navigateTo({ view: "projectLibrary", projectId, projectName, fileId: null, fileName: "" })
    },

    async openLocalFileFromDashboard(): Promise<void> {
      try {
        const file = await pickOntologyFile()
        if (file && !focusIfAlreadyOpen(file.filePath) && !isFocusRequest(file)) holdPendingFile(file)
      } catch (error) {
        notificationService.error("The file could not be opened", apiErrorText(error, "Please try again."))
      }
    },

    /** Stores a waiting file for a user who works without workspaces: its name makes the project. */
    uploadWithoutWorkspace(): void {
      const { pendingFile } = store.getState()
      if (!pendingFile) return
      const { fileName } = pendingFile
      console.log("[App] 🚀 Auto-uploading file for self-hosted user:", fileName)
      const projectId = withoutExtension(fileName)
      if (window.vscode) {
        window.vscode.postMessage({
          type: "uploadOntology",
          projectId,
          fileName,
          fileContent: asBase64(pendingFile),
          skipDuplicateCheck: false,
        })
      } else void uploadPendingFileDirect(projectId, pendingFile)
      store.setState({ pendingFile: null })
    },
  }
}

/** Stores a file where no host does it. */
export async function uploadPendingFileDirect(projectId: string, file: PickedFile): Promise<void> {
  try {
    const { fileId, fileName } = await storeProjectFile(projectId, toFile(file))
    console.log("[App] ✅ Browser upload complete:", fileName)
    // The project's library is open by now and shows the file as soon as it hears of it.
    postToPage({
      type: "fileReady",
      projectId,
      ...(fileId && { uploadedFileId: fileId }),
      uploadedFileName: fileName,
    })
  } catch (error) {
    console.error("[App] ❌ Browser upload failed:", error)
    postToPage({
      type: "importFailed",
      projectId,
      error: apiErrorText(error, "Please try again."),
      filename: file.fileName,
    })
  }
}

function asBase64({ fileContent, isBase64 }: PickedFile): string {
  return isBase64 ? fileContent : utf8ToBase64(fileContent)
}

function isFocusRequest(file: PickedFile | FocusFilePayload): file is FocusFilePayload {
  return "focusOnly" in file
}
