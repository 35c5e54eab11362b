/*
 * Plays the part of an editor host for a page in a plain browser. installBrowserBridge sets a
 * window.vscode whose postMessage queues each message for handleBridgeMessage, and serve chooses
 * the work by the message's type. Senders get no return value: an outcome reaches them as another
 * message through postToPage or as a notice, and a failure that nobody turns into either ends up
 * on the console.
 */
import type { PageToHostMessage } from "../../protocol/hostMessages.ts"
import { noticeTitles } from "../../protocol/hostMessages.ts"
import { isSafeUrl } from "../core/addresses/safeHref.ts"
import { apiClient, getGatewayUrl } from "../core/apiClient.ts"
import { localStore } from "../core/browserStorage.ts"
import { downloadBlob } from "../core/downloadBlob.ts"
import { postToPage } from "../core/hostEnvironment.ts"
import { notificationService } from "../core/notificationService.ts"
import { copyIn } from "../core/ontologyCopy.ts"
import { pickOntologyFile } from "../core/pickOntologyFile.ts"
import { readText } from "../core/readField.ts"
import { type NoticeTone, noticeIcons } from "../ui/Notice.tsx"
import { sendZoteroLibrary, storeCitation } from "./citations.ts"
import { downloadOntologyExport } from "./downloadOntologyExport.ts"
import {
  bridgeCreateNamedFile,
  bridgeCreateNewFile,
  bridgeOpenLocalFile,
  bridgeUploadFileToProject,
} from "./localFiles.ts"
import { bridgeUploadOntology } from "./uploadOntology.ts"

/**
 * Gives a page in a plain browser a host of its own, so that its screens need not know where they run. Comes after the
 * notification service, which would otherwise hand its notices to this host, and before anything is drawn.
 */
export function installBrowserBridge(): void {
  // The mark tells this bridge's own window.vscode from a foreign one. A second installation
  // replaces its own host, but leaves another's in place.
  const hasOtherHost = window.vscode !== undefined && !window.__KELVARIN_BROWSER_BRIDGE__
  // The native mark is enough by itself, even while window.vscode is still undefined.
  if (window.__KELVARIN_NATIVE_VSCODE_BRIDGE__ || hasOtherHost) {
    console.log("[BrowserBridge] The page has a host already")
    return
  }
  console.log("[BrowserBridge] Installed")
  window.__KELVARIN_BROWSER_BRIDGE__ = true
  // A sender may listen for the answer only after it has posted.
  window.vscode = { postMessage: message => queueMicrotask(() => handleBridgeMessage(message)) }
}

/**
 * Returns before the work is done. As serve is async, the catch also covers what it throws
 * synchronously; without it, a failure would be an unhandled rejection.
 */
export function handleBridgeMessage(message: PageToHostMessage): void {
  serve(message).catch(error => console.error(`[BrowserBridge] ${message.type} failed:`, error))
}

