import { readField, readList, readText } from "../../core/readField.ts"
import { ProviderError } from "./Provider.ts"

/** A provider's refusal as it came. */
interface ProviderRefusal {
  readonly status: number
  readonly body: unknown
  /** In seconds, by its header. */
  readonly retryAfterSeconds: number | undefined
  /** The organisation's key and model: its users can change neither. */
  readonly isManaged: boolean
}

const exhausted: readonly unknown[] = [
  "insufficient_quota",
  "billing_hard_limit_reached",
  "credit_balance_exhausted",
]

/** Puts a provider's refusal into words for the user: its own ones, where they tell more than its status. */
export function toProviderError(name: string, refusal: ProviderRefusal): ProviderError {
  const error = readField(refusal.body, "error")
  const detail = readText(error, "message")?.trim()
  const isExhausted =
    exhausted.includes(readField(error, "type")) || exhausted.includes(readField(error, "code"))
  const isKeyRefused = readList(error, "details").some(
    detail => readField(detail, "reason") === "API_KEY_INVALID",
  )
  const status = isKeyRefused ? 401 : refusal.status
  const text = refusalText(name, status, detail, isExhausted, refusal.isManaged)
  return new ProviderError(text, refusal.retryAfterSeconds ?? (secondsToWait(detail ?? "") || undefined))
}

function refusalText(
  name: string,
  status: number,
  detail: string | undefined,
  isQuotaExhausted: boolean,
  isManaged: boolean,
): string {
  const wayOut = (own: string) => (isManaged ? "Please tell your administrator." : own)
  const reason = detail ? `: ${detail.replace(/\.$/, "")}` : ""
  if (status === 401 || (status === 403 && !detail)) {
    // What follows may be the key itself.
    const [told] = reason.slice(2).split(/[:.]/)
    return `Invalid or unauthorized API key for ${name}${told && `: ${told}`}. ${wayOut('Choose "Change key" in the model picker below.')}`
  }
  if (status === 404)
    return `Model not found or unavailable for ${name}${reason}. ${wayOut("Choose another model below.")}`
  if (status === 429) return limitText(detail, isQuotaExhausted)
  if (status === 503) return `${name} is temporarily overloaded. Try again shortly.`
  if (status >= 500) return `${name} API error (HTTP ${status}). Ask again.`
  return `${name} refused this question${reason || ` with status ${status}`}.`
}

function limitText(detail: string | undefined, isQuotaExhausted: boolean): string {
  if (!detail) return "Rate limit reached. Try again shortly."
  const text = condenseQuotaMessage(detail)
  // No waiting helps against these.
  const isLasting = isQuotaExhausted || /^request too large/i.test(text)
  return isLasting || startsWithLimit(text) ? text : `Rate limit reached: ${text}`
}

/** Whether a text tells of a limit that passes. */
export function startsWithLimit(text: string): boolean {
  return /^\s*rate limit reached/i.test(text)
}

/** What matters of a provider's long text about a limit: its first sentence, the model and the time to wait. */
export function condenseQuotaMessage(text: string): string {
  if (text.length <= 160 && !/\n| \* /.test(text)) return text
  const sentence = /^.*?\.(?=\s|$)/.exec(text)?.[0] ?? text.split(/ \* |\n/)[0] ?? ""
  const start = sentence.trim().replace(/\.$/, "") || "Quota exceeded"
  const model = /model:\s*([\w.-]+)/i.exec(text)?.[1]
  const seconds = secondsToWait(text)
  const wait = seconds ? ` Try again in about ${seconds}s.` : ""
  return `${start}${model ? ` for ${model}` : ""}.${wait}`
}

const wait =
  /(?:retry|try again)\D{0,20}(?:(\d+)h)?(?:(\d+)m(?!s))?(?:(\d+(?:\.\d+)?)\s*(ms|s|secs?|seconds?)\b)?/i

/** The time that a text such as "Please try again in 1m8.04s." names; 0 when it names none. */
export function secondsToWait(text: string): number {
  const [, hours = 0, minutes = 0, rest = 0, unit = "s"] = wait.exec(text) ?? []
  const seconds = unit.toLowerCase() === "ms" ? Number(rest) / 1000 : Number(rest)
  return Math.ceil(Number(hours) * 3600 + Number(minutes) * 60 + seconds)
}
