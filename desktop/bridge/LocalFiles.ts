/*
 * Lets the user pick a file through the desktop process and either hands it to the page or uploads
 * it into a project. An upload reads the token, asks the server whether the name is taken and only
 * then sends the content. Its result reaches the page as one message, fileReady or importFailed,
 * and errors on the way are turned into text for the user. Requests go straight to DESKTOP_API
 * with the token in their headers.
 */
import { bearer } from "../../protocol/bearer.ts"
import { nameTaken, type PageToHostMessages } from "../../protocol/hostMessages.ts"
import type { OntologyFilePayload } from "../../protocol/records.ts"
import { routeAddress } from "../../protocol/routes/routeAddress.ts"
import type { HostSurroundings } from "./HostSurroundings.ts"

/**
 * With isBase64 the content is the file's bytes in base64; without it, it is plain text.
 */
type PickedFile = Pick<OntologyFilePayload, "fileName" | "fileContent"> & { readonly isBase64?: boolean }

/**
 * The server may name the stored file by either id; fileId is preferred where both are present.
 */
interface StoredFile {
  readonly fileId?: string
  readonly id?: string
  readonly filename?: string
}

const unreachable = "The editor's server could not be reached. Please try again."

/** Brings files of this computer to the page and into its projects. The bridge runs beside the page, out of reach of its client. */
export class LocalFiles {
  readonly #surroundings: HostSurroundings

  constructor(surroundings: HostSurroundings) {
    this.#surroundings = surroundings
  }

  async handleOpenLocalFile({
    projectId,
    importMode,
    partition,
  }: PageToHostMessages["openLocalFile"]): Promise<void> {
    // An empty answer, as when nothing was picked, ends the call without a message to the page.
    const file = await this.#surroundings.request("file:open")
    // The page has been asked already to bring an open file to the front.
    if (!file || "focusOnly" in file) return
    // In a project the file is uploaded directly, and the import mode and partition are not used.
    // They matter only for a file that waits in the page.
    if (projectId) return this.handleUploadFileToProject({ projectId, ...file })
    this.#surroundings.postToPage({
      type: "pendingFileUpload",
      ...file,
      ...(importMode !== undefined && { importMode }),
      ...(partition !== undefined && { partition }),
    })
  }

  async handleUploadFileToProject(file: PickedFile & { readonly projectId: string }): Promise<void> {
    const { projectId, fileName } = file
    const { request, postToPage } = this.#surroundings
    try {
      const headers = bearer(await request("auth:get"))
      // A taken name stops here, before any content is sent, so the user can decide first.
      if (await this.#isTaken(projectId, fileName, headers)) return postToPage(nameTaken(projectId, fileName))
      postToPage({ type: "fileReady", projectId, ...(await this.#upload(projectId, file, headers)) })
    } catch (error) {
      console.error("[RendererBridge] Upload failed:", error)
      postToPage({ type: "importFailed", projectId, error: reasonOf(error), filename: fileName })
    }
  }

  /**
   * Only an explicit true counts as taken. An answer that is not JSON or lacks the field lets the
   * upload go on, and the upload's own answer then decides.
   */
  async #isTaken(projectId: string, fileName: string, headers: Record<string, string>): Promise<boolean> {
    const request = { params: { projectId }, query: { fileName } }
    const address = routeAddress("GET /api/projects/{projectId}/files/check", request)
    const answer = await fetch(this.#surroundings.DESKTOP_API + address, { headers })
    const { exists }: { exists?: boolean } = await readJson(answer)
    return exists === true
  }

  async #upload(projectId: string, file: PickedFile, headers: Record<string, string>) {
    // A Blob writes strings as UTF-8, so base64 content has to become bytes first. "/w==" stands
    // for the one byte 0xFF; passed on as a decoded string it would be stored as two bytes, 0xC3
    // 0xBF.
    const content = file.isBase64 ? bytesOf(file.fileContent) : file.fileContent
    const form = new FormData()
    form.append("file", new Blob([content], { type: "application/rdf+xml" }), file.fileName)
    form.append("fileName", file.fileName)
    form.append("fileType", "owl")
    const address = routeAddress("POST /api/projects/{projectId}/files", { params: { projectId } })
    // No content type is given here, because fetch derives it from the form together with the
    // boundary between its parts.
    const answer = await fetch(this.#surroundings.DESKTOP_API + address, {
      method: "POST",
      headers,
      body: form,
    })
    // Read before the status is looked at, since a refusal carries its reason in the body. A body
    // that is not JSON gives an empty object, so the checks below still run.
    const stored: StoredFile & { error?: string; notice?: string } = await readJson(answer)
    // The proxy before a stopped server tells its port.
    if ([502, 503, 504].includes(answer.status)) throw new Error(unreachable)
    if (!answer.ok) throw new Error(stored.error || `Upload failed (${answer.status})`)
    const { notice } = stored
    if (notice) await this.#surroundings.request("notification:show", { title: "Archive", message: notice })
    // Without either id the field is left out of the message, while the name falls back to that of
    // the picked file.
    const uploadedFileId = stored.fileId || stored.id
    return { ...(uploadedFileId && { uploadedFileId }), uploadedFileName: stored.filename || file.fileName }
  }
}

/** An answer that is not JSON counts as empty. */
async function readJson(answer: Response) {
  return answer.json().catch(() => ({}))
}

/** A request that never reached the server fails with a type error in the browser's own words. */
function reasonOf(error: unknown): string {
  if (error instanceof TypeError) return unreachable
  return error instanceof Error ? error.message : String(error)
}

function bytesOf(base64: string): Uint8Array<ArrayBuffer> {
  // atob gives one character for each byte, with codes from 0 to 255, so the codes are the bytes.
  // Malformed base64 makes it throw, which ends the upload with importFailed.
  return Uint8Array.from(atob(base64), character => character.charCodeAt(0))
}
