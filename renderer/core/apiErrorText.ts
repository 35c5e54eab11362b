import { readField, readText } from "./readField.ts"

/** Statuses for which the API client has words of its own; the server's then name ports and programs. */
const wordedByThePage: readonly unknown[] = [408, 502, 503, 504]

/** Errors of the browser's own, which are worded for developers. */
const technicalErrors = [TypeError, RangeError, ReferenceError, SyntaxError]

/** Why something failed, for the user: in the server's words, else in those that the page has for it. */
export function apiErrorText(error: unknown, fallback: string): string {
  const isTechnical = technicalErrors.some(type => error instanceof type)
  return serverReason(error) ?? (isTechnical ? undefined : readText(error, "message")) ?? fallback
}

/** The reason in the server's answer, when it gave one. */
export function serverReason(error: unknown): string | undefined {
  if (wordedByThePage.includes(readField(error, "status"))) return undefined
  const body = readField(error, "data")
  const reason = readField(body, "error") ?? readField(body, "message")
  return typeof reason === "string" && reason.trim() !== "" ? reason : undefined
}
