import { readField } from "../../core/readField.ts"
import { randomLetters } from "../randomLetters.ts"
import type { ModelOption, TokenCounts, ToolCallResult } from "./Provider.ts"

/** What the providers' formats have in common. */

/** The text in a field, or an empty one. */
export function textAt(value: unknown, name: string): string {
  const text = readField(value, name)
  return typeof text === "string" ? text : ""
}

/** The text beside tool calls; nothing when there is none. */
export function textBeside(texts: readonly unknown[]): { readonly text?: string } {
  const text = texts
    .filter(part => typeof part === "string")
    .join("\n")
    .trim()
  return text === "" ? {} : { text }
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
