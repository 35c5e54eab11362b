/*
 * Takes each message of the page through one switch and passes the work to the part that can do
 * it: the desktop process over its request channels, LocalFiles for picked and uploaded files,
 * ZoteroLibrary for the library, ImportPollers for running imports. Answers go back through
 * postToPage, from here or from those helpers. Exports and queue positions are handled here, with
 * the server's answer turned into the page's message. An error that no handler turns into a
 * message ends in the console, and the page hears nothing of it.
 */
import { noticeTitles, type PageToHostMessage } from "../../protocol/hostMessages.ts"
import type { ImportQueueStatus } from "../../protocol/records.ts"
import { routeAddress } from "../../protocol/routes/routeAddress.ts"
import { askServer } from "./askServer.ts"
import { exportOntologyViaJob } from "./exportOntologyViaJob.ts"
import type { HostSurroundings } from "./HostSurroundings.ts"
import type { ImportPollers } from "./ImportPollers.ts"
import { LocalFiles } from "./LocalFiles.ts"
import { ZoteroLibrary } from "./ZoteroLibrary.ts"

/** An import's place in the server's queue. */
interface QueuePlace {
  readonly inQueue?: boolean
  readonly status?: ImportQueueStatus["status"]
  readonly position?: number
  readonly totalInQueue?: number
  readonly estimatedWaitMs?: number
  readonly message?: string
}

/** Answers the page's host messages in the desktop application. */
export class DesktopHost {
  readonly #surroundings: HostSurroundings
  readonly #imports: ImportPollers
  readonly #files: LocalFiles
  readonly #zotero: ZoteroLibrary

  /**
   * The pollers come from the caller, so others can share their list of followed imports. The file
   * and Zotero helpers belong to this host alone, and the Zotero one must last between messages
   * because its next page builds on the first.
   */
  constructor(surroundings: HostSurroundings, imports: ImportPollers) {
    this.#surroundings = surroundings
    this.#imports = imports
    this.#files = new LocalFiles(surroundings)
    this.#zotero = new ZoteroLibrary(surroundings)
  }

  /** What needs no request is answered before this returns. */
  handleDesktopHostMessage(message: PageToHostMessage): void {
    // The caller gets no promise, so rejections have to be caught here or they would go unhandled.
    this.#handle(message).catch(error => console.error(`[RendererBridge] ${message.type} failed:`, error))
  }

