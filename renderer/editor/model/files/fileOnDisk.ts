import {
  compareSources,
  mergeSources,
  type SourceComparison,
  type SourceDifference,
} from "../../../../protocol/compareSources.ts"
import { fileNameIn, isOntologyFilePath } from "../../../../protocol/ontologyFiles.ts"
import { onPageEvent } from "../../../../protocol/pageEvents.ts"
import { recognizeFormat } from "../../../../protocol/recognizeFormat.ts"
import type { ChangedFile } from "../../../../protocol/records.ts"
import { apiClient } from "../../../core/apiClient.ts"
import { apiErrorText } from "../../../core/apiErrorText.ts"
import { desktopFileOf, desktopFilesIn, linkWrittenFile } from "../../../core/desktop/desktopFiles.ts"
import { authenticatedFetch, isDesktopApp } from "../../../core/hostEnvironment.ts"
import { notificationService } from "../../../core/notificationService.ts"
import { OutcomeNotice } from "../../../core/OutcomeNotice.ts"
import { sharedCopy } from "../../../core/ontologyCopy.ts"
import { toFile } from "../../../core/pickOntologyFile.ts"
import { fileIdIn, projectOfFile } from "../../../files/fileImports.ts"
import { replaceStoredFile } from "../../../files/storeProjectFile.ts"
import type { ScreenGroup } from "../screenGroup.ts"
import { exportUrl } from "./exports.ts"
import { isFileOpenInProgress } from "./isFileOpenInProgress.ts"

/** A file of this computer that another program has changed, beside the project's version of it. */
export interface FileChange {
  readonly file: ChangedFile
  /** Where the two differ, when the project's version was changed as well. */
  readonly comparison: FileComparison | null
}

interface FileComparison extends SourceComparison {
  readonly format: string
  /** Of the project's text. */
  readonly sourceVersion: number
}

/** The open ontology and the file on this computer that it came from. */
interface FileOnDiskGroup {
  readonly operations: {
    /**
     * Asks what is to become of the open file when another program has changed it. Who has left that open is asked again when the
     * file is opened again.
     */
    checkFileOnDisk(isOpenedAgain: boolean): Promise<void>
    /** Imports count as the project has them, whatever a "git pull" has made of their files. */
    checkImportsOnDisk(): Promise<void>
    takeFileVersion(file: ChangedFile): Promise<void>
    keepProjectVersion(file: ChangedFile): void
    /** Makes the ontology of both versions, with the given differences as the project has them; tells whether it did. */
    combineVersions(change: FileChange, ofProject: ReadonlySet<SourceDifference>): Promise<boolean>
    /** Writes an ontology into the file on this computer that it came from, whichever is open by now; tells whether it did. */
    updateFileOnDisk(pid: string): Promise<boolean>
  }
}

const failed = "The project could not take over the file"