async function serve(message: PageToHostMessage): Promise<void> {
  switch (message.type) {
    case "webviewReady":
    case "requestAuthToken":
      return postToPage({ type: "storedAuthToken", token: localStore.get("authToken") })
    case "saveAuthToken":
      // An empty token does not clear the stored one; only logout removes it.
      if (message.token) localStore.set("authToken", message.token)
      return
    case "logout":
      localStore.remove("authToken")
      return postToPage({ type: "loggedOut" })
    case "setApiBaseUrl":
      if (message.deploymentType) localStore.set("deploymentType", message.deploymentType)
      return
    case "requestCollaborationStatus":
      return postToPage({ type: "collaborationStatus", connected: true })
    case "downloadOntology":
      return exportOntology(message)
    case "downloadFile":
      return downloadBlob(message.content, message.filename)
    case "openLocalFile":
      return bridgeOpenLocalFile(message)
    case "importLocalFile": {
      const file = await pickOntologyFile()
      // Posts nothing if no file was picked or the result merely has focusOnly.
      if (file && !("focusOnly" in file)) postToPage({ type: "pendingFileUpload", ...file })
      return
    }
    case "createNewFileWithName":
      return bridgeCreateNamedFile(message)
    case "createNewFile":
      return bridgeCreateNewFile(message)
    case "uploadOntology":
      return bridgeUploadOntology(message)
    case "uploadFileToProject":
      return bridgeUploadFileToProject(message)
    case "uploadOntologyContent":
      return storeContent(message)
    case "showNotification": {
      const { title, message: text, type } = message.notification
      // The title, text and tone may be missing or unknown, and each has its own fallback.
      return notificationService.notify({
        title: title || "Notification",
        message: text || "",
        type: isNoticeTone(type) ? type : "info",
      })
    }
    case "error":
      return notificationService.error("Error", message.value || "Unknown error")
    case "notification":
      // The level is also the name of the service's method: "warning" calls
      // notificationService.warning with the title for warnings. Without a level, both use "info".
      return notificationService[message.level || "info"](
        noticeTitles[message.level || "info"],
        message.message || "",
      )
    case "requestZoteroLibrary":
      return sendZoteroLibrary(message)
    case "insertCitation":
    case "insertManualCitation":
    case "insertCitationToGraphDB":
      return storeCitation(message)
    case "removeCitationFromGraphDB": {
      const params = { citationUri: message.citationUri }
      await apiClient.request("DELETE /api/citations/{pid}/{citationUri}", { copy: copyIn(message), params })
      return
    }
    case "getQueueStatus":
      return tellQueueStatus(message)
    case "openExternalUrl":
      // Replaces the current page. An address that isSafeUrl refuses is dropped without an answer.
      if (isSafeUrl(message.url)) window.location.assign(message.url.trim())
      return
    case "fileLoaded":
      return console.log("[BrowserBridge] Open:", message.projectId)
    // All pages of a library follow by themselves.
    case "requestZoteroLibraryMore":
    // Accepted without effect; listing them keeps them from being warned about as unhandled.
    case "clearLastProjectState":
    case "cursorMoved":
    case "broadcastCursor":
      return
    default:
      return console.warn(`[BrowserBridge] Unhandled message: ${message.type}`)
  }
}

function isNoticeTone(type: string): type is NoticeTone {
  // Looks at own keys only, so an inherited name such as "toString" does not pass as a tone.
  return Object.hasOwn(noticeIcons, type)
}

/**
 * Ends in exactly one of two messages, each with the requestId by which the page can match it to
 * its request.
 */
async function exportOntology(message: PageToHostMessage<"downloadOntology">): Promise<void> {
  const { requestId, format, filename } = message
  try {
    await downloadOntologyExport(getGatewayUrl(), copyIn(message), format, filename)
    postToPage({ type: "downloadOntologyComplete", requestId })
  } catch (failure) {
    const error = readText(failure, "message") ?? "Could not download ontology file"
    // A cancelled download is told from a failed one only by the word "cancelled" in the error
    // text, so rewording that text changes the flag.
    postToPage({ type: "downloadOntologyFailed", requestId, error, cancelled: error.includes("cancelled") })
  }
}

async function storeContent(message: PageToHostMessage<"uploadOntologyContent">): Promise<void> {
  const { projectId, content, format } = message
  const request = { copy: copyIn(message), body: { content, format } }
  // Both outcomes become a boolean, so the page hears that the upload is over even when it failed,
  // though not why.
  const success = await apiClient.request("POST /api/ontology/{pid}/content", request).then(
    () => true,
    () => false,
  )
  postToPage({ type: "uploadOntologyContentDone", success, projectId })
}

async function tellQueueStatus({ projectId }: PageToHostMessage<"getQueueStatus">): Promise<void> {
  if (!projectId) return
  // If this request fails, no update is posted; the error goes to handleBridgeMessage.
  const place = await apiClient.request("GET /api/import-queue/position/{id}", { params: { id: projectId } })
  const isWaiting = place.inQueue === true
  // In the queue, the status is PROCESSING if the server says so and QUEUED otherwise. With
  // inQueue false, a position of 3 is still reported as 0, the status is COMPLETED, and the text
  // is "Not in queue" unless the server sent one.
  postToPage({
    type: "queueStatusUpdate",
    status: {
      projectId,
      status: isWaiting ? (place.status === "PROCESSING" ? "PROCESSING" : "QUEUED") : "COMPLETED",
      queuePosition: (isWaiting && place.position) || 0,
      totalInQueue: (isWaiting && place.totalInQueue) || 0,
      estimatedWaitTimeMs: (isWaiting && place.estimatedWaitMs) || 0,
      message: place.message ?? (isWaiting ? "" : "Not in queue"),
    },
  })
}
