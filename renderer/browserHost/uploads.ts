/*
 * Posts large bodies to the server in two ways: a whole body in one XMLHttpRequest, or a Blob cut
 * into pieces that go out through fetch one after the other. Both report progress for the project
 * and give an UploadResult. They differ on a failing status: the single request resolves with it,
 * while a piece that gets one throws, is tried again, and in the end rejects the whole upload.
 */
import { routeAddress } from "../../protocol/routes/routeAddress.ts"
import { reportUploadProgress, type UploadProgress } from "../core/apiClient.ts"
import { delay } from "../core/delay.ts"
import { newOperationId } from "../core/hostEnvironment.ts"
import { sha256Hex } from "./sha256Hex.ts"

/** Large bodies go past the page's client: whoever sends them reads the answer itself, whatever its status. */
export interface UploadResult {
  readonly ok: boolean
  readonly status: number
  readonly text: string
}

type Headers = Readonly<Record<string, string | undefined>>

/**
 * In bytes. A Blob of 50 MiB gives pieces of 20, 20 and 10 MiB.
 */
const chunkSize = 20 * 1024 * 1024
/**
 * Milliseconds to wait after the first and the second failure. The length also sets the number of
 * attempts: two pauses make three.
 */
const retryPauses = [2000, 4000]

/** Sends a body in one piece; the promise fails only when no answer came. */
export function uploadWithProgress(
  url: string,
  body: XMLHttpRequestBodyInit,
  {
    projectId,
    timeoutMs = 0,
    headers = {},
    onProgress,
  }: {
    readonly projectId?: string
    readonly timeoutMs?: number
    readonly headers?: Headers
    readonly onProgress?: (progress: UploadProgress & { readonly percent: number }) => void
  } = {},
): Promise<UploadResult> {
  return new Promise((resolve, reject) => {
    const request = new XMLHttpRequest()
    request.open("POST", url)
    // Zero means no time limit to XMLHttpRequest.
    request.timeout = timeoutMs
    // Undefined must be skipped, since setRequestHeader would send it as the word "undefined".
    for (const [name, value] of Object.entries(headers)) if (value) request.setRequestHeader(name, value)
    request.upload.onprogress = ({ lengthComputable, loaded, total }) => {
      // Without a computable length the total is 0, and no percentage can be had from it.
      if (!lengthComputable) return
      onProgress?.({ percent: Math.round((loaded * 100) / total), loaded, total })
      reportUploadProgress(projectId, { loaded, total })
    }
    // The load event comes for an HTTP error too, so a 404 resolves with ok false.
    request.onload = () => resolve(uploadResult(request.status, request.responseText))
    request.onerror = () => reject(new Error("Upload network error"))
    request.ontimeout = () => reject(new Error("Upload timed out"))
    request.onabort = () => reject(new Error("Upload aborted"))
    request.send(body)
  })
}

interface ChunkedUpload {
  readonly headers?: Headers
  readonly workspaceId?: string | undefined
  readonly importMode?: string | undefined
  readonly partition?: string | undefined
  readonly action?: string | undefined
  readonly compressed?: boolean
}

/** Sends a large file in pieces, each with its digest, one after the other. The last answer is that to the whole. */
export async function uploadBlobInChunks(
  projectId: string,
  bytes: Blob,
  fileName: string,
  baseUrl: string,
  { headers = {}, compressed = false, action, importMode, partition, workspaceId }: ChunkedUpload = {},
): Promise<UploadResult> {
  const url = baseUrl + routeAddress("POST /api/ontology/upload-chunk/{id}", { params: { id: projectId } })
  // Made once, before the loop, so that all pieces and their repeats carry the same id.
  const uploadId = newOperationId()
  const chunks = splitIntoChunks(bytes)
  let sent = 0
  // An empty Blob has no pieces: the loop is skipped and this result, with status 0 and ok false,
  // is returned.
  let result = uploadResult(0, "")
  for (const [index, chunk] of chunks.entries()) {
    // Pieces are read inside the loop, so the file is not read into memory as a whole.
    const content = await chunk.arrayBuffer()
    const fields = {
      uploadId,
      chunkIndex: String(index),
      totalChunks: String(chunks.length),
      chunkHash: await sha256Hex(content),
      fileName,
      action,
      importMode,
      partition,
      workspaceId,
      compressed: String(compressed),
    }
    const place = `${index + 1}/${chunks.length}`
    // Waits for the answer before the next piece is read. A repeat sends the same fields and
    // digest, and progress moves on only after success.
    result = await withRetries(place, () => sendChunk(url, chunk, fields, headers, place))
    sent += chunk.size
    // For pieces of 20, 20 and 10 MiB this gives 40, 80 and 100.
    const percent = Math.round((sent * 100) / bytes.size)
    reportUploadProgress(
      projectId,
      { loaded: sent, total: bytes.size },
      index === chunks.length - 1
        ? "Upload complete. Processing on server..."
        : `Uploading chunk ${place}: ${percent}%`,
    )
  }
  return result
}

export function splitIntoChunks(bytes: Blob): readonly Blob[] {
  // Rounding up keeps the remainder as a last, shorter piece; slice stops at the end of the Blob.
  return Array.from({ length: Math.ceil(bytes.size / chunkSize) }, (_, index) =>
    bytes.slice(index * chunkSize, (index + 1) * chunkSize),
  )
}

async function sendChunk(
  url: string,
  chunk: Blob,
  fields: Readonly<Record<string, string | undefined>> & { readonly fileName: string },
  headers: Headers,
  place: string,
): Promise<UploadResult> {
  const form = new FormData()
  form.append("chunk", chunk, fields.fileName)
  // Leaves out undefined and empty fields. The index "0" and the flag "false" are non-empty
  // strings and do go along.
  for (const [name, value] of Object.entries(fields)) if (value) form.append(name, value)
  const given = Object.entries(headers).flatMap(([name, value]) => (value ? [[name, value] as const] : []))
  // Unless the headers name a Content-Type, fetch sets the multipart one with its boundary.
  const answer = await fetch(url, { method: "POST", headers: Object.fromEntries(given), body: form })
  const text = await answer.text()
  // Thrown so that withRetries sees a bad status as a failure, just like a lost connection.
  if (!answer.ok) throw new Error(`Chunk ${place} failed with status ${answer.status}: ${text.slice(0, 200)}`)
  return uploadResult(answer.status, text)
}

/**
 * Any error leads to another attempt: the first failure waits 2000 ms, the second 4000 ms, and the
 * third finds no pause and is thrown to the caller.
 */
async function withRetries(place: string, send: () => Promise<UploadResult>): Promise<UploadResult> {
  for (let attempt = 0; ; attempt++) {
    try {
      // Without await, a rejection would leave the function past the catch below.
      return await send()
    } catch (error) {
      console.warn(`[uploadBlobInChunks] Chunk ${place}, attempt ${attempt + 1}:`, error)
      const pause = retryPauses[attempt]
      if (pause === undefined) throw error
      await delay(pause)
    }
  }
}

function uploadResult(status: number, text: string): UploadResult {
  return { ok: status >= 200 && status < 300, status, text }
}
