import { useEffect, useEffectEvent } from "react"
import type { HostToPageMessage } from "../../../protocol/hostMessages.ts"
import { sameName } from "../../../protocol/ontologyFiles.ts"
import { delay } from "../../core/delay.ts"
import { onHostMessage } from "../../core/hostEnvironment.ts"
import { wordsOf } from "../../core/readField.ts"
import type { ProjectFile } from "../../files/projectFiles.ts"

const lookups = 3
const lookupInterval = 1000

interface LibraryHostMessages {
  readonly projectId: string
  readonly loadProjectFiles: () => Promise<readonly ProjectFile[]>
  readonly loadStorageUsage: () => Promise<void>
  /** A host has stored this file in the project. */
  readonly onStored: (file: ProjectFile) => void
  /** A host could not store a file in this project. */
  readonly onFailure: (fileName: string, reason: string, isTaken: boolean) => void
}

/** Notices files that the page's host stores by itself, such as one that was opened from outside. */
export function useLibraryHostMessages(library: LibraryHostMessages) {
  const { projectId } = library

  const handleLibraryHostMessage = useEffectEvent(
    async (message: HostToPageMessage, isShown: () => boolean) => {
      if (message.type === "importFailed" && message.projectId === projectId) {
        library.onFailure(
          message.filename ?? "The file",
          wordsOf(message.error),
          message.isDuplicate === true,
        )
      }
      const stored = storedFileIn(message, projectId)
      if (!stored) return
      for (let lookup = 1; isShown(); lookup += 1) {
        const files = await library.loadProjectFiles()
        const file = findStored(files, stored)
        if (file) library.onStored(file)
        if (file || !(stored.uploadedFileId || stored.uploadedFileName)) break
        if (lookup === lookups) {
          console.warn("[ProjectLibrary] A stored file has not appeared in the list:", stored)
          break
        }
        await delay(lookupInterval)
      }
      if (isShown()) await library.loadStorageUsage()
    },
  )

  // biome-ignore lint/correctness/useExhaustiveDependencies: messages for the former project end with it
  useEffect(() => {
    let isShown = true
    const unsubscribe = onHostMessage(message => void handleLibraryHostMessage(message, () => isShown))
    return () => {
      isShown = false
      unsubscribe()
    }
  }, [projectId])
}

interface StoredFileHint {
  readonly uploadedFileId?: string
  readonly uploadedFileName?: string
}

/** What a message tells of a new file in the project; nothing when it is about something else. */
function storedFileIn(message: HostToPageMessage, projectId: string): StoredFileHint | undefined {
  if (message.type === "fileReady") return message.projectId === projectId ? message : undefined
  // A completed import may have brought a file, whatever the project that it names.
  return message.type === "importStatusUpdate" && message.status.status === "COMPLETED" ? {} : undefined
}

function findStored(
  files: readonly ProjectFile[],
  { uploadedFileId, uploadedFileName }: StoredFileHint,
): ProjectFile | undefined {
  const byId = files.find(({ id }) => id === uploadedFileId)
  return byId ?? files.find(({ name }) => uploadedFileName && sameName(name, uploadedFileName))
}
