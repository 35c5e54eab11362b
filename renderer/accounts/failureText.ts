import { readField } from "../core/readField.ts"

/** Why an action failed, as the server says it, else as the error itself does. */
export function failureText(failure: unknown, fallback: string): string {
  return serverReason(failure) ?? text(readField(failure, "message")) ?? fallback
}

/** The reason in the server's answer, when it gave one. */
export function serverReason(failure: unknown): string | undefined {
  const body = readField(failure, "data")
  return text(readField(body, "error")) ?? text(readField(body, "message"))
}

function text(value: unknown): string | undefined {
  return typeof value === "string" && value !== "" ? value : undefined
}
