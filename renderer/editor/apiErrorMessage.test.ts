/*
 * Checks which text of a failed request reaches the user, and when the fallback has to step in. A
 * blank server text leads to the fallback even though a usable message stands beside it.
 */
import { expect, test } from "vitest"
import { ApiError } from "../core/apiClient.ts"
import { apiErrorMessage } from "./apiErrorMessage.ts"

/**
 * A plain Error whose "reason" property alone marks its message as fit for users; the TypeError
 * below has none and is hidden.
 */
const refusal = Object.assign(new Error("This project requires Draft Mode."), { reason: "draftRequired" })

test.each([
  ["the server's text", { data: { error: "IRI in use", message: "x" } }, "IRI in use"],
  ["a nested answer", { response: { data: { message: "Too long" } } }, "Too long"],
  ["a blank text", { data: { error: "  ", message: "x" } }, "fallback"],
  [
    "a network failure",
    new ApiError("Cannot reach the server.", undefined, null),
    "Cannot reach the server.",
  ],
  ["a refusal", refusal, "This project requires Draft Mode."],
  ["a fault of the page", new TypeError("x is undefined"), "fallback"],
  ["nothing", undefined, "fallback"],
])("%s", (_, error, text) => {
  expect(apiErrorMessage(error, "fallback")).toBe(text)
})
