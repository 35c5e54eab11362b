/*
 * Turns a failure of unknown shape into something the user can act on. parseAssistantError reads
 * it into one plain record, and the other steps work on that record. classifyDeadEnd first settles
 * a code, from the error code, the status or the message in that order, and then picks the text
 * and the action for it. Where it gives null, shownFailure can still supply a text.
 */
import { isDesktopApp } from "../core/hostEnvironment.ts"
import { readField, readText } from "../core/readField.ts"
import { friendlyAiError } from "./friendlyAiError.ts"
import { secondsToWait, startsWithLimit } from "./providers/refusals.ts"
import { AssistantApiError, isTerminalAssistantCode, type TerminalCode } from "./serverRequests.ts"

/** From any failure to one text for the user, with at most one button. */

const MAX_RETRY_AFTER_SECONDS = 3600

/** What a failure tells, wherever it comes from. */
export interface AssistantErrorInfo {
  /**
   * When present, it decides alone and the status is not looked at.
   */
  readonly errorCode?: string | undefined
  readonly status?: number | undefined
  /**
   * May hold fractions and has no upper bound yet; both are dealt with when the action is built.
   */
  readonly retryAfterSeconds?: number | undefined
  readonly message: string
  readonly viewOnly: boolean
  /**
   * Wins over viewOnly when both are set.
   */
  readonly draftAllowed: boolean
}

/** A well-known situation in which the same question would fail again, or later would not. */
export interface DeadEnd {
  readonly code: TerminalCode
  readonly message: string
  /**
   * The kind decides what is offered; a label comes only with the kinds that ask again or sign in.
   */
  readonly action:
    | { readonly kind: "resubmit" | "sign-in"; readonly label: string }
    | { readonly kind: "retry-after"; readonly seconds?: number | undefined }
    /** Nothing that a button could do. */
    | { readonly kind: "explain" | "recovery" }
}

/**
 * Accepts anything, even a thrown text or undefined: fields that are absent or of the wrong type
 * are left undefined, and the two flags count only when they are exactly true.
 */
export function parseAssistantError(failure: unknown, fallbackMessage: string): AssistantErrorInfo {
  // In order of preference. A blank text is passed over, so an empty message does not hide a
  // reason.
  const texts = ["message", "reason", "error"].map(name => readText(failure, name))
  return {
    errorCode: readText(failure, "errorCode"),
    status: numberAt(failure, "status") ?? numberAt(failure, "httpStatus"),
    retryAfterSeconds: numberAt(failure, "retryAfterSeconds"),
    message: texts.find(text => text?.trim()) ?? fallbackMessage,
    viewOnly: readField(failure, "viewOnly") === true,
    draftAllowed: readField(failure, "draftAllowed") === true,
  }
}

function numberAt(failure: unknown, name: string): number | undefined {
  const value = readField(failure, name)
  // Number() would turn null and the empty text into 0, which would pass for a real status or
  // wait. A numeric text such as "429" is accepted.
  const number = value === null || value === "" ? Number.NaN : Number(value)
  return Number.isFinite(number) ? number : undefined
}

/** The status that a message names. */
export function httpStatusInMessage(message: string): number | undefined {
  // "Failed (HTTP 503)" gives 503; a bare 503 in the text does not count.
  const status = /\(HTTP (\d{3})\)/.exec(message)?.[1]
  return status ? Number(status) : undefined
}

/** What the page itself has written is shown as it is; a server's text only when it is meant for users. */
export function shownFailure(failure: unknown, { message }: AssistantErrorInfo): string {
  return failure instanceof AssistantApiError ? friendlyAiError(message) : message
}

/** Null for any other failure. */
export function classifyDeadEnd(info: AssistantErrorInfo): DeadEnd | null {
  const code = deadEndCode(info)
  return code && { code, ...deadEndText(code, info) }
}

function deadEndCode({ errorCode, status, message }: AssistantErrorInfo): TerminalCode | null {
  // An unknown code ends the search. A 422 with BUDGET_EXHAUSTED gives null, and so would a 429
  // with that code, since its status no longer matters.
  if (errorCode) return isTerminalAssistantCode(errorCode) ? errorCode : null
  // The message is searched for a status only when the failure has none of its own.
  switch (status ?? httpStatusInMessage(message)) {
    case 401:
      return "UNAUTHORIZED"
    case 403:
      return "FORBIDDEN"
    case 423:
      return "PROJECT_RECOVERY_LOCKED"
    case 429:
      return "RATE_LIMITED"
    default:
      // A provider's error may carry no status at all, so the opening words of its message have to
      // do.
      return startsWithLimit(message) ? "RATE_LIMITED" : null
  }
}

function deadEndText(code: TerminalCode, info: AssistantErrorInfo): Omit<DeadEnd, "code"> {
  // There is no default, so that the compiler points here when TerminalCode gains a member without
  // a text.
  switch (code) {
    case "REVISION_STALE":
      return {
        message:
          "The project changed while the assistant was working, so this answer could be based on an older version.",
        action: { kind: "resubmit", label: "Ask again with the latest version" },
      }
    case "RATE_LIMITED":
      return {
        // A provider says what its limit is.
        message: startsWithLimit(info.message)
          ? info.message
          : "Too many assistant requests in a short time. Wait a moment, then try again.",
        action: { kind: "retry-after", seconds: deadEndRetrySeconds(info) },
      }
    case "UNAUTHORIZED":
      // Nobody signs in there.
      return isDesktopApp()
        ? {
            message: "The assistant can't reach this project.",
            action: { kind: "resubmit", label: "Ask again" },
          }
        : {
            message:
              "Your sign-in has expired or is no longer valid, so the assistant can't reach this project.",
            action: { kind: "sign-in", label: "Sign in again" },
          }
    case "FORBIDDEN":
      return { message: forbiddenExplanation(info), action: { kind: "explain" } }
    case "SESSION_NOT_FOUND":
      return {
        message: "This assistant session expired or couldn't be found.",
        action: { kind: "resubmit", label: "Ask again" },
      }
    case "RECOVERY_REQUIRED":
      return {
        message:
          "A change didn't finish cleanly, so the project may be inconsistent. Check the notice above before continuing.",
        action: { kind: "recovery" },
      }
    case "PROJECT_RECOVERY_LOCKED":
      return {
        message: "The project is locked until an unfinished change is checked. See the notice above.",
        action: { kind: "recovery" },
      }
  }
}

/**
 * The draft comes first because it offers a way on: someone who is view-only but may draft is sent
 * to the draft, not to the owner.
 */
function forbiddenExplanation({ draftAllowed, viewOnly }: AssistantErrorInfo): string {
  if (draftAllowed)
    return "In this project your changes go through a draft. Switch to your draft copy, ask again there, and raise a pull request when you're done."
  if (viewOnly)
    return "You have view-only access to this project, so the assistant can't propose or apply changes here. Ask the project owner for edit access."
  return "You don't have permission to do this in this project. If you think you should, ask the project owner to check your role."
}

/** By the failure itself, else by what its message says. */
function deadEndRetrySeconds({ retryAfterSeconds = 0, message }: AssistantErrorInfo): number | undefined {
  // Rounded up so that the wait does not end too early: 7.2 becomes 8, and 5000 is cut to 3600. A
  // missing or zero value falls back to the message, where "in about 24s" gives 24; if that names
  // no time either, the result is undefined and the action has no countdown.
  const seconds = Math.ceil(retryAfterSeconds > 0 ? retryAfterSeconds : secondsToWait(message))
  return seconds > 0 ? Math.min(seconds, MAX_RETRY_AFTER_SECONDS) : undefined
}
