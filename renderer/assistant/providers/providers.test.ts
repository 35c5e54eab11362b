/*
 * Checks what the three providers must keep to in translating: thoughts stay hidden but go back,
 * cut-off calls are told as such, unknown fields survive, and models are offered in a useful
 * order. Most tests feed hand-made events or answers through join, parseProviderTurn and
 * withResults, without a network. The last two turn to the settings, where the cached model list
 * and the token budget live in localStorage.
 */
import { expect, test } from "vitest"
import {
  cacheModels,
  getAssistantModel,
  getCachedModels,
  saveAssistantModel,
  saveAssistantProvider,
  sessionTokenBudget,
} from "../settings.ts"
import { claude } from "./claude.ts"
import { gemini } from "./gemini.ts"
import { openai } from "./openai.ts"
import type { ToolCallResult } from "./Provider.ts"

/**
 * One result serves several tests, which look only at the first message of withResults, the
 * model's own.
 */
const results: readonly ToolCallResult[] = [{ toolCallId: "1", name: "t", result: "found", isError: false }]
const begun = (nativeMessages: ReturnType<typeof claude.begin>) => ({
  provider: "claude" as const,
  systemPrompt: "Be brief.",
  nativeMessages,
})

test("what a model only thinks is kept for it, and never shown", () => {
  const parts = [
    { text: "Hm, secret.", thought: true, thoughtSignature: "x" },
    { text: "See" },
    { functionCall: { name: "t", args: {} }, other: 1 },
  ]
  // Each part comes in an event of its own, so join has to put them together again.
  const events = parts.map(part => ({ candidates: [{ content: { parts: [part] }, finishReason: "STOP" }] }))
  expect(events.map(gemini.textIn).join("")).toBe("See")
  const answer = gemini.join(events)
  expect(gemini.parseProviderTurn(answer)).toMatchObject({ text: "See" })
  // Equality of all parts shows that join neither merged the thought with the text nor dropped the
  // signature or the unknown field.
  expect(gemini.withResults(answer, results)[0]).toEqual({ role: "model", parts })
  // Without the call the turn is an answer, and the missing finish reason does not make it an
  // early end.
  expect(gemini.parseProviderTurn({ candidates: [{ content: { parts: parts.slice(0, 2) } }] })).toEqual({
    kind: "answer",
    text: "See",
  })
})

test("a call that is cut off at the token limit says so", () => {
  // Broken off inside a key, so parsing it would fail; the error must name the token limit
  // instead.
  const half = '{"groups":[{"ti'
  const asked = { id: "1", function: { name: "t", arguments: half } }
  const ofOpenai = openai.join([
    { choices: [{ delta: { tool_calls: [{ index: 0, ...asked }] } }] },
    { choices: [{ delta: {}, finish_reason: "length" }] },
  ])
  expect(() => openai.parseProviderTurn(ofOpenai)).toThrow("hit the token limit")
  const ofClaude = claude.join([
    {
      type: "content_block_start",
      index: 0,
      content_block: { type: "tool_use", id: "1", name: "t", input: {} },
    },
    { type: "content_block_delta", index: 0, delta: { type: "input_json_delta", partial_json: half } },
    { type: "content_block_stop", index: 0 },
    { type: "message_delta", delta: { stop_reason: "max_tokens" } },
  ])
  expect(() => claude.parseProviderTurn(ofClaude)).toThrow("hit the token limit")
})

test("what a provider has sent goes back to it as it was, with fields that we do not know", () => {
  // The call has no function and has a field of its own, so a message rebuilt from known fields
  // would differ.
  const message = { role: "assistant", content: null, tool_calls: [{ id: "1", x: 1 }], refusal: null }
  expect(openai.withResults({ choices: [{ message }] }, results)[0]).toEqual(message)
  const content = [
    { type: "thinking", thinking: "Hm", signature: "x" },
    { type: "tool_use", id: "1", caller: {} },
  ]
  expect(claude.withResults({ content }, results)[0]).toEqual({ role: "assistant", content })
})

