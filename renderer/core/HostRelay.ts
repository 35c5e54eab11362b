/*
 * Carries API requests over the message channel between a webview and its host, and matches each
 * answer to its call by request id. A call waits in a map until an answer or its timeout comes;
 * whichever is first removes the entry and settles the promise. Forms are turned into plain
 * records beforehand, with the file as base64.
 */
import type { HostToPageMessages } from "../../protocol/hostMessages.ts"
import { ApiError } from "./ApiError.ts"
import { arrayBufferToBase64, getAuthHeaders, onHostMessage } from "./hostEnvironment.ts"
import { requestTimeoutFor } from "./requestTimeouts.ts"

export type RelayedFailure = NonNullable<HostToPageMessages["apiResponse"]["error"]>

const messageTypes = {
  GET: "apiGet",
  POST: "apiPost",
  PUT: "apiPut",
  PATCH: "apiPatch",
  DELETE: "apiDelete",
} as const

interface RelayedRequest {
  readonly method: keyof typeof messageTypes
  readonly url: string
  readonly data?: unknown
  readonly params?: unknown
}

interface WaitingCall {
  readonly resolve: (answer: unknown) => void
  readonly reject: (error: unknown) => void
  readonly timer: ReturnType<typeof setTimeout>
}

/** Sends requests through the code editor, whose webview may not call the server itself. */
export class HostRelay {
  readonly #pendingProxyRequests = new Map<string, WaitingCall>()
  readonly #translateFailure: (failure: RelayedFailure) => ApiError

  constructor(translateFailure: (failure: RelayedFailure) => ApiError) {
    this.#translateFailure = translateFailure
    onHostMessage(message => {
      if (message.type === "apiResponse") this.#settle(message)
    })
  }

  async postViaVSCode({ method, url, data, params }: RelayedRequest): Promise<unknown> {
    // Read before the timer starts, so encoding a large file uses up none of the request's time.
    const body = data instanceof FormData ? await formAsRecord(data) : data
    const host = window.vscode
    // Status 0 rather than none: isLost then answers false, which fits a request that was not
    // sent.
    if (!host) throw new ApiError("No VSCode webview detected", 0, null, "VSCODE_NOT_AVAILABLE")

    const requestId = newProxyRequestId()
    const timeout = requestTimeoutFor(url)
    return new Promise((resolve, reject) => {
      const timer = setTimeout(() => {
        // With the entry gone, an answer that comes after the timeout finds no call and is
        // dropped.
        this.#pendingProxyRequests.delete(requestId)
        const seconds = Math.floor(timeout / 1000)
        reject(new ApiError(`Request ${requestId} timed out after ${seconds}s`, 408, null, "TIMEOUT"))
      }, timeout)
      // Registered before posting, so that the answer has a call to find.
      this.#pendingProxyRequests.set(requestId, { resolve, reject, timer })
      const headers = getAuthHeaders()
      host.postMessage({
        type: messageTypes[method],
        url,
        ...(body === undefined ? {} : { body }),
        params,
        requestId,
        ...(headers.Authorization ? { headers } : {}),
      })
    })
  }

  #settle({ requestId, response, error }: HostToPageMessages["apiResponse"]): void {
    const call = this.#pendingProxyRequests.get(requestId)
    if (!call) return
    clearTimeout(call.timer)
    this.#pendingProxyRequests.delete(requestId)
    // An error wins even if a response came along with it.
    if (error) call.reject(this.#translateFailure(error))
    else call.resolve(response)
  }
}

function newProxyRequestId(): string {
  // Cuts off the leading "0." and keeps up to seven characters. Short fractions are padded: 0.5 is
  // "0.i" in base 36 and gives "i000000".
  const random = Math.random().toString(36).slice(2, 9).padEnd(7, "0")
  return `req-${Date.now()}-${random}`
}

const fileTypeByEnding: readonly (readonly [ending: string, type: string])[] = [
  [".owl", "application/rdf+xml"],
  [".rdf", "application/rdf+xml"],
  [".ttl", "text/turtle"],
  [".n3", "text/n3"],
]

/** A form as plain data, because messages to the host carry no files. */
async function formAsRecord(form: FormData): Promise<Record<string, unknown>> {
  const record: Record<string, unknown> = {}
  // A name that occurs more than once keeps its last value only. The file is left out here and
  // encoded below.
  for (const [name, value] of form) if (name !== "file") record[name] = value

  const file = form.get("file")
  if (file instanceof File) {
    const name = file.name.toLowerCase()
    // Matched against the lowercased name, so "Pizza.OWL" counts as ".owl". The result serves only
    // where the file states no type itself.
    const typeByName = fileTypeByEnding.find(([ending]) => name.endsWith(ending))?.[1]
    record._fileBase64 = arrayBufferToBase64(await file.arrayBuffer())
    record._fileFieldName = "file"
    record._originalFileName = file.name
    record.fileType = file.type || typeByName || "application/octet-stream"
    console.log("[ApiClient] Sending file through the host:", file.name, file.size, record.fileType)
  }
  // Set for a form without a file too, as it marks the body as a former form.
  record._isMultipart = true
  return record
}
