import { readField } from "../core/readField.ts"

/** Why an action failed, as the server says it, else as the error itself does. */
export function failureText(failure: unknown, fallback: string): string {
  const body = readField(failure, "data")
  const texts = [readField(body, "error"), readField(body, "message"), readField(failure, "message")]
  return texts.find((text): text is string => typeof text === "string" && text !== "") ?? fallback
}
