/*
 * Sends the assistant's requests to the server and turns refusals into AssistantApiError.
 * Sessions, proposals and applies go through postAssistantJson, which repeats a request only if it
 * carries an idempotency key; applying wraps that in a longer wait of its own. Usage reports
 * bypass it and ignore failures. Refusals pass through toAssistantApiError, whose codes
 * isTerminalAssistantCode can then sort into those that end a question and the rest.
 */
import type {
  ApplyResult,
  AssistantSession,
  AssistantSessionRequest,
  ProposeResult,
  ProviderCallUsage,
  RequestedGroup,
} from "../../protocol/routes/assistant.ts"
import type { RouteAnswer, RouteRequest } from "../../protocol/routes/routes.ts"
import { delay } from "../core/delay.ts"
import { newOperationId } from "../core/hostEnvironment.ts"
import { readField, readText } from "../core/readField.ts"
import { answerBody, askEditorApi, type EditorApiRoute, NoAnswerError } from "./editorApi.ts"

/** What the assistant asks of the ontology server. */

const mostRetries = 2
const retryDelay = 500
/**
 * Counted from the first request and looked at only after a failed one, so a request under way may
 * run past it.
 */
const applyPatience = 120_000
const applyRetryDelay = 2000

/** A refusal of the server, worded for the user. */
export class AssistantApiError extends Error {
  override readonly name = "AssistantApiError"
  readonly status: number
  readonly errorCode: string | undefined
  readonly retryAfterSeconds: number | undefined
  readonly viewOnly: boolean
  readonly draftAllowed: boolean

  constructor(
    message: string,
    status: number,
    errorCode: string | undefined,
    more: { retryAfterSeconds?: number | undefined; viewOnly?: boolean; draftAllowed?: boolean } = {},
  ) {
    super(message)
    this.status = status
    this.errorCode = errorCode
    this.retryAfterSeconds = more.retryAfterSeconds
    this.viewOnly = more.viewOnly ?? false
    this.draftAllowed = more.draftAllowed ?? false
  }
}

/** After these a question cannot go on; any other failure is told to the model, which may find another way. */
const DEAD_END_CODES = [
  "REVISION_STALE",
  "RATE_LIMITED",
  "UNAUTHORIZED",
  "FORBIDDEN",
  "SESSION_NOT_FOUND",
  "RECOVERY_REQUIRED",
  "PROJECT_RECOVERY_LOCKED",
] as const

export type TerminalCode = (typeof DEAD_END_CODES)[number]

export function isTerminalAssistantCode(code: string | undefined): code is TerminalCode {
  return DEAD_END_CODES.some(terminal => terminal === code)
}

interface PostOptions {
  readonly signal?: AbortSignal | undefined
  /** Makes the request safe to repeat: the server answers it once. */
  readonly idempotencyKey?: string
  readonly keepalive?: boolean
}

export async function postAssistantJson<Name extends EditorApiRoute>(
  name: Name,
  request: RouteRequest<Name>,
  { signal, idempotencyKey, keepalive }: PostOptions = {},
): Promise<RouteAnswer<Name>> {
  const options = {
    signal,
    keepalive,
    ...(idempotencyKey && { headers: { "Idempotency-Key": idempotencyKey } }),
  }
  // Reading the body belongs to the attempt, so a NoAnswerError from either step meets the same
  // catch below.
  const ask = async () => {
    const response = await askEditorApi(name, request, options)
    return { response, body: await answerBody<Name>(response) }
  }
  // Without a key a repeat could do the work twice, so the first attempt is also the last. With
  // one there are at most three attempts.
  const retries = idempotencyKey ? mostRetries : 0
  for (let attempt = 0; ; attempt++) {
    const isLast = attempt === retries
    // Null stands for no answer and leads to the wait below; on the last attempt, or for another
    // kind of error, the loop ends by throwing.
    const answer = await ask().catch(error => {
      if (isLast || !(error instanceof NoAnswerError)) throw error
      return null
    })
    if (answer) {
      const { response, body } = answer
      // A success status is not enough: a body with ok set to false, or none at all, is thrown as
      // an error, and at once, since response.ok rules out a repeat.
      if (response.ok && body !== undefined && readField(body, "ok") !== false) return body
      if (isLast || response.ok || !isWorthRepeating(response.status, body))
        throw toAssistantApiError(response, body, isAboutSession(request))
    }
    // Waits 500 ms after the first attempt and 1000 ms after the second; an abort during the wait
    // ends the loop by throwing.
    await abortableDelay(retryDelay * (attempt + 1), signal)
  }
}

function isWorthRepeating(status: number, body: unknown): boolean {
  return [502, 503, 504].includes(status) || isKeyStillInUse(status, readField(body, "errorCode"))
}

/** The server still works on the first request with this key. */
function isKeyStillInUse(status: number, errorCode: unknown): boolean {
  return status === 409 && errorCode === "IDEMPOTENCY_KEY_REUSED"
}

/**
 * Decides how a 404 is worded: a request without a sessionId, such as the one that creates a
 * session, cannot have lost one.
 */
function isAboutSession(request: object): boolean {
  return readField(readField(request, "params"), "sessionId") !== undefined
}

