import type { KnownVersions } from "../../../collaboration/createCollaboration.ts"
import { apiErrorText } from "../../../core/apiErrorText.ts"
import { localStore } from "../../../core/browserStorage.ts"
import { isDesktopApp } from "../../../core/hostEnvironment.ts"
import { importKey } from "../../../files/fileImports.ts"
import { storeProjectFile } from "../../../files/storeProjectFile.ts"
import type { ScreenGroup } from "../screenGroup.ts"
import type { EditorScreenInputs, EditorScreenModel } from "../types.ts"
import { nothingLoading } from "./loadingMarks.ts"
import { newOntologyFile, unusedFileName } from "./newOntologyFile.ts"

/** What the screen does by itself when it is shown or given another project or file. */
interface ScreenLifeGroup {
  readonly ofScreen: { readonly isMounted: boolean }
  readonly ofOntology: {
    /** How new it was when another page covered the screen. */
    readonly coveredVersions: KnownVersions | undefined
  }
  readonly operations: {
    /** Opens what the user had open last, where nothing else is to be opened. */
    restoreLastProject(): Promise<void>
    /** Opens the file that the screen was given. */
    openSelectedFile(): Promise<void>
    /** A project that is edited without a file gets an empty one. */
    autoCreateOntologyFile(): Promise<void>
    /** Leaves everything of the former project when the screen is given another. */
    enterParentProject(): void
  }
}

/** Stands for the file when the editor is opened for a project that has none. */
const noFile = "__editor__"

/** The file that the screen is given, so that nothing is asked about its project as if that were an ontology. */
export function startProject(inputs: Partial<EditorScreenInputs>): string | null {
  const { parentProjectId = null, selectedFileId, selectedFileName } = inputs
  const isFileGiven = parentProjectId && selectedFileId && selectedFileId !== noFile && selectedFileName
  return isFileGiven ? importKey(parentProjectId, selectedFileId) : parentProjectId
}

const lastProject = "kelvarin_lastProjectId"

function hasSelectedFile({ selectedFileId }: EditorScreenModel): boolean {
  return selectedFileId !== null && selectedFileId !== noFile
}

function shouldRestoreLastProject({ parentProjectId, user }: EditorScreenModel): boolean {
  const hasNoProjects = parentProjectId === null && !user?.workspaceId
  return isDesktopApp() || hasNoProjects || localStore.get("kelvarin_suppress_workspace_auto_open") === "true"
}

export const screenLifeGroup: ScreenGroup<ScreenLifeGroup> = {
  ofScreen: { isMounted: false },
  ofOntology: { coveredVersions: undefined },
  operations: (set, get) => {
    let creatingFor: string | null = null
    let enteredProject: string | null | undefined

    return {
      async restoreLastProject() {
        if (!get().user) {
          console.log("[Dashboard] Skipping initial fetch - user not available")
          return
        }
        void get().fetchProjects()
        const projectId = shouldRestoreLastProject(get()) ? localStore.get(lastProject) : null
        if (!projectId || get().isOpeningFile || hasSelectedFile(get())) return
        console.log("[Dashboard] Restoring last opened ontology:", projectId)
        get().setCurrentProjectId(projectId)
        set({ isOpeningFile: true, ...(get().parentProjectId === null && { currentFileId: projectId }) })
        await get().fetchData(projectId)
        if (get().loadFailure?.projectId !== projectId) return
        // The next start must not run into the same failure.
        localStore.remove(lastProject)
        get().setCurrentProjectId(null)
        set({ isOpeningFile: false })
      },

      async openSelectedFile() {
        const { parentProjectId, selectedFileId, selectedFileName } = get()
        const { currentFileId, fileLoadInFlight, classHierarchy } = get()
        if (!parentProjectId || !selectedFileId || !selectedFileName || !hasSelectedFile(get())) return
        // The user has chosen it on this screen, which told the application.
        if (currentFileId === selectedFileId && (fileLoadInFlight || classHierarchy.length > 0)) return
        const opening = get().handleLoadProjectFile(selectedFileId, selectedFileName)
        // Not while the user is asked about unsaved work.
        if (get().fileLoadInFlight) {
          set({ isLoadingOntology: true, activeEditorTab: "Entities", entitiesTab: "Classes" })
        }
        await opening
      },

      async autoCreateOntologyFile() {
        const { parentProjectId, projectName } = get()
        if (!parentProjectId || hasSelectedFile(get()) || creatingFor === parentProjectId) return
        creatingFor = parentProjectId
        const isWanted = () => get().isMounted && get().parentProjectId === parentProjectId
        try {
          const files = await get().fetchProjectFiles(parentProjectId)
          const fileName = unusedFileName(
            projectName,
            files.map(file => file.filename),
          )
          const stored = await storeProjectFile(parentProjectId, newOntologyFile(fileName))
          if (!isWanted()) return
          if (!stored.fileId) throw new Error("The server did not say where it stored the file")
          await get().handleLoadProjectFile(stored.fileId, stored.fileName)
        } catch (error) {
          console.error("[Dashboard] Failed to auto-create file:", error)
          const message = apiErrorText(error, "A new file could not be created in this project.")
          if (isWanted()) set({ ...nothingLoading, loadFailure: { message, projectId: parentProjectId } })
        } finally {
          if (creatingFor === parentProjectId) creatingFor = null
        }
      },

      enterParentProject() {
        const { parentProjectId } = get()
        const isFormer = enteredProject === undefined || enteredProject === parentProjectId
        enteredProject = parentProjectId
        if (isFormer) return
        get().setCurrentProjectId(parentProjectId)
        set({ currentFileId: null, activeFileName: null, projectFiles: [], userProjectRole: null })
      },
    }
  },
  effects: [
    {
      reads: model => [model.collaboration, model.currentProjectId],
      run({ collaboration, currentProjectId, coveredVersions }, store) {
        collaboration?.setCurrentProject(currentProjectId, coveredVersions)
        return () => {
          const versions = collaboration?.setCurrentProject(null)
          if (store.getState().currentProjectId === currentProjectId)
            store.setState({ coveredVersions: versions })
        }
      },
    },
    {
      reads: model => [model.user],
      run({ user }) {
        // A code editor around the page reads who works here.
        if (!user) delete window.vscodeUser
        else window.vscodeUser = { id: user.userId, email: user.email, username: user.username }
      },
    },
    {
      reads: model => [model.parentProjectId],
      run(model) {
        model.enterParentProject()
        void model.autoCreateOntologyFile()
      },
    },
    {
      reads: model => [model.parentProjectId, model.selectedFileId, model.selectedFileName],
      run: model => void model.openSelectedFile(),
    },
    {
      reads: model => [model.user?.email, model.user?.token, model.user?.workspaceId],
      run: model => void model.restoreLastProject(),
    },
  ],
}
