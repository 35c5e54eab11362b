/*
 * Uploads a file as an ontology that belongs to no project and reports on its import until it can
 * be opened. It first looks for something the server already holds, then decodes and possibly
 * repairs the content, and sends it whole or in pieces by size. After an accepted upload the
 * import is polled in the background, with longer pauses as time goes on. The page learns the
 * result through fileReady or importFailed; status requests that fail count as empty answers and
 * do not end the run.
 */
import type { HostToPageMessages, PageToHostMessage } from "../../protocol/hostMessages.ts"
import { withoutExtension } from "../../protocol/ontologyFiles.ts"
import type { ProjectFile } from "../../protocol/routes/files.ts"
import { routeAddress } from "../../protocol/routes/routeAddress.ts"
import { apiClient, getGatewayUrl } from "../core/apiClient.ts"
import { delay } from "../core/delay.ts"
import { postToPage } from "../core/hostEnvironment.ts"
import { notificationService } from "../core/notificationService.ts"
import { readField, readText } from "../core/readField.ts"
import { fieldIn, listIn, textIn } from "../core/serverAnswers.ts"
import { exportAuthHeaders as authHeaders } from "./exportDownload.ts"
import { injectMissingNamespaces } from "./injectMissingNamespaces.ts"
import { type UploadResult, uploadBlobInChunks, uploadWithProgress } from "./uploads.ts"

const mebibyte = 1024 * 1024
/** In base64 characters: larger texts are not worth the memory that a repair takes. */
const largestRepaired = 50 * mebibyte
/**
 * Compared with the decoded bytes, whereas the limit for repairs counts base64 characters.
 */
const largestInOnePiece = 40 * mebibyte
/** A multiple of four, so that every slice is base64 in itself. */
const sliceLength = mebibyte
const minute = 60_000
const uploadTimeout = 120 * minute

type Upload = PageToHostMessage<"uploadOntology">

/** Brings a file into the server as an ontology without a project, and follows its import. */
export async function bridgeUploadOntology(message: Upload): Promise<void> {
  const { fileName, fileContent, skipDuplicateCheck = false, forceUpload = false } = message
  // An empty id is replaced as well, not just a missing one.
  const uploadId = message.projectId || withoutExtension(fileName)
  postToPage({ type: "showLoading", projectId: uploadId })
  try {
    // What is to be replaced is there already.
    if (!forceUpload && !skipDuplicateCheck && (await isHeld(uploadId))) {
      postToPage({ type: "loadingComplete" })
      return postToPage({ type: "fileReady", projectId: uploadId, uploadedFileName: fileName })
    }
    // forceUpload skips the look at the status above but not this search by file name;
    // skipDuplicateCheck leaves out both.
    if (!skipDuplicateCheck && (await openDuplicate(uploadId, fileName))) return

    const result = await send(uploadId, message)
    // An answer that is not JSON, such as the error page of a proxy, becomes the error text
    // itself.
    const answer = parsed(result.text) ?? { error: result.text }
    // A good status is not enough: the body can still say that the upload was refused. A body
    // without "success" counts as accepted.
    if (!result.ok || readField(answer, "success") === false) {
      return postToPage({ type: "importFailed", ...refusalIn(answer, result.text, uploadId, fileName) })
    }
    const notice = readText(answer, "notice")
    if (notice) notificationService.info("Archive", notice)
    const projectId = readText(answer, "projectId") ?? uploadId
    // The server may file the upload under another id. From here on the messages carry that one,
    // so the page has to be told to wait for it.
    if (projectId !== uploadId) postToPage({ type: "showLoading", projectId })
    // Not awaited, as an import may take an hour or more; the request from the page ends here. The
    // base64 length sets how long it is followed.
    void followImport({
      projectId,
      fileId: readText(answer, "fileId") ?? readText(answer, "id"),
      fileName: readText(answer, "filename") ?? fileName,
      wait: importWait(fileContent.length),
    })
  } catch (error) {
    postToPage({
      type: "importFailed",
      projectId: uploadId,
      error: readText(error, "message") ?? "Upload failed",
    })
  }
}

function refusalIn(
  answer: unknown,
  text: string,
  uploadId: string,
  fileName: string,
): HostToPageMessages["importFailed"] {
  const error = readText(answer, "error") ?? text
  // The page gets the existing file's id and name only for a duplicate; other refusals carry just
  // the error.
  if (readField(answer, "isDuplicate") !== true) return { projectId: uploadId, error }
  return {
    projectId: readText(answer, "projectId") ?? uploadId,
    error,
    isDuplicate: true,
    filename: readText(answer, "filename") ?? fileName,
  }
}

