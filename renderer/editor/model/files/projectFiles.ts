/*
 * Opens, switches, deletes and retries the ontologies that the editor screen shows. Opening a file
 * of the parent project first passes leaveSafely, which can hold it back for unsaved work, then
 * marks the file as chosen and asks the server whether it holds the graph. A held graph is read
 * with fetchData; otherwise an import is triggered first. Errors of an opening end in loadFailure,
 * whose project id a retry starts from.
 */
import { apiClient } from "../../../core/apiClient.ts"
import { hasCodeEditorHost, isDesktopApp } from "../../../core/hostEnvironment.ts"
import { notificationService } from "../../../core/notificationService.ts"
import { fieldIn, numberIn, textIn } from "../../../core/serverAnswers.ts"
import { importKey } from "../../../files/fileImports.ts"
import { isViewOnly } from "../access.ts"
import type { ScreenRequest } from "../requests.ts"
import type { ScreenGroup } from "../screenGroup.ts"
import { isOverlayUp, nothingLoading, sectionsLoading } from "./loadingMarks.ts"
import { isProjectFileId, noticedWait } from "./opening.ts"

interface ProjectFileGroup {
  readonly ofScreen: {
    /**
     * The file's id within the parent project, without the project's part. When there is no parent
     * project, selectProjectFromList puts the whole ontology id here.
     */
    readonly currentFileId: string | null
    readonly activeFileName: string | null
    /** How the next file is imported. */
    readonly importMode: string
    /**
     * Sent with importMode when an import is triggered; a file that the server already holds is
     * read without them.
     */
    readonly partitionStrategy: string
    /** What the list of files was last searched for. */
    readonly fileSearch: string
  }
  readonly operations: {
    /** Opens a file of the parent project; one that the server does not hold yet is imported first. */
    handleLoadProjectFile(fileId: string, fileName: string): Promise<void>
    /** Opens another ontology by its id. */
    handleSwitchFile(projectId: string): void
    /** Opens an ontology of any project. */
    selectProjectFromList(projectId: string): void
    /**
     * Only opens the dialog. deleteProjectFile takes its target from that dialog's entry and does
     * nothing without one.
     */
    requestDeleteProjectFile(projectId: string, fileName: string): void
    deleteProjectFile(): Promise<void>
    /** What the loading overlay offers after a failure. */
    openAnotherFile(): void
    retryOpenFailedFile(): Promise<void>
  }
}

