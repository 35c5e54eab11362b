import { ApiError } from "../core/apiClient.ts"

interface AnswerTexts {
  readonly error?: unknown
  readonly message?: unknown
}

/** Why a request failed, in the server's words or in those that the page has for it. */
export function apiErrorMessage(error: unknown, fallback: string): string {
  if (typeof error !== "object" || error === null) return fallback
  const { data, response }: { data?: AnswerTexts | null; response?: { data?: AnswerTexts | null } } = error
  const text = data?.error ?? data?.message ?? response?.data?.error ?? response?.data?.message
  if (typeof text === "string" && text.trim()) return text
  // Only these are worded for users; any other error may hold a technical text.
  const isForUsers = error instanceof ApiError || (error instanceof Error && "reason" in error)
  return (isForUsers && error.message) || fallback
}
