/*
 * Turns an error caught while applying a change group into the decision to record for that group,
 * a text to show beside it and a shorter reason. The error is parsed into code, status and
 * message, the known cases are tested in turn, and the first match returns. Whatever matches none
 * leaves the group pending, the one decision that chat.ts still lets the user approve.
 */
import type { GroupDecision } from "./chat.ts"
import { httpStatusInMessage, parseAssistantError } from "./failures.ts"
import { friendlyAiError } from "./friendlyAiError.ts"

export interface ApplyFailure {
  readonly decision: GroupDecision
  /** Beside the group. */
  readonly message: string
  /** In the summary of several groups. */
  readonly reason: string
  /** The ontology may be locked. */
  readonly checkRecovery: boolean
}

const shortReasonLength = 80

export function classifyApplyFailure(error: unknown): ApplyFailure {
  const info = parseAssistantError(error, "Apply failed unexpectedly.")
  const { errorCode } = info
  // The message text is searched only if parsing gave no status, so a 423 named there still counts
  // as locked.
  const status = info.status ?? httpStatusInMessage(info.message)
  const message = friendlyAiError(info.message)
  const failure = (decision: GroupDecision, reason: string, shown = message, checkRecovery = false) => ({
    decision,
    message: shown,
    reason,
    checkRecovery,
  })
  if (errorCode === "RECOVERY_REQUIRED")
    return failure("recovery", "it failed partway and the project needs checking", message, true)
  if (errorCode === "PROJECT_RECOVERY_LOCKED" || status === 423)
    return failure(
      "pending",
      "the project is locked for recovery",
      "The project is locked until an unfinished change is checked.",
      true,
    )
  if (errorCode === "STALE_GROUP") return failure("stale", "another change made it stale")
  if (errorCode === "CONFLICT") return failure("conflict", "the document changed since it was checked")
  const isGone =
    errorCode === "PROPOSAL_NOT_FOUND" ||
    (errorCode === "VALIDATION_FAILED" && /unknown or unauthorized proposal/i.test(message))
  // Must stand before the general `VALIDATION_FAILED` case, which would otherwise take these
  // errors too.
  if (isGone)
    return failure(
      "failed",
      "the proposal expired",
      "This proposal is no longer available. Proposals expire after 24 hours; ask again to get a fresh one.",
    )
  if (errorCode === "VALIDATION_FAILED") return failure("failed", "the server can't apply it")
  // "Timed out..." gives "Timed out"; an empty text or one over 80 characters gives "unexpected
  // error".
  const reason = message.trim().replace(/\.+$/, "")
  return failure("pending", reason && reason.length <= shortReasonLength ? reason : "unexpected error")
}
