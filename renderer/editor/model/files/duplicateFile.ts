import type { PageToHostMessages } from "../../../../protocol/hostMessages.ts"
import { findStoredFile, refuseTypedName } from "../../../files/projectFiles.ts"
import type { ScreenGroup } from "../screenGroup.ts"

type DuplicateFileAction = PageToHostMessages["duplicateFilePromptResponse"]["action"]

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
}

/** The code editor asks what to do with an uploaded file whose name is taken. */
interface DuplicateFileGroup {
  readonly ofScreen: {
    readonly duplicateFileDialog: DuplicateFileRequest
    readonly duplicateCopyName: string
    readonly duplicateCopyError: string | null
    readonly isSubmittingDuplicateCopy: boolean
  }
  readonly operations: {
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
  operations: (set, get) => ({
    answerDuplicateFilePrompt(action, copyName) {
      const { duplicateFileDialog: dialog } = get()
      if (window.vscode && dialog.requestId) {
        window.vscode.postMessage({
          type: "duplicateFilePromptResponse",
          requestId: dialog.requestId,
          action,
          ...(copyName && { copyName }),
        })
      }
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
      const name = withExtension(duplicateCopyName.trim(), fileExtensionOf(dialog.fileName))
      if (!name) return refuse("Name is required.")
      const refusal = refuseTypedName(name)
      if (refusal) return refuse(refusal)

      set({ duplicateCopyError: null, isSubmittingDuplicateCopy: true })
      try {
        const isTaken =
          dialog.context === "project" && dialog.projectId && (await findStoredFile(dialog.projectId, name))
        if (isTaken) refuse(`"${name}" already exists. Please choose a different name.`)
        else get().answerDuplicateFilePrompt("create_copy", name)
      } catch (error) {
        console.warn("[Dashboard] Could not check the copy's name:", error)
        refuse("Unable to validate copy name. Please try again.")
      } finally {
        set({ isSubmittingDuplicateCopy: false })
      }
    },
  }),
}

function withExtension(name: string, extension: string): string {
  return name && !name.toLowerCase().endsWith(extension.toLowerCase()) ? `${name}${extension}` : name
}

/** The last dot and what follows; a dot at the very beginning hides the file and begins no extension. */
export function fileExtensionOf(fileName: string): string {
  const dot = fileName.lastIndexOf(".")
  return dot > 0 ? fileName.slice(dot) : ""
}

/** The name that is proposed for a copy. */
export function copyFileName(fileName: string, copy = 1): string {
  const extension = fileExtensionOf(fileName)
  return `${fileName.slice(0, fileName.length - extension.length)}-copy-${copy}${extension}`
}