export const fileOnDiskGroup: ScreenGroup<FileOnDiskGroup> = {
  operations: (_set, get) => {
    /** The content that the user was asked about last, and may decide about later. */
    let asked: string | undefined
    /** Contents of imports that the user has heard of. */
    const told = new Set<string | undefined>()

    const failure = new OutcomeNotice()
    const openFile = () => desktopFileOf(fileIdIn(get().currentProjectId ?? ""))

    function settle({ filePath, sign }: ChangedFile): void {
      void window.desktopBridge?.noteKnownFile(filePath, sign)
    }

    return {
      async checkFileOnDisk(isOpenedAgain) {
        if (isOpenedAgain) asked = undefined
        const { filePath } = openFile() ?? {}
        const { desktopBridge: bridge } = window
        if (!filePath || !bridge?.readChangedFile || get().dialogs.fileChanged) return
        const request = get().startRequest({ name: "fileOnDisk" })
        try {
          const file = await request.answer(bridge.readChangedFile(filePath))
          if (!file || file.sign === asked) return
          const { copy, signal } = request
          const query = { format: "own", forceRefresh: "true" } as const
          const own = await request
            .answer(apiClient.request("GET /api/ontology/{pid}/content", { copy, query, signal }))
            .catch(() => undefined)
          if (own === null) return
          asked = file.sign
          // The version that the project has may be one that cannot be read.
          if (!own?.success) return get().openDialog("fileChanged", { file, comparison: null })
          const { content, format, sourceVersion } = own
          const onDisk = asShown(file.fileContent)
          if (content === onDisk) return settle(file)
          // Texts in two formats would be mixed.
          const isComparable = recognizeFormat(content) === recognizeFormat(onDisk)
          const before = file.isBase64 || file.before === undefined ? content : asShown(file.before)
          get().openDialog("fileChanged", {
            file,
            comparison:
              content === before || !isComparable
                ? null
                : { ...compareSources(before, content, onDisk), format, sourceVersion },
          })
        } catch (error) {
          console.warn("[Dashboard] The file on the disk could not be looked at:", error)
        }
      },

      async checkImportsOnDisk() {
        const { currentProjectId: pid, ontologyImports } = get()
        if (!pid || ontologyImports.length === 0) return
        const names: string[] = []
        for (const { fileId, filePath } of desktopFilesIn(projectOfFile(pid) ?? "")) {
          if (fileId === fileIdIn(pid)) continue
          // One that cannot be read is none that somebody could take over.
          const file = await window.desktopBridge?.readChangedFile?.(filePath).catch(() => null)
          if (!file || told.has(file.sign)) continue
          told.add(file.sign)
          names.push(fileNameIn(filePath))
        }
        if (names.length === 0 || get().currentProjectId !== pid) return
        notificationService.warning(
          "Changed on Your Computer",
          `Another program has changed ${names.join(", ")}. The project still has the former version, also where it is imported: open it here to take the new one over.`,
        )
      },

      async takeFileVersion(file) {
        const known = openFile()
        if (!known) return
        failure.end()
        try {
          await replaceStoredFile(known.projectId, known.fileId, toFile(file))
          // What could not be read never became a step that could be undone.
          const { loadFailure, retryOpenFailedFile } = get()
          if (loadFailure) await retryOpenFailedFile()
          notificationService.success(
            "File Taken Over",
            `The project has the file's version.${loadFailure ? "" : " Undo takes that back."}`,
          )
        } catch (error) {
          failure.tell(failed, apiErrorText(error, "Please try again."))
        }
      },

      keepProjectVersion: settle,

      async combineVersions({ file, comparison }, ofProject) {
        const { copy } = get()
        if (!comparison || !copy.projectId) return false
        const { format, sourceVersion: expectedSourceVersion } = comparison
        failure.end()
        const content = mergeSources(comparison, difference => ofProject.has(difference))
        try {
          await apiClient.request("POST /api/ontology/{pid}/code-view-save", {
            copy,
            query: {},
            body: { content, format, expectedSourceVersion, confirmLargeReduction: true },
            edit: [{ type: "codeViewSave" }],
          })
          settle(file)
          return true
        } catch (error) {
          failure.tell(failed, apiErrorText(error, "Please try again."))
          return false
        }
      },

      async updateFileOnDisk(pid) {
        const { filePath, projectId, fileId } = desktopFileOf(fileIdIn(pid)) ?? {}
        if (!filePath || !projectId) return false
        const name = fileNameIn(filePath)
        failure.end()
        try {
          const answer = await authenticatedFetch(exportUrl(sharedCopy(pid), "own"))
          if (!answer.ok) throw new Error("The server did not answer.")
          const decoder = new TextDecoder("utf-8", { ignoreBOM: true })
          const isWritten = await window.desktopBridge?.writeBack(
            filePath,
            decoder.decode(await answer.arrayBuffer()),
          )
          if (!isWritten) return false
          await linkWrittenFile(filePath, projectId, fileId)
          notificationService.success("File Updated", `${name} on your computer is up to date.`)
          return true
        } catch (error) {
          failure.tell(`${name} was not updated`, apiErrorText(error, "Please try again."))
          return false
        }
      },
    }
  },
  effects: [
    {
      reads: model => [model.currentProjectId, model.ontologyImports.join(" ")],
      run(model) {
        if (!isDesktopApp()) return
        const check = () => void model.checkImportsOnDisk()
        check()
        window.addEventListener("focus", check)
        return () => window.removeEventListener("focus", check)
      },
    },
    {
      // People close the window while the rest of a file is still on its way.
      reads: model => [model.currentProjectId],
      run({ currentProjectId: pid, updateFileOnDisk }) {
        if (!isDesktopApp() || !pid) return
        window.__KELVARIN_FILE_ON_DISK__ = {
          readName() {
            const { filePath } = desktopFileOf(fileIdIn(pid)) ?? {}
            return isOntologyFilePath(filePath) ? fileNameIn(filePath) : undefined
          },
          update: () => updateFileOnDisk(pid),
        }
        return () => {
          delete window.__KELVARIN_FILE_ON_DISK__
        }
      },
    },
    {
      reads: model => [model.currentProjectId, isFileOpenInProgress(model)],
      run(model) {
        if (!isDesktopApp() || !model.currentProjectId || isFileOpenInProgress(model)) return
        const file = desktopFileOf(fileIdIn(model.currentProjectId))
        // After a restart, too, dialogs begin beside it.
        if (file) void window.desktopBridge?.setActiveFilePath?.(file.filePath)
        const checkOpened = () => void model.checkFileOnDisk(true)
        const check = () => void model.checkFileOnDisk(false)
        checkOpened()
        window.addEventListener("focus", check)
        const unsubscribe = onPageEvent("desktop:focus-file", checkOpened)
        return () => {
          window.removeEventListener("focus", check)
          unsubscribe()
        }
      },
    },
  ],
}

/** As the server gives texts: with line feeds only, and without a byte order mark. */
function asShown(text: string): string {
  return text.replace(/^\uFEFF/, "").replace(/\r\n?/g, "\n")
}