async function isHeld(id: string): Promise<boolean> {
  // An import that is still running or has failed does not count as held, and neither does a
  // missing answer.
  return textIn(await askStatus(id), "status") === "COMPLETED"
}

function askStatus(id: string) {
  return ifAnswered(apiClient.request("GET /api/ontology/status/{id}", { params: { id } }))
}

/** Opens the file of that name which the user has stored before; false when there is none. */
async function openDuplicate(uploadId: string, fileName: string): Promise<boolean> {
  const query = { filename: fileName }
  const answer = await ifAnswered(apiClient.request("GET /api/ontology/check-duplicate", { query }))
  // No answer counts as no duplicate, so the upload goes ahead.
  if (fieldIn(answer, "isDuplicate") !== true) return false
  const file = fieldIn(answer, "existingFile")
  const projectId = textIn(answer, "projectId") ?? uploadId
  postToPage({ type: "loadingComplete" })
  tellReady(
    projectId,
    readText(file, "fileId") ?? readText(file, "id"),
    readText(file, "fileName") ?? fileName,
    {
      filename: fileName,
      message: `File "${fileName}" already exists. Opening existing file...`,
    },
  )
  return true
}

function tellReady(
  projectId: string,
  uploadedFileId: string | undefined,
  uploadedFileName: string,
  { filename = uploadedFileName, message }: { readonly filename?: string; readonly message?: string } = {},
): void {
  // Opening comes first, then the final status, so the page already knows the file when the import
  // is reported as completed.
  postToPage({
    type: "fileReady",
    projectId,
    ...(uploadedFileId && { uploadedFileId }),
    uploadedFileName,
  })
  postToPage({
    type: "importStatusUpdate",
    status: {
      type: "IMPORT_COMPLETED",
      projectId,
      status: "COMPLETED",
      progress: 100,
      filename,
      ...(message && { message }),
    },
  })
}

async function send(uploadId: string, message: Upload): Promise<UploadResult> {
  const { fileName, importMode, partition } = message
  // Invalid base64 throws here, before anything is sent, and bridgeUploadOntology turns that into
  // importFailed.
  const content = decodeContent(fileName, message.fileContent)
  // Empty strings become undefined here, so an empty choice is treated like one that was not made.
  const choices = {
    // What the page shows: the stored sign-in may be for that of another tab.
    workspaceId: message.workspaceId || undefined,
    importMode: importMode || undefined,
    partition: partition || undefined,
    action: message.skipDuplicateCheck ? "replace" : undefined,
  }
  const headers = authHeaders()
  // Measured after decoding and repair, on what is really sent.
  if (content.size > largestInOnePiece)
    return uploadBlobInChunks(uploadId, content, fileName, getGatewayUrl(), { headers, ...choices })

  const form = new FormData()
  form.append("file", content, fileName)
  const address = routeAddress("POST /api/ontology/upload/{id}", { params: { id: uploadId }, query: choices })
  return uploadWithProgress(getGatewayUrl() + address, form, {
    projectId: uploadId,
    timeoutMs: uploadTimeout,
    headers,
  })
}

/** Archives and very large files stay as they are; in others missing prefixes are declared. */
function decodeContent(fileName: string, base64: string): Blob {
  const isArchive = fileName.toLowerCase().endsWith(".zip")
  const slices: Uint8Array<ArrayBuffer>[] = []
  // Decoding slice by slice spares one huge intermediate string. A full slice of 1,048,576
  // characters gives 786,432 bytes, with no bits left over for the next.
  for (let start = 0; start < base64.length; start += sliceLength) {
    const slice = atob(base64.slice(start, start + sliceLength))
    slices.push(Uint8Array.from(slice, character => character.charCodeAt(0)))
  }
  // An archive is not text, so a repair could only damage it.
  if (isArchive || base64.length > largestRepaired) {
    return new Blob(slices, { type: isArchive ? "application/zip" : "application/octet-stream" })
  }
  const type = "application/rdf+xml"
  // fatal makes bytes that are not UTF-8 throw instead of being replaced silently, which leads to
  // the catch below. ignoreBOM keeps a byte order mark in the text, so a repaired file still has
  // it.
  const decoder = new TextDecoder("utf-8", { fatal: true, ignoreBOM: true })
  try {
    // A character may be split between two slices; stream holds its first bytes back for the next
    // call. The last decode() throws if the text ends within a character.
    const text = slices.map(slice => decoder.decode(slice, { stream: true })).join("") + decoder.decode()
    const repaired = text.includes("<rdf:RDF") ? injectMissingNamespaces(text) : text
    // Without a repair the original bytes are sent, not a new encoding of the text.
    return repaired === text ? new Blob(slices, { type }) : new Blob([repaired], { type })
  } catch {
    // In another encoding: the server reads the bytes by what the file itself says.
    return new Blob(slices, { type })
  }
}