export function createAssistantSession(
  body: AssistantSessionRequest,
  signal: AbortSignal,
): Promise<AssistantSession> {
  const idempotencyKey = newOperationId()
  return postAssistantJson("POST /api/v1/code-assistant/sessions", { body }, { signal, idempotencyKey })
}

export function proposeEdits(
  sessionId: string,
  groups: readonly RequestedGroup[],
  signal: AbortSignal,
): Promise<ProposeResult> {
  return postAssistantJson(
    "POST /api/v1/code-assistant/sessions/{sessionId}/propose",
    { params: { sessionId }, body: { groups } },
    { signal, idempotencyKey: newOperationId() },
  )
}

/** Cannot be taken back once it is sent, so nothing cancels it. */
export async function applyProposalGroup(
  sessionId: string,
  serverGroupId: string,
  summary: string | undefined,
  shownWith: readonly string[],
): Promise<ApplyResult> {
  // Made once, outside the loop, so that each round asks about the same apply instead of starting
  // another.
  const idempotencyKey = newOperationId()
  const end = Date.now() + applyPatience
  for (;;) {
    try {
      return await postAssistantJson(
        "POST /api/v1/code-assistant/sessions/{sessionId}/groups/{serverGroupId}/apply",
        { params: { sessionId, serverGroupId }, body: { shownWith, ...(summary && { summary }) } },
        { idempotencyKey, keepalive: true },
      )
    } catch (error) {
      // By then postAssistantJson has used up its own three attempts; only a conflict that says
      // the first request is still running leads to a further round after two seconds.
      const isStillApplying =
        error instanceof AssistantApiError && isKeyStillInUse(error.status, error.errorCode)
      if (!isStillApplying || Date.now() >= end) throw error
      await delay(applyRetryDelay)
    }
  }
}

/** For the organisation's own figures: nobody waits for it, and nothing is lost with it. */
export function reportAssistantUsage(sessionId: string, body: ProviderCallUsage): void {
  const name = "POST /api/v1/code-assistant/sessions/{sessionId}/usage"
  // The empty catch keeps a failed report from surfacing as an unhandled rejection.
  askEditorApi(name, { params: { sessionId }, body }, { keepalive: true }).catch(() => {})
}

export function toAssistantApiError(
  { status, headers }: Pick<Response, "status" | "headers">,
  body: unknown,
  isAboutSession: boolean,
): AssistantApiError {
  // Blank texts are skipped, so a message of " " with an error of "Busy" gives "Busy"; with
  // neither, the fixed wordings below apply.
  const told = [readText(body, "message"), readText(body, "error")].find(text => text?.trim())?.trim()
  const errorCode = readText(body, "errorCode")
  switch (status) {
    case 401:
      return new AssistantApiError(
        told ?? "Your sign-in is missing or has expired. Sign in again to use the assistant.",
        status,
        "UNAUTHORIZED",
      )
    case 403:
      return new AssistantApiError(
        told ?? "You don't have permission to do this in this project.",
        status,
        errorCode ?? "FORBIDDEN",
        {
          viewOnly: readField(body, "viewOnly") === true,
          draftAllowed: readField(body, "draftAllowed") === true,
        },
      )
    case 404:
      // Leaves the switch for the general error at the end, which keeps the server's code, if any.
      if (!isAboutSession) break
      return new AssistantApiError(
        told ?? "This assistant session no longer exists. Start a new request.",
        status,
        errorCode ?? "SESSION_NOT_FOUND",
      )
    case 423:
      return new AssistantApiError(
        told ??
          "This project is locked for recovery after a failed apply. Restore or clear it before making changes.",
        status,
        "PROJECT_RECOVERY_LOCKED",
      )
    case 429: {
      const retryAfterSeconds = parseRetryAfter(headers, body)
      const wait =
        retryAfterSeconds === undefined ? "Try again shortly." : `Try again in about ${retryAfterSeconds}s.`
      return new AssistantApiError(told ?? `Too many assistant requests. ${wait}`, status, "RATE_LIMITED", {
        retryAfterSeconds,
      })
    }
  }
  return new AssistantApiError(told ?? `Code assistant request failed (HTTP ${status}).`, status, errorCode)
}

/** In seconds, by the body or the header, which names a number or a date. */
export function parseRetryAfter(headers: Headers, body?: unknown): number | undefined {
  const told = readField(body, "retryAfterSeconds")
  // Rounded up, so 1.2 becomes 2 and nobody is told to come back too early. Negative or non-finite
  // values fall through to the header.
  if (typeof told === "number" && Number.isFinite(told) && told >= 0) return Math.ceil(told)
  const header = headers.get("Retry-After")?.trim() ?? ""
  if (/^\d+(\.\d+)?$/.test(header)) return Math.ceil(Number(header))
  const date = Date.parse(header)
  // A date already past gives 0; an absent header does not parse and gives undefined.
  return Number.isNaN(date) ? undefined : Math.max(0, Math.ceil((date - Date.now()) / 1000))
}

/** Waits; throws when the signal says that nobody waits any more. */
export async function abortableDelay(milliseconds: number, signal?: AbortSignal): Promise<void> {
  signal?.throwIfAborted()
  await delay(milliseconds, signal)
  // Looked at again since the signal may fire during the wait.
  signal?.throwIfAborted()
}