test("Claude keeps three parts of a request for the next one; the conversation itself has no marks", () => {
  const tools = ["a", "b"].map(name => ({ name, description: "", parameters: {} }))
  const answer = { content: [{ type: "tool_use", id: "1", name: "a", input: {} }] }
  const conversation = begun([...claude.begin("", [], "Why?"), ...claude.withResults(answer, results)])
  const body = JSON.stringify(claude.buildProviderRequest(conversation, "m", tools, 512))
  expect(body.match(/cache_control/g)).toHaveLength(3)
  // Marks left in the conversation would pile up with each further request, so they may stand in
  // the request body only.
  expect(JSON.stringify(conversation)).not.toContain("cache_control")
})

test("models that write texts are offered, small ones last, OpenAI's newest first; Gemini's cheaper ones come before its large ones", () => {
  const ids = (models: readonly { readonly id: string }[]) => models.map(({ id }) => id)
  const named = (names: string) =>
    names
      .split(" ")
      .map(name => ({ name: `models/${name}`, supportedGenerationMethods: ["generateContent"] }))
  // The embedding model is dropped, the plain flash model leads, and gemma comes last although it
  // is not the only small one.
  expect(
    ids(
      gemini.models({
        models: named(
          "gemini-2.5-flash-lite gemini-2.5-pro gemma-3-small gemini-2.5-flash gemini-embedding-1",
        ),
      }),
    ),
  ).toEqual(["gemini-2.5-flash", "gemini-2.5-pro", "gemini-2.5-flash-lite", "gemma-3-small"])
  // By the time when they were made.
  const data = "gpt-4 gpt-5-mini gpt-5 gpt-4o-realtime o3 gpt-image-1 gpt-5-codex gpt-5-pro-2025-10-06"
    .split(" ")
    .map((id, created) => ({ id, created }))
  // The index serves as time of creation, so gpt-5 (2) is newest, then gpt-5-mini (1) and gpt-4
  // (0); being small moves the mini to the end. o3 lacks the gpt- prefix, and the rest match the
  // excluded names.
  expect(ids(openai.models({ data }))).toEqual(["gpt-5", "gpt-4", "gpt-5-mini"])
})

test("a list of models counts for twelve hours, and for its own provider", () => {
  const models = [{ id: "claude-x", label: "X" }]
  cacheModels("claude", models)
  saveAssistantModel("claude-x")
  // The saved model does not show until its provider is the chosen one.
  expect(getAssistantModel()).toBe("")
  saveAssistantProvider("claude")
  expect(getAssistantModel()).toBe("claude-x")
  const age = (milliseconds: number) =>
    localStorage.setItem(
      "kelvarin_llm_models_cache",
      JSON.stringify({ claude: { fetchedAt: Date.now() - milliseconds, models } }),
    )
  // At exactly twelve hours the list is already too old.
  age(12 * 60 * 60 * 1000)
  expect(getCachedModels("claude")).toEqual([])
  // Five seconds short of the limit leave room for the time that the test itself takes.
  age(12 * 60 * 60 * 1000 - 5000)
  expect(getCachedModels("claude")).toEqual(models)
})

// Saving rounds to a whole number and caps at 50,000, so 3000.5 becomes 3001 and 90,000 becomes
// 50,000.
test.each([
  [1999.6, 2000],
  [90_000, 50_000],
  [3000.5, 3001],
])("a budget of %s is stored as %i", (typed, stored) => {
  expect(sessionTokenBudget.save(typed)).toBe(stored)
  expect(sessionTokenBudget.get()).toBe(stored)
  // Written past save, so nothing has rounded or capped it. Reading does not mend such a value but
  // falls back to 8000.
  localStorage.setItem("kelvarin_llm_session_token_budget", "60000.5")
  expect(sessionTokenBudget.get()).toBe(8000)
})
