/*
 * Checks how failures become words and buttons for the user, across the modules that share this
 * work: dead ends, failed applies, failed undos and condensed provider messages. Most cases are
 * tables that build a failure, pass it through the real functions and compare the outcome. One
 * test replaces fetch to watch how often a request is sent and with which key.
 */
import { afterEach, expect, test, vi } from "vitest"
import { classifyApplyFailure } from "./applyFailures.ts"
import { classifyDeadEnd, parseAssistantError } from "./failures.ts"
import { summaryLine } from "./proposals.ts"
import { undoErrorMessage } from "./proposalUndo.ts"
import { ProviderError } from "./providers/Provider.ts"
import { condenseQuotaMessage } from "./providers/refusals.ts"
import { AssistantApiError, postAssistantJson, toAssistantApiError } from "./serverRequests.ts"

// Repeated requests would wait between attempts; here the wait ends at once.
vi.mock("../core/delay.ts", () => ({ delay: async () => {} }))
afterEach(() => {
  delete window.desktopBridge
  vi.restoreAllMocks()
})

/**
 * Runs the same two steps in a row as the page's code: read the failure, then classify what was
 * read.
 */
const deadEndOf = (failure: unknown) => classifyDeadEnd(parseAssistantError(failure, "Fallback"))
/**
 * The answer's body is handed over apart, so the Response itself can be empty. The rows for 404
 * and 423 also depend on the code that toAssistantApiError settles on: deadEndCode has no case for
 * 404, and gives null for a code it does not know.
 */
const answer = (status: number, body: object = {}, headers = {}) =>
  toAssistantApiError(new Response(null, { status, headers }), body, true)

// Null in the last column stands for no dead end; otherwise the listed fields must match and
// others are ignored. Waits are rounded up, 7.2 to 8, and capped, 5000 to 3600.
test.each([
  ["another code wins over the status", answer(422, { errorCode: "BUDGET_EXHAUSTED" }), null],
  ["an unknown session", answer(404), { code: "SESSION_NOT_FOUND", action: { kind: "resubmit" } }],
  [
    "a lock",
    answer(423, { errorCode: "ANYTHING" }),
    { code: "PROJECT_RECOVERY_LOCKED", action: { kind: "recovery" } },
  ],
  [
    "a wait by its header",
    answer(429, {}, { "Retry-After": "7.2" }),
    { action: { kind: "retry-after", seconds: 8 } },
  ],
  ["a wait of hours", answer(429, { retryAfterSeconds: 5000 }), { action: { seconds: 3600 } }],
  [
    "a wait in a provider's words",
    new ProviderError("Rate limit reached: busy. Try again in about 24s."),
    { action: { seconds: 24 } },
  ],
  [
    "a wait without an end",
    new ProviderError("Rate limit reached. Try again shortly."),
    { action: { seconds: undefined } },
  ],
  ["a refused key", new ProviderError("Invalid or unauthorized API key for claude."), null],
  [
    "a draft that would do",
    answer(403, { viewOnly: true, draftAllowed: true }),
    { message: expect.stringMatching(/^In this project your changes go through a draft/) },
  ],
  ["an expired sign-in", answer(401), { action: { kind: "sign-in", label: "Sign in again" } }],
  ["what is no error", "thrown text", null],
])("%s", (_, failure, expected) => {
  // toMatchObject cannot compare with null, hence the two branches.
  if (expected) expect(deadEndOf(failure)).toMatchObject(expected)
  else expect(deadEndOf(failure)).toBeNull()
})

test("nobody signs in to the desktop application", () => {
  // An empty bridge is enough to pass for the desktop, where a 401 offers to ask again in place of
  // a sign-in.
  Object.assign(window, { desktopBridge: {} })
  expect(deadEndOf(answer(401))).toMatchObject({
    message: "The assistant can't reach this project.",
    action: { kind: "resubmit", label: "Ask again" },
  })
})

// The message of 81 characters gives way to a general reason, while the short one is shown without
// its full stop.
test.each([
  [new AssistantApiError("Gone.", 409, "CONFLICT"), "conflict", "the document changed since it was checked"],
  [
    new AssistantApiError("Unknown or unauthorized proposal", 422, "VALIDATION_FAILED"),
    "failed",
    "the proposal expired",
  ],
  [new AssistantApiError("Locked", 423, undefined), "pending", "the project is locked for recovery"],
  [new Error("x".repeat(81)), "pending", "unexpected error"],
  [new Error("No room left."), "pending", "No room left"],
])("an apply that fails with %s leaves its group %s", (error, decision, reason) => {
  expect(classifyApplyFailure(error)).toMatchObject({ decision, reason })
})

test("a request with a key is sent again with the same key; another one is not", async () => {
  const keys: (string | null)[] = []
  const respond = (...statuses: number[]) =>
    vi.spyOn(globalThis, "fetch").mockImplementation(async (_url, options) => {
      // Null is recorded for a request without a key, so the length of the list counts the
      // attempts.
      keys.push(new Headers(options?.headers).get("Idempotency-Key"))
      // The body is built before shift() takes a status off the list, so both speak of the same
      // attempt. The last status stays and answers whatever follows.
      return Response.json(
        { ok: statuses[0] === 200 },
        { status: statuses.length > 1 ? statuses.shift()! : statuses[0]! },
      )
    })
  const send = (idempotencyKey?: string) =>
    postAssistantJson(
      "POST /api/v1/code-assistant/sessions/{sessionId}/propose",
      { params: { sessionId: "s" }, body: { groups: [] } },
      idempotencyKey ? { idempotencyKey } : {},
    )
  respond(503, 502, 200)
  await send("k")
  expect(keys).toEqual(["k", "k", "k"])
  respond(503)
  await expect(send()).rejects.toMatchObject({ status: 503 })
  // Three attempts from before and a single new one: without a key, the 503 is final.
  expect(keys).toHaveLength(4)
})

// Two edits skipped for the same reason are counted as 2, but the reason is said once.
test.each([
  [409, ["Others use it", "Others use it"], "Nothing can be undone. 2 skipped: Others use it."],
  [200, [], "Nothing can be undone."],
  [404, [], "This edit is no longer in history."],
  [undefined, [], "Couldn't undo this edit. Try again."],
])("an undo that ends with %s says why", (status, reasons, text) => {
  expect(undoErrorMessage({ status, skipped: reasons.map(reason => ({ reason })) }, "UNDO")).toBe(text)
})

// The model comes from the limit line and the wait from the last one, with 23.4 rounded up to 24.
test("long texts are told by what matters in them", () => {
  const quota = `You exceeded your current quota. ${"See the plans. ".repeat(20)}\n* Limit: 0, model: gemini-2.5-pro\nPlease retry in 23.4s.`
  expect(condenseQuotaMessage(quota)).toBe(
    "You exceeded your current quota for gemini-2.5-pro. Try again in about 24s.",
  )
  expect(summaryLine("\n## **Adds**  a `Wine`\n\nMore")).toBe("Adds a Wine")
  expect(summaryLine("y".repeat(300))).toHaveLength(200)
})
