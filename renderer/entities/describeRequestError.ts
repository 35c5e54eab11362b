/*
 * Turns whatever a request threw into a sentence for the user. An ApiError is judged by status and
 * code first and by its message last; other errors have just their message to go by.
 */
import { ApiError } from "../core/apiClient.ts"

const fallback = "Something went wrong. Please try again."
const transportTrouble = /network|timeout|cors/i

/** What a notice about a failed request says; the context tells what the request was for. */
export function describeRequestError(error: unknown, context?: string): string {
  const text = error instanceof ApiError ? describeAnswer(error) : describeFailure(error)
  return context ? `${context}: ${text}` : text
}

export function isTimeOut({ status, code }: ApiError): boolean {
  return status === 408 || status === 504 || code === "TIMEOUT" || code === "ECONNABORTED"
}

function describeAnswer(error: ApiError): string {
  const { status, code, message } = error
  // Comes before the check for time-outs, so 504 gets this text although isTimeOut accepts it too;
  // 408 and the two codes reach the next one.
  if (status === 502 || status === 503 || status === 504) {
    return "The server is busy or this request took too long. Wait a moment and try again."
  }
  if (isTimeOut(error)) {
    return "This query is taking longer than expected on a large ontology. Try again in a few seconds."
  }
  if (status === 0 || code === "ERR_NETWORK") {
    return "Network connection lost. Check your connection and retry."
  }
  return message || fallback
}

function describeFailure(error: unknown): string {
  const message = error instanceof Error ? error.message : ""
  if (!message) return fallback
  // Capitals do not matter: "Network Error" is replaced by the general sentence, while other
  // messages are shown as they are.
  return transportTrouble.test(message) ? "Request timed out or the server is busy. Please retry." : message
}
