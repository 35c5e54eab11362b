import type { EditRefusalReason } from "./committedChanges.ts"

/** A request that failed; the message is written for users. */
export class ApiError extends Error {
  override readonly name = "ApiError"
  /** The HTTP status; absent when no answer came. */
  readonly status: number | undefined
  /** The body of the answer. */
  readonly data: unknown
  /** "ERR_CANCELED", "ECONNABORTED", "TIMEOUT", "ERR_NETWORK" or what else the transport reports. */
  readonly code: string | undefined
  /** Set on a refused edit of a project that takes edits through drafts only. */
  reason?: EditRefusalReason
  /** The page was told of that refusal already. */
  publicEditNotified?: boolean

  constructor(message: string, status?: number, data?: unknown, code?: string) {
    super(message)
    this.status = status
    this.data = data
    this.code = code
  }
}

/** Whether no answer came, or none of the server's own: nobody knows what became of the request. */
export function isLost(error: unknown): boolean {
  return error instanceof ApiError && (error.status === undefined || error.status >= 500)
}
