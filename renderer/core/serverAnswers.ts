import { isRecord } from "../../protocol/checks.ts"
import { readField } from "./readField.ts"

/** Readers for the forms in which servers wrap their answers. */

type AnswerRecord = Readonly<Record<string, unknown>>

/**
 * The fields that an answer may have by `protocol/routes/`, those of a refusal included. Where the answer is a list or
 * nothing is known of it, any name will do.
 */
type FieldIn<Answer> = unknown extends Answer
  ? string
  : Answer extends readonly unknown[] | { readonly data: readonly unknown[] }
    ? string
    : (keyof Answer & string) | "success" | "error" | "message"

/** The entries of the lists that an answer may hold. */
type EntryIn<Answer, Name extends string> = Answer extends readonly (infer Entry)[]
  ? Entry
  : Answer extends { readonly [Key in Name | "data"]?: readonly (infer Entry)[] }
    ? Entry
    : never

/** The answer and what it holds in `data`, outermost first. */
function layersOf(answer: unknown): readonly AnswerRecord[] {
  if (!isRecord(answer)) return []
  return [answer, ...layersOf(answer.data)]
}

/** The record inside an answer, whatever it is wrapped in. */
export function unwrapInnermost<Content>(answer: unknown): Content | null {
  return (layersOf(answer).at(-1) as Content | undefined) ?? null
}

/** The list that an answer is, or holds in `data` or under one of the names. */
export function listIn<Answer, Name extends FieldIn<Answer>>(
  answer: Answer,
  ...names: readonly Name[]
): readonly EntryIn<Answer, Name>[] | null {
  if (Array.isArray(answer)) return answer
  for (const layer of layersOf(answer)) {
    for (const name of ["data", ...names]) {
      const list = layer[name]
      if (Array.isArray(list)) return list
    }
  }
  return null
}

/** A field of the answer or of its `data`; the inner one counts. */
export function fieldIn<Answer>(answer: Answer, name: FieldIn<Answer>): unknown {
  return layersOf(answer).findLast(layer => layer[name] !== undefined)?.[name]
}

export function textIn<Answer>(answer: Answer, name: FieldIn<Answer>): string | undefined {
  const value = fieldIn(answer, name)
  return typeof value === "string" && value ? value : undefined
}

/** A finite number, also when it comes as text. */
export function numberIn<Answer>(answer: Answer, name: FieldIn<Answer>): number | undefined {
  const value = fieldIn(answer, name)
  if (typeof value !== "number" && !(typeof value === "string" && value.trim())) return undefined
  const number = Number(value)
  return Number.isFinite(number) ? number : undefined
}

/** Whether the server says that it still prepares the ontology and cannot answer yet. */
export function isNotReady(answer: unknown): boolean {
  return layersOf(answer).some(
    layer =>
      layer.hierarchyReady === false ||
      layer.status === 202 ||
      layer.success === false ||
      layer.warming === true,
  )
}

/** The status of a failed request; none when no answer came. */
export function failureStatus(error: unknown): unknown {
  return readField(error, "status") ?? readField(readField(error, "response"), "status")
}
