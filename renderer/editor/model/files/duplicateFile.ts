/*
 * Adds a file from this computer to the project and settles what happens when its name is taken.
 * The dialog state serves two askers: a file held by the page is stored or opened here, while a
 * host's request is answered by a message with its id. Choosing a file either opens it at once or
 * fills the dialog; every answer then passes through one operation, which passes it on and closes
 * the dialog. A typed copy name is checked before it gets that far.
 */
import type { PageToHostMessages } from "../../../../protocol/hostMessages.ts"
import { apiErrorText } from "../../../core/apiErrorText.ts"
import { desktopFileAt } from "../../../core/desktop/desktopFiles.ts"
import { notificationService } from "../../../core/notificationService.ts"
import { pickOntologyFile, toFile } from "../../../core/pickOntologyFile.ts"
import { importKey } from "../../../files/fileImports.ts"
import { uploadFailureText } from "../../../files/fileUploads.ts"
import {
  copyFileName,
  fileExtensionOf,
  findStoredFile,
  refuseTypedName,
} from "../../../files/projectFiles.ts"
import { replaceStoredFile, storeProjectFile } from "../../../files/storeProjectFile.ts"
import type { ScreenGroup } from "../screenGroup.ts"

type DuplicateFileAction = PageToHostMessages["duplicateFilePromptResponse"]["action"]

/**
 * `local` together with `projectId` means that the page acts on the answer itself; otherwise
 * `requestId` ties the answer to the host's question.
 */
interface DuplicateFileRequest {
  readonly isOpen: boolean
  readonly requestId: string | null
  readonly fileName: string
  readonly context?: string
  readonly projectId?: string
  readonly ownerEmail?: string
  readonly defaultCopyName?: string
  readonly detail?: string
  readonly allowOpenExisting?: boolean
  /** The page has the file itself, and no host waits for the answer. */
  readonly local?: LocalFile
}

interface LocalFile {
  readonly file: File
  /** The id of the stored file with its name. */
  readonly storedId: string
}

/** Brings files into the project. Somebody decides what becomes of one whose name is taken: here, or for the code editor. */
interface DuplicateFileGroup {
  readonly ofScreen: {
    readonly duplicateFileDialog: DuplicateFileRequest
    readonly duplicateCopyName: string
    readonly duplicateCopyError: string | null
    readonly isSubmittingDuplicateCopy: boolean
  }
  readonly operations: {
    /** Lets the user choose a file of this computer, adds it to the project and opens it. */
    openLocalFile(): Promise<void>
    answerDuplicateFilePrompt(action: DuplicateFileAction, copyName?: string): void
    cancelDuplicateFilePrompt(): void
    /** Checks the typed name and answers with it. */
    submitDuplicateFileCopy(): Promise<void>
  }
}

