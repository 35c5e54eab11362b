import type { AssistantProviderId } from "../../../protocol/routes/assistant.ts"
import { readField, readText } from "../../core/readField.ts"
import { ProviderError } from "./Provider.ts"

const exhausted: readonly unknown[] = [
  "insufficient_quota",
  "billing_hard_limit_reached",
  "credit_balance_exhausted",
]

/** Puts a provider's refusal into words for the user. */
export function toProviderError(provider: AssistantProviderId, status: number, body: unknown): ProviderError {
  const error = readField(body, "error")
  const detail = readText(error, "message")?.trim()
  const isQuotaExhausted =
    exhausted.includes(readField(error, "type")) || exhausted.includes(readField(error, "code"))
  return new ProviderError(refusalText(provider, status, detail, isQuotaExhausted))
}

function refusalText(
  provider: AssistantProviderId,
  status: number,
  detail: string | undefined,
  isQuotaExhausted: boolean,
): string {
  switch (status) {
    case 401:
    case 403:
      return `Invalid or unauthorized API key for ${provider}. Choose "Change key" in the model picker below.`
    case 404:
      return `Model not found or unavailable for ${provider}${detail ? `: ${detail.replace(/\.$/, "")}` : ""}. Choose another model below.`
    case 429:
      if (!detail) return "Rate limit reached. Try again shortly."
      return isQuotaExhausted
        ? condenseQuotaMessage(detail)
        : `Rate limit reached: ${condenseQuotaMessage(detail)}`
    case 503:
      return `${provider} is temporarily overloaded. Try again shortly.`
    default:
      return `${provider} API error (HTTP ${status}). Ask again.`
  }
}

/** What matters of a provider's long text about a limit: its first sentence, the model and the time to wait. */
export function condenseQuotaMessage(text: string): string {
  if (text.length <= 160 && !/\n| \* /.test(text)) return text
  const sentence = /^[^.]*\./.exec(text)?.[0] ?? text.split(/ \* |\n/)[0] ?? ""
  const start = sentence.trim().replace(/\.$/, "") || "Quota exceeded"
  const model = /model:\s*([\w.-]+)/i.exec(text)?.[1]
  const seconds = /retry in\s*(\d+(?:\.\d+)?)\s*s/i.exec(text)?.[1]
  const wait = seconds ? ` Try again in about ${Math.ceil(Number(seconds))}s.` : ""
  return `${start}${model ? ` for ${model}` : ""}.${wait}`
}
