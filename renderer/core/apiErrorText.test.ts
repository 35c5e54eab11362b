/*
 * Checks the order in which `apiErrorText` looks for words to show: the server's reason, then the
 * error's own message, then the caller's fallback.
 */
import { expect, test } from "vitest"
import { ApiError } from "./ApiError.ts"
import { apiErrorText } from "./apiErrorText.ts"

const busy = "The server is busy."

// The blank `error` still hides the `message` beside it, since `??` passes over only null and
// undefined, so the fallback appears.
test.each([
  ["the server's reason", new ApiError("x", 400, { error: "IRI in use", message: "y" }), "IRI in use"],
  ["a blank reason", { data: { error: "  ", message: "x" } }, "fallback"],
  ["a server out of reach", new ApiError("Cannot reach the server."), "Cannot reach the server."],
  ["a proxy's reason", new ApiError(busy, 502, { error: "connect ECONNREFUSED 127.0.0.1:18083" }), busy],
  [
    "a refusal by the page",
    new Error("This project requires Draft Mode."),
    "This project requires Draft Mode.",
  ],
  ["a fault of the page", new TypeError("x is undefined"), "fallback"],
  ["nothing", undefined, "fallback"],
])("%s", (_what, error, text) => expect(apiErrorText(error, "fallback")).toBe(text))