  /**
   * Runs within the caller's turn up to the first await. A case that must answer at once has to
   * post before it awaits.
   */
  async #handle(message: PageToHostMessage): Promise<unknown> {
    const { request, postToPage, localStorage } = this.#surroundings
    switch (message.type) {
      case "webviewReady":
      case "requestAuthToken":
        // An empty token is sent as null, so the page sees one form of being signed out.
        return postToPage({ type: "storedAuthToken", token: (await request("auth:get")) || null })
      case "saveAuthToken":
        return request("auth:save", message.token)
      case "logout": {
        // Clearing is started but not awaited before the post, so the page hears of the logout in
        // the same turn. Returning the promise afterwards still brings a failed clearing to the
        // log.
        const cleared = request("auth:clear")
        postToPage({ type: "loggedOut" })
        return cleared
      }
      case "showNotification":
        return request("notification:show", message.notification)
      case "error":
        return request("notification:show", {
          title: "Error",
          message: message.value || "Unknown error",
          type: "error",
        })
      case "notification": {
        const level = message.level || "info"
        return request("notification:show", {
          title: noticeTitles[level],
          message: message.message || "",
          type: level,
        })
      }
      case "requestCollaborationStatus":
        return postToPage({ type: "collaborationStatus", connected: false })
      case "setApiBaseUrl":
        // A message without a deployment type leaves the stored one as it is.
        if (message.deploymentType) localStorage.setItem("deploymentType", message.deploymentType)
        return
      case "openLocalFile":
        return this.#files.handleOpenLocalFile(message)
      case "importLocalFile":
        // The empty options send the user's pick back to the page as a pending file, never
        // straight into a project.
        return this.#files.handleOpenLocalFile({})
      case "uploadFileToProject":
        return this.#files.handleUploadFileToProject(message)
      case "downloadFile":
        return this.#surroundings.saveFile(
          new Blob([message.content], { type: "application/octet-stream" }),
          message.filename,
        )
      case "downloadOntology":
      case "downloadCurrentOntology":
        return this.#export(message)
      case "uploadOntology":
      case "uploadOntologyContent":
        // Not awaited, because following lasts as long as the import. Repeated messages for one
        // project do no harm: the pollers ignore a project they already follow.
        if (message.projectId) void this.#imports.startImportPoller(message.projectId)
        return
      case "requestZoteroLibrary":
        return this.#zotero.loadFirstZoteroPage(message.searchQuery)
      case "requestZoteroLibraryMore":
        return this.#zotero.loadNextZoteroPage()
      case "toggleDevTools":
        return this.#surroundings.toggleDevTools()
      case "getQueueStatus":
        if (!message.projectId) return
        // The page gets the place in the queue once, from the answer below; the poller started
        // here reports the later course and the end of the import.
        void this.#imports.startImportPoller(message.projectId)
        return postToPage({
          type: "queueStatusUpdate",
          status: await this.#readQueueStatus(message.projectId),
        })
      case "insertCitation":
      case "insertManualCitation":
      case "insertCitationToGraphDB":
      case "removeCitationFromGraphDB":
        // The code view keeps citations in the ontology by itself.
        return console.info(`[RendererBridge] ${message.type} has no effect in the desktop application`)
      // Known messages that need nothing done here. Listing them keeps them out of the warning
      // below, which is left for types that nobody has considered.
      case "clearLastProjectState":
      case "fileLoaded":
      case "cursorMoved":
      case "broadcastCursor":
      case "requestLock":
      case "releaseLock":
      case "duplicateFilePromptResponse":
      case "apiGet":
      case "apiPost":
      case "apiPut":
      case "apiPatch":
      case "apiDelete":
      case "proxyRequest":
        return
      default:
        return console.warn(`[RendererBridge] Unhandled message: ${message.type}`)
    }
  }

  /**
   * Posts exactly one closing message for each export, complete or failed, with the request number
   * that the page gave. The path is included only when the export returns one.
   */
  async #export(message: PageToHostMessage<"downloadOntology" | "downloadCurrentOntology">): Promise<void> {
    const { requestId } = message
    const { postToPage } = this.#surroundings
    try {
      const filePath = await exportOntologyViaJob(message, this.#surroundings)
      postToPage({ type: "downloadOntologyComplete", requestId, ...(filePath && { filePath }) })
    } catch (failure) {
      const text = failure instanceof Error ? failure.message : ""
      const error = text || "Could not download ontology file"
      // The text of the error is the only sign of a cancelled export. Rewording such an error in
      // the export code without the word "cancelled" would make the page show it as a failure.
      postToPage({ type: "downloadOntologyFailed", requestId, error, cancelled: error.includes("cancelled") })
    }
  }

  /**
   * Turns the server's answer into the page's record, with defaults for fields that are absent.
   * For example, { inQueue: true, position: 3 } gives status QUEUED, queuePosition 3, zero for the
   * total and the wait, and an empty message. A project that is not in the queue counts as
   * COMPLETED, and its other figures are ignored.
   */
  async #readQueueStatus(projectId: string): Promise<ImportQueueStatus> {
    const address = routeAddress("GET /api/import-queue/position/{id}", { params: { id: projectId } })
    const answer = await askServer(this.#surroundings, address)
    // The throw skips the update to the page; the failure is only logged by
    // handleDesktopHostMessage.
    if (!answer.ok) throw new Error(`HTTP ${answer.status}`)
    const place: QueuePlace = await answer.json()
    const {
      status = "QUEUED",
      position: queuePosition = 0,
      totalInQueue = 0,
      estimatedWaitMs: estimatedWaitTimeMs = 0,
      message = "",
    }: QueuePlace = place.inQueue ? place : { status: "COMPLETED", message: place.message ?? "Not in queue" }
    return { projectId, status, queuePosition, totalInQueue, estimatedWaitTimeMs, message }
  }
}
