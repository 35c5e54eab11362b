/*
 * Checks what keeps a conversation within a model's limits: older turns become a note, older tool
 * results are left out, and the window and tokens are estimated. The tool rounds are built with
 * each provider's own functions, so every message format is covered without a network. The last
 * test is apart from these and feeds an event stream in small pieces.
 */
import { expect, test } from "vitest"
import { compactHistory, compactToolRounds, contextBudget, estimateTokens } from "./compaction.ts"
import { readEventStream, type StreamEvent } from "./eventStream.ts"
import type { NativeMessage, ProviderConversation } from "./providers/Provider.ts"
import { ASSISTANT_PROVIDERS, assistantProviderIds } from "./providers/providers.ts"

/**
 * One turn for each letter, "u" for the user. Its 257 characters are enough to be cut in the note.
 */
const turns = (roles: string) =>
  [...roles].map((role, index) => ({
    role: role === "u" ? ("user" as const) : ("assistant" as const),
    text: `turn ${index}\n${"x".repeat(250)}`,
  }))

test("six turns are sent whole; older ones become a note, and the two sides still take turns", () => {
  const six = turns("uauaua")
  // The same array, not a copy.
  expect(compactHistory(six)).toBe(six)
  expect(
    compactHistory(turns("uauauau"))
      .map(({ role }) => role[0])
      .join(""),
  ).toBe("uauauau")
  // The six turns kept begin with the user here, so an "Understood." goes between them and the
  // note: 1 + 1 + 6 = 8. Of seven turns, the six kept begin with the assistant, and the note alone
  // suffices.
  const eight = compactHistory(turns("uauauaua"))
  expect(eight.map(({ role }) => role[0]).join("")).toBe("uauauaua")
  // "turn 0", a space for the line break and 193 x make 200 characters.
  expect(eight[0]!.text).toMatch(
    /^\[Earlier conversation, compacted\..*\]\nUser: turn 0 x{193}\.\.\.\nAssistant: turn 1/,
  )
  expect(eight[1]!.text).toMatch(/^Understood\./)
})

test.each(assistantProviderIds)("%s: only old results of tools are left out, and only once", provider => {
  const { begin, withResults } = ASSISTANT_PROVIDERS[provider]
  // The same call in three formats, so one answer serves all providers.
  const answer = {
    choices: [
      { message: { role: "assistant", tool_calls: [{ id: "1", function: { name: "read_context" } }] } },
    ],
    content: [{ type: "tool_use", id: "1", name: "read_context", input: {} }],
    candidates: [{ content: { parts: [{ functionCall: { name: "read_context" } }] } }],
  }
  const round = (text: string): readonly NativeMessage[] =>
    withResults(answer, [{ toolCallId: "1", name: "read_context", result: { text }, isError: false }])
  const start: ProviderConversation["nativeMessages"] = begin("", [], "question")
  const two = [...start, ...round("first"), ...round("second")]
  // Two rounds stay whole; the third makes the first give way.
  expect(compactToolRounds(provider, two).compactedRounds).toBe(0)
  const three = compactToolRounds(provider, [...two, ...round("third")])
  expect(three.compactedRounds).toBe(1)
  const text = JSON.stringify(three.messages)
  expect(["first", "second", "third"].map(result => text.includes(result))).toEqual([false, true, true])
  expect(text).toContain("re-run the tool if you need this again")
  // Backslashes are removed because a result may be JSON within a string, its quotes escaped.
  expect(text.replaceAll("\\", "")).toContain('"tool":"read_context"')
  expect(compactToolRounds(provider, three.messages, 2).messages).toEqual(three.messages)
})

test.each([
  ["gemini", "models/gemini-1.5-pro", 1_000_000],
  ["gemini", "gemini-1.50", 128_000],
  ["openai", "o3-mini", 200_000],
  ["claude", "another", 200_000],
] as const)("%s's %s reads %i tokens", (provider, model, window) => {
  expect(contextBudget(provider, model, 8192).contextWindow).toBe(window)
  // The third argument exceeds every window in the table, and the limit stops at 0 instead of
  // going below.
  expect(contextBudget(provider, model, 2_000_000).inputLimit).toBe(0)
})

// This fits 3.5 characters to a token, rounded up: 8 / 3.5 is about 2.3, so 3.
test("seven characters are two tokens", () => expect([7, 8].map(estimateTokens)).toEqual([2, 3]))

test("a stream is read whole wherever its chunks are cut", async () => {
  const text =
    'event: message\r\ndata: {"text":"größer"}\r\n\r\n: a remark\n\ndata: one\ndata: two\n\ndata: last'
  const bytes = new TextEncoder().encode(text)
  // Small sizes also cut through the two-byte letters and between "\r" and "\n".
  for (let size = 1; size < 9; size++) {
    const chunks = Array.from({ length: Math.ceil(bytes.length / size) }, (_, index) =>
      bytes.slice(index * size, (index + 1) * size),
    )
    const body = new ReadableStream<Uint8Array>({
      start(controller) {
        for (const chunk of chunks) controller.enqueue(chunk)
        controller.close()
      },
    })
    const events: StreamEvent[] = []
    await readEventStream(new Response(body), event => events.push(event))
    // The remark gives no event, two data lines are joined, and the last event counts without a
    // blank line after it.
    expect(events.map(({ data }) => data)).toEqual(['{"text":"größer"}', "one\ntwo", "last"])
  }
})