export const projectFileGroup: ScreenGroup<ProjectFileGroup> = {
  ofScreen: {
    currentFileId: null,
    activeFileName: null,
    importMode: "full",
    partitionStrategy: "none",
    fileSearch: "",
  },
  operations: (set, get) => {
    /** Shows a file as the chosen one. Its ontology is still to be read. */
    function chooseFile(projectId: string, fileId: string, fileName: string): void {
      get().setCurrentProjectId(projectId)
      set({ currentFileId: fileId, activeFileName: fileName, isOpeningFile: true })
      // The host is told last, so a listener that reads the store finds the new ids there.
      tellSelection(fileId, fileName)
    }

    function tellSelection(fileId: string, fileName: string): void {
      if (get().isMounted) get().onFileSelected?.(fileId, fileName)
    }

    async function openFile(fileId: string, fileName: string, parentProjectId: string): Promise<void> {
      // The key joins both ids with "--": file "a" of project "p" is p--a. selectProjectFromList
      // splits it again.
      const projectId = importKey(parentProjectId, fileId)
      chooseFile(projectId, fileId, fileName)
      set({
        ...sectionsLoading(true),
        fileLoadInFlight: true,
        loadFailure: null,
        loadingFileName: fileName,
        loadingStatusMessage: `Loading ${fileName}…`,
      })
      // From here on the state is written through the request, so an opening that a later one has
      // replaced cannot overwrite the newer file's state.
      const request = get().startRequest({ name: "openFile" })
      try {
        await readOrImport(request, fileId, fileName, parentProjectId)
      } catch (error) {
        // An error with an empty message gets the general text too, so the failure has something
        // to show.
        const message = (error instanceof Error && error.message) || "Failed to load file"
        request.set({ ...nothingLoading, loadFailure: { message, projectId } })
      }
      // Whatever the opening has set off may still ask for a refresh that it made needless.
      await request.pause(1000)
      // Reached after a failure as well. Until then, choosing the same file again is ignored.
      request.set({ fileLoadInFlight: false })
    }

    async function announceLoading(request: ScreenRequest, title: string, message: string): Promise<void> {
      // A quick load ends before the pause does and gives no notice. Nothing is said either when
      // the request has been replaced or the overlay already shows the loading.
      if (!(await request.pause(noticedWait)) || isOverlayUp(get())) return
      if (get().isLoadingClasses) notificationService.info(title, message)
    }

    async function readOrImport(
      request: ScreenRequest,
      fileId: string,
      fileName: string,
      parentProjectId: string,
    ): Promise<void> {
      const { projectId } = request
      const params = { id: projectId }
      const question = { params, query: { fileName, fileId } }
      // A failed check is logged and leaves held undefined, so the opening goes on as if the
      // server did not hold the file. The isCurrent() test below is needed because a replaced
      // request must stop instead.
      const held = await request
        .answer(apiClient.request("GET /api/ontology/{id}/graphdb/check", question))
        .catch(error => console.warn("[Dashboard] Could not ask whether the file is loaded:", error))
      if (!request.isCurrent()) return
      // Both conditions are needed: a graph that exists with size 0 is imported like one that is
      // missing.
      if (fieldIn(held, "exists") === true && (numberIn(held, "graphSize") ?? 0) > 0) {
        void announceLoading(request, "Loading", `Loading ${fileName} from cache...`)
        // The last argument says that the server holds the graph already; the call after an import
        // passes isHeld in its place.
        await get().fetchData(projectId, false, parentProjectId, true)
        return
      }
      // Someone who may only view cannot start an import. This ends the loading with a notice and
      // sets no loadFailure, so no retry is offered for it.
      if (isViewOnly(get())) {
        notificationService.error(
          "Not Available",
          "This file hasn't been loaded yet. Ask the project owner to open it first.",
        )
        request.set(nothingLoading)
        return
      }
      // A page that is loaded again must not end the server again.
      const givenUp = textIn(held, "givenUp")
      // The error reaches the catch in openFile and becomes the loadFailure, so no upload is sent.
      // A retry goes through the reload request instead.
      if (givenUp) throw new Error(givenUp)

      void announceLoading(request, "Loading File", `Loading ${fileName}...`)
      request.set({ pendingImportProjectId: projectId })
      const { user, importMode, partitionStrategy } = get()
      const answer = await request.answer(
        apiClient.request("POST /api/ontology/upload-by-file-ref/{id}", {
          params,
          query: {
            fileId,
            parentProjectId,
            workspaceId: user?.workspaceId ?? "",
            importMode,
            partition: partitionStrategy,
            action: "replace",
          },
        }),
      )
      // No answer means that the request is no longer wanted, which is not a failure.
      if (!answer) return
      // Only a literal true counts as success; an answer without the field is treated as refused.
      if (fieldIn(answer, "success") !== true) {
        throw new Error(textIn(answer, "message") ?? "Failed to trigger server-side import")
      }
      // If the server turns out to have the graph after all, there is no import to wait for and
      // the pending mark is taken back. Otherwise the screen is set to expect the finished file.
      const isHeld = fieldIn(answer, "status") === "ALREADY_LOADED"
      request.set(isHeld ? { pendingImportProjectId: null } : { isExpectingFileReady: true })
      await get().fetchData(projectId, false, parentProjectId, isHeld)
    }

    function switchTo(projectId: string): void {
      get().cancelRequest("open")
      get().setCurrentProjectId(projectId)
      const { myFiles, sharedFiles } = get()
      // An ontology that is in neither list is shown by its id.
      const loadingFileName =
        [...myFiles, ...sharedFiles].find(({ id }) => id === projectId)?.filename ?? projectId
      set({ currentFileId: null, activeFileName: null, isOpeningFile: true, loadingFileName })
      // The page's other hosts have a message channel too, but deliver no files through it.
      if (hasCodeEditorHost()) {
        // The host answers this message by delivering the file, so fetchData is not called on this
        // path.
        set({ isProcessingFile: true })
        window.vscode?.postMessage({ type: "fileLoaded", projectId })
      } else {
        void get().fetchData(projectId, true)
      }
    }

    return {
      async handleLoadProjectFile(fileId, fileName) {
        const { parentProjectId, currentProjectId, classHierarchy } = get()
        const { currentFileId, activeFileName, fileLoadInFlight } = get()
        if (!parentProjectId) {
          console.error("[Dashboard] Cannot load project file without parent project ID")
          return
        }
        // Only the same file is ignored while it loads; choosing another one goes on and replaces
        // the opening.
        if (fileLoadInFlight && currentFileId === fileId) return
        // The file is open already, so only the loading marks are cleared and the host is told. An
        // empty hierarchy does not count as open, so such a file is read again.
        if (importKey(parentProjectId, fileId) === currentProjectId && classHierarchy.length > 0) {
          set({ ...nothingLoading, currentFileId: fileId, activeFileName: fileName })
          tellSelection(fileId, fileName)
          return
        }
        // leaveSafely runs the callback at once or only after the user has agreed. At once,
        // opening is set and awaited below. Otherwise it is still undefined, this method ends
        // without an opened file, and the callback opens it later.
        let opening: Promise<void> | undefined
        get().leaveSafely(() => {
          opening = openFile(fileId, fileName, parentProjectId)
        })
        // The application may have turned to it already, and the user is asked whether to stay.
        if (!opening && currentFileId && activeFileName) tellSelection(currentFileId, activeFileName)
        await opening
      },

      handleSwitchFile: projectId => get().leaveSafely(() => switchTo(projectId)),

      selectProjectFromList(projectId) {
        // No status at all counts as not importing. An ontology that is being imported can be
        // selected on the desktop, but not elsewhere.
        const importing = get().importStatus[projectId]?.type
        const isImporting = importing && importing !== "IMPORT_COMPLETED" && importing !== "IMPORT_FAILED"
        if (isImporting && !isDesktopApp()) return
        const { parentProjectId } = get()
        const entry = get().projects.find(({ id }) => id === projectId)
        // "p--a" gives the project "p" and the file "a". An id without "--" has no fileId and is
        // opened as an ontology of its own.
        const [id = "", fileId] = projectId.split("--")
        const isFileOfProject = parentProjectId !== null && entry && fileId
        // A file of the open project takes the usual way, which asks about unsaved work itself, so
        // this call stays outside leaveSafely.
        if (isFileOfProject && id === parentProjectId)
          return void get().handleLoadProjectFile(fileId, entry.filename)
        get().leaveSafely(() => {
          // The application turns to the file's project, as it does for a link.
          if (isFileOfProject) return get().onFileSelected?.(fileId, entry.filename, { id, name: entry.name })
          get().setCurrentProjectId(projectId)
          set({
            currentFileId: parentProjectId === null ? projectId : null,
            activeFileName: null,
            isOpeningFile: true,
          })
          void get().fetchData(projectId)
        })
      },

      requestDeleteProjectFile: (projectId, fileName) =>
        get().openDialog("deleteFile", { projectId, fileName }),

      async deleteProjectFile() {
        const { deleteFile } = get().dialogs
        if (!deleteFile) return
        const { projectId, fileName } = deleteFile
        try {
          // The endpoint depends on whether the user belongs to a workspace; both get the same id.
          await (get().user?.workspaceId
            ? apiClient.request("DELETE /api/projects/{projectId}", { params: { projectId } })
            : apiClient.request("DELETE /api/ontology/projects/{id}", { params: { id: projectId } }))
        } catch (error) {
          const message = (error instanceof Error && error.message) || "Could not delete the file."
          notificationService.error("Delete Failed", message)
          // After a failed deletion the list and the open file stay as they are.
          return
        }
        notificationService.success("File Deleted", `"${fileName}" deleted successfully.`)
        void get().fetchProjects()
        // The screen is emptied only when the deleted ontology is the open one. The current id is
        // read after the request, since the user may have changed files meanwhile.
        if (projectId !== get().currentProjectId) return
        get().setCurrentProjectId(null)
        set({ currentFileId: null, activeFileName: null, isOpeningFile: false })
      },

      openAnotherFile() {
        // Both the reading of an ontology and the opening of a project file may be under way, and
        // either could otherwise write into the state behind the dialog.
        get().cancelRequest("open")
        get().cancelRequest("openFile")
        // The failure stays until a file is open: without one there is nothing to edit.
        set(nothingLoading)
        get().openDialog(isDesktopApp() ? "openFile" : "projectLibrary")
        void get().fetchProjects()
      },

      async retryOpenFailedFile() {
        // The failed ontology comes before the current one, so the retry concerns what the failure
        // message is about.
        const projectId = get().loadFailure?.projectId ?? get().currentProjectId
        if (!projectId) return
        get().setCurrentProjectId(projectId)
        set({
          loadFailure: null,
          isLoadingOntology: true,
          isExpectingFileReady: false,
          loadingStatusMessage: "Retrying…",
        })
        // The parent project's own id means that its first file could not be created, so that is
        // tried again instead of a reload.
        if (projectId === get().parentProjectId) return get().autoCreateOntologyFile()
        const request = get().startRequest({ name: "openFile" })
        try {
          // Only files of a project are reloaded on the server; any other ontology is just fetched
          // again.
          if (isProjectFileId(projectId)) {
            const params = { id: projectId }
            await request.answer(apiClient.request("POST /api/ontology/reload/{id}", { params }))
            // The file is read anew: its progress is shown until it is there.
            if (!request.set({ isExpectingFileReady: true })) return
          }
          await get().fetchData(projectId, true)
        } catch (error) {
          const message =
            (error instanceof Error && error.message) || "Retry failed. Try opening the file again."
          request.set({ ...nothingLoading, loadFailure: { message, projectId } })
        }
      },
    }
  },
}
