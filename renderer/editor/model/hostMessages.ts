import type { HostToPageMessage } from "../../../protocol/hostMessages.ts"
import { isTrustedMessage } from "../../core/hostEnvironment.ts"
import { notificationService } from "../../core/notificationService.ts"
import type { EditorScreenStore } from "./createEditorScreenStore.ts"
import type { ScreenGroup } from "./screenGroup.ts"

/** What the page's host tells of files that it stores for the user. */
async function hostMessageListener(message: HostToPageMessage, store: EditorScreenStore): Promise<void> {
  const { parentProjectId, fetchProjectFiles, handleLoadProjectFile } = store.getState()
  if (message.type === "fileReady" && message.projectId === parentProjectId) {
    const { uploadedFileId, uploadedFileName } = message
    await fetchProjectFiles(parentProjectId)
    if (uploadedFileId && uploadedFileName && store.getState().isMounted) {
      await handleLoadProjectFile(uploadedFileId, uploadedFileName)
    }
  }
  if (message.type === "importFailed" && message.projectId === parentProjectId) {
    notificationService.error(
      "Import Failed",
      `Failed to import ontology: ${message.error || "Unknown error"}`,
    )
  }
}

export const hostMessageGroup: ScreenGroup = {
  effects: [
    {
      reads: () => [],
      run(_model, store) {
        const onMessage = (event: MessageEvent) => {
          if (isTrustedMessage(event) && event.data) void hostMessageListener(event.data, store)
        }
        window.addEventListener("message", onMessage)
        return () => window.removeEventListener("message", onMessage)
      },
    },
  ],
}
