import type { AssistantErrorCode } from "../../protocol/routes/assistant.ts"
import { Refusal, type RefusalKind } from "../Refusal.ts"

const kinds: Readonly<Record<AssistantErrorCode, RefusalKind>> = {
  FORBIDDEN: "forbidden",
  SESSION_NOT_FOUND: "missing",
  PROPOSAL_NOT_FOUND: "missing",
  REVISION_STALE: "conflict",
  STALE_GROUP: "conflict",
  CONFLICT: "conflict",
  PROPOSALS_NOT_ALLOWED: "conflict",
  IDEMPOTENCY_KEY_REUSED: "conflict",
  BUDGET_EXHAUSTED: "unacceptable",
  PLUGIN_NOT_INSTALLED: "unacceptable",
  VALIDATION_FAILED: "unacceptable",
  PROJECT_RECOVERY_LOCKED: "locked",
  PROVIDER_REFUSED: "unreachable",
}

/** The page knows what to do by the code. */
export function assistantRefusal(errorCode: AssistantErrorCode, text: string): Refusal {
  return new Refusal(kinds[errorCode], text, { errorCode })
}

/** Longer texts count as something internal, which the page keeps to itself. */
const longestText = 179

/** What other rooms refuse, as the assistant tells it. */
export function toldByAssistant(error: unknown): unknown {
  if (!(error instanceof Refusal)) return error
  const { kind, message, extra } = error
  const text = message.length > longestText ? `${message.slice(0, longestText - 1)}…` : message
  const isForbidden = kind === "forbidden" && extra.errorCode === undefined
  return new Refusal(kind, text, {
    ...extra,
    ...(isForbidden && { errorCode: "FORBIDDEN" satisfies AssistantErrorCode }),
    ...(extra.code === "PUBLIC_EDIT_DISABLED" && { draftAllowed: true }),
  })
}