export const duplicateFileGroup: ScreenGroup<DuplicateFileGroup> = {
  ofScreen: {
    duplicateFileDialog: { isOpen: false, requestId: null, fileName: "" },
    duplicateCopyName: "",
    duplicateCopyError: null,
    isSubmittingDuplicateCopy: false,
  },
  operations: (set, get) => {
    /** Large files take a while to arrive. Whoever has gone to another project meanwhile stays there. */
    async function open(projectId: string, fileId: string, fileName: string): Promise<void> {
      // Compares with the project at the start of the upload, so a late arrival does not pull the
      // user back.
      if (get().parentProjectId === projectId) await get().handleLoadProjectFile(fileId, fileName)
    }

    // An undefined `name`, as when an answer carries no copy name, falls back to the file's own.
    // Without a `fileId` from the store there is nothing to open.
    async function addAndOpen(projectId: string, file: File, name = file.name): Promise<void> {
      const { fileId, fileName } = await storeProjectFile(projectId, file, { name })
      if (fileId) await open(projectId, fileId, fileName)
    }

    // Carries out the answer for a file the page holds. A copy is stored under its new name and
    // opened; a replacement is written first and then opened, so that the new content is what gets
    // loaded; any other action except cancel opens the stored file unchanged.
    async function settle(
      projectId: string,
      { file, storedId }: LocalFile,
      action: DuplicateFileAction,
      copyName: string | undefined,
    ): Promise<void> {
      if (action === "cancel") return
      try {
        // The `await` matters: without it a failed upload would leave the `try` before the `catch`
        // could report it.
        if (action === "create_copy") return await addAndOpen(projectId, file, copyName)
        if (action === "replace") {
          const { copy } = get()
          // True just when the copy on screen is a draft of the very file being replaced; a draft
          // of another file does not count.
          const isDraft = copy.isDraft && copy.projectId === importKey(projectId, storedId)
          await replaceStoredFile(projectId, storedId, file, { isDraft })
        }
        await open(projectId, storedId, file.name)
      } catch (error) {
        notificationService.error(`${file.name} was not added`, uploadFailureText(error))
      }
    }

    return {
      async openLocalFile() {
        // Taken before the picker opens, so the file goes to the project in which the user asked
        // for it.
        const { parentProjectId: projectId } = get()
        try {
          const picked = await pickOntologyFile()
          // The page has been asked already to bring an open file to the front.
          if (!projectId || !picked || "focusOnly" in picked) return
          const { fileName, filePath } = picked
          const known = desktopFileAt(filePath)
          // A file already known to belong to this project is opened from there, without a second
          // upload. One known from another project goes on and is added here.
          if (known?.projectId === projectId) return await get().handleLoadProjectFile(known.fileId, fileName)
          const file = toFile(picked)
          const taken = await findStoredFile(projectId, fileName)
          if (!taken) return await addAndOpen(projectId, file)
          // The name is taken, so the file waits in the dialog state until the user answers.
          // `requestId` stays null because no host has asked.
          set({
            duplicateFileDialog: {
              isOpen: true,
              requestId: null,
              context: "project",
              projectId,
              fileName,
              local: { file, storedId: taken.id ?? "" },
            },
            duplicateCopyName: copyFileName(fileName),
          })
        } catch (error) {
          notificationService.error("The file could not be opened", apiErrorText(error, "Please try again."))
        }
      },

      answerDuplicateFilePrompt(action, copyName) {
        const { duplicateFileDialog: dialog } = get()
        // Not awaited, so the dialog closes at once while the upload goes on; `settle` reports its
        // own failures.
        if (dialog.local && dialog.projectId) void settle(dialog.projectId, dialog.local, action, copyName)
        else if (window.vscode && dialog.requestId) {
          // The host matches the answer by `requestId`; `copyName` is left out of the message when
          // it is empty or missing.
          window.vscode.postMessage({
            type: "duplicateFilePromptResponse",
            requestId: dialog.requestId,
            action,
            ...(copyName && { copyName }),
          })
        }
        // Clearing `requestId` keeps a second answer from being posted for the same request.
        set({
          duplicateFileDialog: { ...dialog, isOpen: false, requestId: null },
          duplicateCopyError: null,
          duplicateCopyName: "",
        })
      },

      cancelDuplicateFilePrompt: () => get().answerDuplicateFilePrompt("cancel"),

      async submitDuplicateFileCopy() {
        const { duplicateFileDialog: dialog, duplicateCopyName } = get()
        if (!dialog.isOpen) return
        const refuse = (duplicateCopyError: string) => set({ duplicateCopyError })
        // The extension is added before the checks, so that they judge the name under which the
        // copy will be stored.
        const name = withExtension(duplicateCopyName.trim(), fileExtensionOf(dialog.fileName))
        if (!name) return refuse("Name is required.")
        const refusal = refuseTypedName(name)
        if (refusal) return refuse(refusal)

        set({ duplicateCopyError: null, isSubmittingDuplicateCopy: true })
        try {
          // Only a "project" dialog looks the name up in the store; in other cases `isTaken` is
          // falsy and the answer goes out directly.
          const isTaken =
            dialog.context === "project" && dialog.projectId && (await findStoredFile(dialog.projectId, name))
          // A refusal leaves the dialog open with the typed name in place, so that it can be
          // corrected.
          if (isTaken) refuse(`"${name}" already exists. Please choose a different name.`)
          else get().answerDuplicateFilePrompt("create_copy", name)
        } catch (error) {
          console.warn("[Dashboard] Could not check the copy's name:", error)
          refuse("Unable to validate copy name. Please try again.")
        } finally {
          // Runs after an answer, a refusal and a failed lookup alike, or the dialog would stay
          // busy. It marks the end of the name check, not of the upload.
          set({ isSubmittingDuplicateCopy: false })
        }
      },
    }
  },
}

/**
 * With ".ttl" as extension, "notes" becomes "notes.ttl" and "notes.TTL" stays, as case is ignored.
 * An empty name stays empty, which lets the caller still see that nothing was typed.
 */
function withExtension(name: string, extension: string): string {
  return name && !name.toLowerCase().endsWith(extension.toLowerCase()) ? `${name}${extension}` : name
}
