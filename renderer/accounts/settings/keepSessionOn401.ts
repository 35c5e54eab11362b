import { apiClient } from "../../core/apiClient.ts"
import { apiErrorText } from "../../core/apiErrorText.ts"
import { readField } from "../../core/readField.ts"

let running = 0
let savedHandler: (() => void) | undefined

/** Runs a request whose refusal must not sign the user out; several may run at once. */
export async function keepSessionOn401<Answer>(
  action: "change-password" | "delete-account",
  request: () => Promise<Answer>,
): Promise<Answer> {
  if (running === 0) savedHandler = apiClient.onUnauthorized
  running += 1
  apiClient.setUnauthorizedCallback(() =>
    console.log(`[SettingsModal] Suppressed 401 redirect during ${action}`),
  )
  try {
    return await request()
  } finally {
    running -= 1
    if (running === 0) apiClient.setUnauthorizedCallback(savedHandler)
  }
}

/** Why such a request failed. */
export function sessionFailureText(error: unknown, fallback: string): string {
  return readField(error, "status") === 401
    ? "Session expired. Please sign in again and retry."
    : apiErrorText(error, fallback)
}