/** How long an import may take, by the length of the file in base64. */
export function importWait(length: number): number {
  // Three quarters of the base64 length is the size in bytes. An empty length is treated as 50
  // MiB.
  const mebibytes = length ? (length * 0.75) / mebibyte : 50
  // Thirty minutes plus one for each 50 MiB begun, kept between 60 and 120. For 3000 MiB that is
  // 60 + 30 = 90 minutes.
  return Math.min(120 * minute, Math.max(60 * minute, Math.ceil(mebibytes / 50) * minute + 30 * minute))
}

interface RunningImport {
  readonly projectId: string
  readonly fileId: string | undefined
  readonly fileName: string
  readonly wait: number
}

async function followImport({ projectId, fileId, fileName, wait }: RunningImport): Promise<void> {
  const start = Date.now()
  // The time is checked before the pause, so the last poll may come a little after the limit.
  for (let poll = 1; Date.now() - start < wait; poll++) {
    await delay(pauseBefore(poll))
    // If the server does not answer, the record is empty: it is neither completed nor failed, and
    // the loop asks again.
    const record = await askStatus(projectId)
    const status = fieldIn(record, "status")
    const statusMessage = textIn(record, "statusMessage")
    if (status === "COMPLETED") {
      // The id from the upload is preferred, then the one in the status record. The project's
      // files are searched when neither has one.
      const id = fileId ?? textIn(record, "fileId") ?? readText(record, "id")
      return tellReady(projectId, id ?? (await findFileId(projectId, fileName)), fileName)
    }
    if (status === "FAILED" || status === "ERROR")
      return postToPage({ type: "importFailed", projectId, error: statusMessage ?? "Import failed" })
    // A status without a message is not passed on to the page.
    if (statusMessage) {
      // "Reading (42%)" gives 42. Without such a number the share of the waiting time stands in,
      // so 30 of 60 minutes show as 50; it stops at 95 because the import is not done yet.
      const told = /\((\d+)%\)/.exec(statusMessage)?.[1]
      const progress = told ? Number(told) : Math.min(95, Math.round(((Date.now() - start) * 100) / wait))
      postToPage({
        type: "importStatusUpdate",
        status: {
          type: "IMPORT_PROGRESS",
          projectId,
          status: "PROCESSING",
          progress,
          metadata: { message: statusMessage },
        },
      })
    }
  }
  postToPage({
    type: "importFailed",
    projectId,
    error: "Import timed out waiting for processing to complete",
  })
}

/**
 * Polls come after 2, 4 and 6 seconds, then 9, 12 and 15, then every five seconds up to 35, and
 * every ten after that, not counting the requests themselves.
 */
function pauseBefore(poll: number): number {
  if (poll <= 3) return 2000
  if (poll <= 6) return 3000
  return poll <= 10 ? 5000 : 10_000
}

async function findFileId(projectId: string, fileName: string): Promise<string | undefined> {
  await delay(1000)
  const asked = apiClient.request("GET /api/projects/{projectId}/files", { params: { projectId } })
  const answer = await ifAnswered(asked)
  // The name may stand in one of three fields, tried in this order.
  const nameOf = (file: ProjectFile) => file.name ?? readText(file, "filename") ?? readText(file, "fileName")
  // Compared without regard to case. If nothing matches, the file is still reported as ready, but
  // without an id.
  const file = listIn(answer, "files")?.find(entry => nameOf(entry)?.toLowerCase() === fileName.toLowerCase())
  return file?.id ?? readText(file, "fileId")
}

/** Empty when the server does not answer: what depends on it then goes on without. */
function ifAnswered<Answer>(asked: Promise<Answer>): Promise<Partial<Answer>> {
  // The failure is logged here, and callers see missing fields instead of an exception.
  return asked.catch(error => {
    console.warn("[BrowserBridge] No answer:", error)
    return {}
  })
}

function parsed(text: string): unknown {
  try {
    return JSON.parse(text)
  } catch {
    // Lets the caller fall back to the raw text instead of failing on it.
    return undefined
  }
}
