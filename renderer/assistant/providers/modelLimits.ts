import { readField, readText } from "../../core/readField.ts"

/** What models refuse, so that each is asked for it once only. Nobody lists it, and it changes. */
interface ModelLimits {
  /** The longest answer that it can be asked for, in tokens. */
  readonly answerTokens: number
  /** It takes `max_completion_tokens` in place of `max_tokens`, and no `temperature`. */
  readonly isNewer: boolean
  /** Some accounts get its answers in one piece only. */
  readonly streams: boolean
}

const unlimited: ModelLimits = { answerTokens: Number.POSITIVE_INFINITY, isNewer: false, streams: true }
const known = new Map<string, ModelLimits>()

export function limitsOf(model: string): ModelLimits {
  return known.get(model) ?? unlimited
}

/** Whether a refusal has told something new, so that the next request for the model fits it better. */
export function learnFromRefusal(model: string, refusal: unknown): boolean {
  const limits = limitsOf(model)
  const learned = { ...limits, ...limitIn(refusal) }
  known.set(model, learned)
  return (
    learned.answerTokens < limits.answerTokens ||
    learned.isNewer !== limits.isNewer ||
    learned.streams !== limits.streams
  )
}

function limitIn(refusal: unknown): Partial<ModelLimits> {
  const error = readField(refusal, "error")
  // "This model supports at most 4096 completion tokens", "max_tokens: 8192 > 4096, which is the maximum".
  const most = /^max_\w*tokens\b.*?(?:at most|>) (\d+)/s.exec(readText(error, "message") ?? "")?.[1]
  if (most) return { answerTokens: Number(most) }
  switch (readField(error, "param")) {
    case "max_tokens":
    case "temperature":
      return { isNewer: true }
    case "stream":
      return { streams: false }
    default:
      return {}
  }
}
