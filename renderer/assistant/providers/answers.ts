import { readField } from "../../core/readField.ts"
import { randomLetters } from "../randomLetters.ts"
import {
  type ModelOption,
  PassingTrouble,
  ProviderResponseError,
  type ProviderTurn,
  type TokenCounts,
  type ToolCall,
  type ToolCallResult,
} from "./Provider.ts"

/** What the providers' formats have in common. */

/** The text in a field, or an empty one. */
export function textAt(value: unknown, name: string): string {
  const text = readField(value, name)
  return typeof text === "string" ? text : ""
}

interface ReadAnswer {
  readonly text: string
  readonly calls: readonly ToolCall[]
  /** Why it is no whole answer, in words for the user. */
  readonly earlyEnd: string | undefined
}

/** What an answer comes to. One that was ended early keeps its text; its calls may lack half of their arguments. */
export function toProviderTurn(name: string, { text: written, calls, earlyEnd }: ReadAnswer): ProviderTurn {
  const text = written.trim()
  if (earlyEnd !== undefined && !text)
    throw new ProviderResponseError(earlyEnd === cutOff(name) ? `${earlyEnd} ${afterThinking}` : earlyEnd)
  if (earlyEnd !== undefined) return endedEarly(text, earlyEnd)
  if (calls.length > 0) return { kind: "tool_calls", calls, ...(text && { text }) }
  if (!text) throw new PassingTrouble(`${name} gave an empty answer. Ask again.`)
  return { kind: "answer", text }
}

/** Half an answer, with the reason below it. */
export function endedEarly(text: string, reason: string): ProviderTurn {
  return { kind: "answer", text: `${text}\n\n*${reason}*` }
}

/** Some models think before they write, which counts. */
const afterThinking =
  "If it thinks for long, a larger “Max response length” in the settings leaves room for its answer."

export function cutOff(name: string): string {
  return `${name}'s response was cut off (hit the token limit) before it finished. Try a narrower request.`
}

export function stoppedFor(name: string, reason: unknown): string {
  return `${name} ended its answer early (${wordsOf(reason)}). Ask in other words.`
}

/** Of a reason that a provider names in its own way, such as "PROHIBITED_CONTENT". */
export function wordsOf(reason: unknown): string {
  return String(reason).toLowerCase().replaceAll("_", " ")
}

export function malformedArguments(name: string, tool: string): ProviderResponseError {
  return new PassingTrouble(`${name} returned malformed tool-call arguments for "${tool}". Ask again.`)
}

/** Leaves out what is no count. */
export function onlyCounts(counts: { readonly [Name in keyof TokenCounts]: unknown }): TokenCounts {
  return Object.fromEntries(
    Object.entries(counts).filter(
      ([, count]) => typeof count === "number" && Number.isFinite(count) && count >= 0,
    ),
  )
}

/** A call's result with where it comes from, as the model reads it. */
export function toolResultPayload({ result, isError, provenance }: ToolCallResult): unknown {
  const value = isError ? { error: result } : result
  return provenance ? { provenance, result: value } : value
}

/** For a call that came without an id. */
export function syntheticToolCallId(prefix: string): string {
  return `${prefix}_${randomLetters(8)}${Date.now().toString(36)}`
}

export function parseJson(text: unknown): unknown {
  if (typeof text !== "string") return text
  try {
    return JSON.parse(text)
  } catch {
    return undefined
  }
}

const SMALL_MODEL_PATTERN = tokenPattern("lite|mini|nano|8b|small")
const PRO_MODEL_PATTERN = tokenPattern("pro")

/** A part of a model's name between dashes or at its ends. */
function tokenPattern(tokens: string): RegExp {
  return new RegExp(`(?:^|-)(?:${tokens})(?:-|$)`, "i")
}

export function isSmallModel(id: string): boolean {
  return SMALL_MODEL_PATTERN.test(id)
}

export function isProModel(id: string): boolean {
  return PRO_MODEL_PATTERN.test(id)
}

/** The provider's own order, but a small model is nobody's first choice. */
export function smallModelsLast(models: readonly ModelOption[]): readonly ModelOption[] {
  return orderBy(models, id => (isSmallModel(id) ? 1 : 0))
}

/** Keeps the order of models with the same rank. */
export function orderBy(
  models: readonly ModelOption[],
  rank: (id: string) => number,
): readonly ModelOption[] {
  return models.filter(({ id }) => id !== "").toSorted((a, b) => rank(a.id) - rank(b.id))
}
