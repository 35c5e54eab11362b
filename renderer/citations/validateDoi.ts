/*
 * Turns a DOI and what is known of its work into a verdict, which `stateOf` reduces to a status
 * for display. Empty and malformed DOIs are answered on the spot; others go to the server, and the
 * promise itself is kept, so that equal questions asked at the same time share one request. A
 * failed request comes back as an invalid result instead of a rejection, which lets callers do
 * without a catch.
 */
import type { DoiValidationResult } from "../../protocol/routes/citations.ts"
import { ApiError } from "../core/ApiError.ts"
import { apiClient } from "../core/apiClient.ts"
import { readText } from "../core/readField.ts"
import { isValidDoi, normalizeDoi } from "./doi.ts"

type DoiCheck = DoiValidationResult & {
  /** Nobody could be asked, so that nothing is known of the DOI. */
  readonly isUnanswered?: true
}

interface DoiQuestion {
  readonly doi: string
  readonly title?: string | undefined
  readonly publicationTitle?: string | undefined
  readonly year?: string | undefined
}

export interface DoiCheckState {
  /** "warn" for a registered DOI of another work. */
  readonly status: "idle" | "checking" | "ok" | "warn" | "fail"
  readonly result?: DoiCheck
}

/** Equal questions share an answer, as long as it is the registry's. */
const doiValidationMemo = new Map<string, Promise<DoiCheck>>()

/**
 * DOIs ignore case, so `10.1000/ABC` and `10.1000/abc` share a key. The separator keeps
 * neighbouring fields apart: "ab" and "c" must not look like "a" and "bc".
 */
const doiMemoKey = ({ doi, title = "", publicationTitle = "", year = "" }: DoiQuestion): string =>
  [doi.toLowerCase(), title, publicationTitle, year].join("\u001F")

/** Asks the registry whether a DOI exists and is that of this work. Never fails. */
export function validateDoi(question: DoiQuestion): Promise<DoiCheck> {
  const doi = normalizeDoi(question.doi)
  if (doi === "") return Promise.resolve(invalidDoiResult("", "DOI is empty."))
  if (!isValidDoi(doi))
    return Promise.resolve(invalidDoiResult(doi, "DOI is not in the expected 10.xxxx/yyy form."))
  const key = doiMemoKey({ ...question, doi })
  const known = doiValidationMemo.get(key)
  if (known) return known
  // Blank fields are left out of the query instead of being sent empty.
  const given = (name: "title" | "publicationTitle" | "year") => {
    const value = question[name]?.trim()
    return value ? { [name]: value } : {}
  }
  const query = { doi, ...given("title"), ...given("publicationTitle"), ...given("year") }
  const answer = apiClient.request("GET /api/citations/validate-doi", { query }).then(
    (result): DoiCheck => ({
      ...result,
      valid: result.valid === true,
      relevant: result.relevant === true,
      normalizedDoi: result.normalizedDoi || doi,
    }),
    (error): DoiCheck => {
      // A failure must not stay as the answer: once it is removed, the next equal question asks
      // again.
      doiValidationMemo.delete(key)
      return { ...invalidDoiResult(doi, doiErrorText(error)), isUnanswered: true }
    },
  )
  doiValidationMemo.set(key, answer)
  return answer
}

export function invalidDoiResult(doi: string, error: string): DoiCheck {
  const normalizedDoi = normalizeDoi(doi)
  return { valid: false, relevant: false, ...(normalizedDoi && { normalizedDoi }), error }
}

export function doiErrorText(error: unknown): string {
  if (error instanceof ApiError) {
    // The server's own words come first, then a fixed text for a gateway's 502 or 504, then the
    // error's message.
    const told = readText(error.data, "error")
    if (told) return told
    if (error.status === 502 || error.status === 504)
      return "DOI resolver is temporarily unavailable. Try again in a moment."
  }
  return readText(error, "message") ?? "Unable to validate DOI right now."
}

export function stateOf(result: DoiCheck): DoiCheckState {
  // `relevant` counts only for a valid DOI: valid but not relevant gives "warn", while not valid
  // gives "fail" whatever `relevant` says.
  return { status: !result.valid ? "fail" : result.relevant ? "ok" : "warn", result }
}
