/*
 * Runs callProvider against a fake model for each provider and checks what users would read, what
 * is retried and what is sent. The wording of a question steers the fake, so "no credit" or "break
 * off" brings about that very trouble. Two shared records back the checks: the fake's requests,
 * and the pauses noted by a mocked delay. The helpers build a first conversation, ask once and
 * boil the outcome down to a turn, a text or a failure.
 */
import { afterEach, beforeEach, expect, test, vi } from "vitest"
import type { AssistantProviderId } from "../../protocol/routes/assistant.ts"
import { readField } from "../core/readField.ts"
import { storeAssistantKey } from "./keyStore.ts"
import { callProvider } from "./providerCall.ts"
import type { ProviderConversation, ProviderError } from "./providers/Provider.ts"
import { ASSISTANT_PROVIDERS, assistantProviderIds } from "./providers/providers.ts"
import { saveAssistantProvider } from "./settings.ts"
import { chooseProvider, fakeModelForTests } from "./testModel.ts"
import { toolsIn } from "./tools.ts"

const fake = fakeModelForTests()
const waits: number[] = []
// Vitest moves this call above the imports. That works because `waits` is touched only when delay
// is called, long after it has been set up. Pauses are noted, not waited for.
vi.mock("../core/delay.ts", () => ({ delay: async (time: number) => void waits.push(time) }))

// Empties the array in place, since the mocked delay keeps pushing to this same one.
beforeEach(() => void waits.splice(0))
afterEach(() => storeAssistantKey(""))

/**
 * A first question without any earlier messages: the empty list is the history.
 */
function conversationWith(provider: AssistantProviderId, question: string): ProviderConversation {
  const nativeMessages = ASSISTANT_PROVIDERS[provider].begin("Be brief.", [], question)
  return { provider, systemPrompt: "Be brief.", nativeMessages }
}

/**
 * Hands a failure back as the result instead of throwing it, so that a test can compare it.
 * Leaving out onText is how a test asks without streaming.
 */
async function askModel(conversation: ProviderConversation, isStreamed = true) {
  const drafts: string[] = []
  const retries: number[] = []
  const result = await callProvider(conversation, {
    tools: toolsIn({ plugins: [] }),
    signal: new AbortController().signal,
    onRetry: status => retries.push(status),
    ...(isStreamed && { onText: text => drafts.push(text) }),
  }).catch((error: Error) => error)
  return { result, drafts, retries }
}

/**
 * For tests that need a turn: a failure is thrown with its own message, instead of showing up
 * later as a missing property.
 */
async function turnOf(conversation: ProviderConversation, isStreamed = true) {
  const { result } = await askModel(conversation, isStreamed)
  if (result instanceof Error) throw result
  return result
}

/**
 * Three providers, each streamed and not, make six cases.
 */
const everyWay = assistantProviderIds.flatMap(provider => [
  { provider, isStreamed: true },
  { provider, isStreamed: false },
])

test.each(everyWay)(
  "$provider reads what a tool has found and answers (streamed: $isStreamed)",
  async way => {
    const { provider, isStreamed } = way
    await chooseProvider(provider)
    const first = await turnOf(conversationWith(provider, "explain ex:Wine"), isStreamed)
    // Any other kind of turn gives an empty list, so the comparison below fails and shows that no
    // call came.
    const calls = first.turn.kind === "tool_calls" ? first.turn.calls : []
    expect(calls).toMatchObject([
      {
        name: "read_context",
        args: { targets: [{ type: "statement", value: "ex:Wine" }], kind: "definitions" },
      },
    ])
    // Each result keeps all fields of its call, so whatever the provider uses to match the two
    // goes back with it.
    const results = calls.map(call => ({
      ...call,
      result: { items: [{ text: "ex:Wine a owl:Class ." }] },
      isError: false,
      provenance: { tool: call.name },
    }))
    // `first` is advanced a second time below with other results, so advancing must leave the
    // first turn fit for reuse.
    const conversation = first.advance(results)
    const { drafts, result } = await askModel(conversation, isStreamed)
    expect(result).toMatchObject({
      turn: { kind: "answer", text: expect.stringContaining("ex:Wine a owl:Class .") },
    })
    // The last draft must equal the whole answer, which means that onText gets the text so far and
    // not just the newest piece. Without streaming there are no drafts, and at(-1) gives
    // undefined.
    expect(drafts.at(-1)).toBe(isStreamed ? "turn" in result && result.turn.text : undefined)
    // The same figures are expected of every provider, streamed or not, so their different reports
    // must end in one shape.
    expect(result).toMatchObject({
      usage: { provider, inputTokens: 1200, outputTokens: 80, cacheReadTokens: 1000 },
    })

    // The same calls, now as failures. Finding "gone" in the answer shows that the model gets to
    // read why a tool failed.
    const { results: refused } = { results: results.map(one => ({ ...one, result: "gone", isError: true })) }
    const afterFailure = await turnOf(first.advance(refused), isStreamed)
    expect(afterFailure.turn.text).toContain("gone")
  },
)

/** What comes of a question: the answer's text, or the failure with the time to wait. */
async function endOf(provider: AssistantProviderId, question: string) {
  // Streams, as that is askModel's default. An answer comes back as a string and a failure as a
  // pair, so the expectations below also tell the two apart.
  const { result } = await askModel(conversationWith(provider, question))
  if ("turn" in result) return result.turn.text
  return [result.message, (result as ProviderError).retryAfterSeconds]
}

/**
 * Expected after the "old key" refusals only; the test adds it, so the table leaves it out.
 */
const changeKey = ' Choose "Change key" in the model picker below.'
const inOtherWords = "Ask in other words."
/**
 * Starts in mid-sentence, because the test puts the provider's name and "'s" before it.
 */
const cutOff = "response was cut off (hit the token limit) before it finished. Try a narrower request."

/** By question: what users read, for each provider. */
const refusals: readonly (readonly [string, Readonly<Record<AssistantProviderId, string>>, object?])[] = [
  [
    "no credit",
    {
      openai: "You exceeded your current quota, please check your plan and billing details.",
      claude:
        "Claude refused this question: Your credit balance is too low to access the Anthropic API. Please go to Plans & Billing to upgrade or purchase credits.",
      gemini:
        "Gemini refused this question: Gemini API free tier is not available in your country. Please enable billing on your project in Google AI Studio.",
    },
  ],
  [
    "too long",
    {
      openai:
        "OpenAI refused this question: This model's maximum context length is 8192 tokens. However, you requested 12114 tokens (3922 in the messages, 8192 in the completion). Please reduce the length of the messages or completion.",
      claude: "Claude refused this question: prompt is too long: 208310 tokens > 200000 maximum.",
      gemini:
        "Gemini refused this question: The input token count (1200034) exceeds the maximum number of tokens allowed (1048576).",
    },
  ],
  [
    "not here",
    {
      openai: "OpenAI refused this question: Country, region, or territory not supported.",
      claude: "Claude refused this question: Request not allowed.",
      gemini: "Gemini refused this question: User location is not supported for the API use.",
    },
  ],
  [
    "old key",
    {
      openai: "Invalid or unauthorized API key for OpenAI: Your API key has expired.",
      claude: "Invalid or unauthorized API key for Claude: invalid x-api-key.",
      gemini: "Invalid or unauthorized API key for Gemini: API key expired.",
    },
  ],
  [
    "limit",
    {
      openai:
        "Rate limit reached for gpt-4.1 in organization org-7d1f on tokens per min (TPM): Limit 30000, Used 28342, Requested 5679. Try again in about 9s.",
      claude:
        "Rate limit reached: This request would exceed the rate limit for your organization (7d1f) of 30,000 input tokens per minute.",
      gemini:
        "Rate limit reached: You exceeded your current quota, please check your plan and billing details for gemini-2.5-flash. Try again in about 24s.",
    },
    { openai: 9, claude: 37, gemini: 24 },
  ],
  [
    "lasting limit",
    {
      openai:
        "Request too large for gpt-4.1 in organization org-7d1f on tokens per min (TPM): Limit 30000, Requested 36012.",
      claude: "Claude refused this question: Request exceeds the maximum size.",
      gemini:
        "Gemini refused this question: The input token count (1200034) exceeds the maximum number of tokens allowed (1048576).",
    },
  ],
]

// Goes through the whole table for one provider, then through an overload and a wrong key. The
// order matters for the pauses, which are compared once for all questions up to that point.
test.each(assistantProviderIds)("%s: users read why it refuses, and how long to wait", async provider => {
  await chooseProvider(provider)
  for (const [question, texts, waits] of refusals) {
    // If the question were answered after all, this would take the first two letters of the
    // string, and the next line would fail.
    const [text, seconds] = (await endOf(provider, question)) ?? []
    expect(text).toBe(texts[provider] + (question === "old key" ? changeKey : ""))
    // Here `waits` is the third member of the row, not the list of pauses. Rows without it expect
    // undefined. Claude's 37 seconds appear in no text, so the number is checked apart from the
    // message.
    expect(seconds).toBe(readField(waits, provider))
  }
  expect(await endOf(provider, "busy")).toEqual([
    `${ASSISTANT_PROVIDERS[provider].name} is temporarily overloaded. Try again shortly.`,
    undefined,
  ])
  // Outside the loop this is the list of pauses again. It holds just the two of "busy", so no
  // refusal above, not even "limit", was followed by a pause.
  expect(waits).toEqual([1000, 2000])
  storeAssistantKey("wrong-key", provider)
  // String joins the pair with a comma and turns undefined into nothing. The pattern allows no
  // asterisk up to the end, so a message that repeats a key masked with asterisks would fail.
  expect(String(await endOf(provider, "hello"))).toMatch(/^Invalid or unauthorized API key for [^*]*$/)
})

/**
 * Each pair holds the provider's own word for an early end and the sentence that users read for
 * it.
 */
const ends: Readonly<Record<AssistantProviderId, readonly (readonly [string, string])[]>> = {
  openai: [["content_filter", `OpenAI ended its answer early (content filter). ${inOtherWords}`]],
  claude: [
    ["refusal", `Claude declined to answer this. ${inOtherWords}`],
    [
      "model_context_window_exceeded",
      "Claude can read no more of this conversation, and ended its answer early. Clear the chat, then ask again.",
    ],
  ],
  gemini: [
    ["SAFETY", `Gemini ended its answer early (safety). ${inOtherWords}`],
    ["PROHIBITED_CONTENT", `Gemini ended its answer early (prohibited content). ${inOtherWords}`],
  ],
}

test.each(assistantProviderIds)("%s: half an answer is kept, and says that it is half", async provider => {
  await chooseProvider(provider)
  const { name } = ASSISTANT_PROVIDERS[provider]
  for (const [end, reason] of ends[provider]) {
    // What had been written stays, and the reason follows in italics after a blank line.
    expect(await endOf(provider, `begin, then ${end}`)).toBe(`This answer begins well.\n\n*${reason}*`)
    // With nothing written there is no half to keep, so the reason comes as a failure, without a
    // time to wait.
    expect(await endOf(provider, `stop for ${end}`)).toEqual([reason, undefined])
  }
  expect(await endOf(provider, "cut off")).toBe(`This answer is longer than\n\n*${name}'s ${cutOff}*`)
  const lost = `The connection to ${name} broke off before its answer was complete. Ask again.`
  expect(await endOf(provider, "break off")).toMatch(/^This answer ends/)
  expect(await endOf(provider, "break off")).toContain(`\n\n*${lost}*`)
  // The s flag lets the dot match line breaks as well. The first asterisk must open the closing
  // remark, so the kept text itself has none.
  expect(await endOf(provider, "fail within")).toMatch(/^This answer ends[^*]*\n\n\*.*Ask again\.\*$/s)
  // Half a call runs nothing. Gemini sends its calls whole.
  if (provider !== "gemini") expect(await endOf(provider, "break off a call")).toEqual([lost, undefined])
  else
    expect(await endOf(provider, "blocked")).toEqual([
      `Gemini does not read this question (prohibited content). ${inOtherWords}`,
      undefined,
    ])
})

test.each(assistantProviderIds)("%s: what passes is tried again once, and nobody sees it", async provider => {
  await chooseProvider(provider)
  for (const trouble of ["say nothing", "bad arguments", "fail within"]) {
    // The trouble comes once and the second try succeeds. The exact comparison shows that nothing
    // of the first try is left in the answer, not even the half from "fail within".
    expect(await endOf(provider, `${trouble} at first`)).toBe("Now it went well.")
    const before = fake.requests.length
    expect(String(await endOf(provider, trouble))).toContain("Ask again.")
    // When the trouble lasts, two requests are made and no third: one for the question and one
    // more try.
    expect(fake.requests).toHaveLength(before + 2)
  }
})

test("a key goes to its own provider only, also when the user changes the provider during a question", async () => {
  await chooseProvider("claude")
  const conversation = conversationWith("claude", "hello")
  // Changed after the conversation was made. The conversation names its own provider, so the
  // question must still reach Claude with Claude's key.
  saveAssistantProvider("openai")
  expect((await askModel(conversation)).result).toMatchObject({ turn: { kind: "answer" } })
  const { result } = await askModel(conversationWith("openai", "hello"))
  expect(result).toMatchObject({ name: "MissingApiKeyError" })
  // The keys in this test begin with the name of their provider, so a key sent to another one
  // would turn up in this list.
  expect(fake.requests.filter(({ provider, key }) => !key.startsWith(provider))).toEqual([])
})

// The last column lists the field's value in each request, over both questions. [8192, 4096, 4096]
// reads: refused, repeated with 4096, and sent with 4096 at once for the second question.
// Undefined means that the field was left out. The two entries for gpt-4 mean that its first
// request was already accepted.
test.each<[AssistantProviderId, string, string, readonly unknown[]]>([
  ["openai", "gpt-next", "max_tokens", [8192, undefined, undefined]],
  ["openai", "gpt-closed", "stream", [true, undefined, undefined]],
  ["openai", "gpt-short", "max_tokens", [8192, 4096, 4096]],
  ["claude", "claude-short", "max_tokens", [8192, 4096, 4096]],
  // It can read no more than 8,192 tokens, its answer included.
  ["openai", "gpt-4", "max_tokens", [4096, 4096]],
])("%s: what %s refuses is asked for once only", async (provider, model, field, sent) => {
  await chooseProvider(provider, model)
  for (const question of ["one", "two"])
    expect(await endOf(provider, question)).toContain(`You said: **${question}**`)
  // flatMap drops requests that don't carry messages, but keeps an undefined field as an entry,
  // since it comes wrapped in a list. Every recorded request is looked at, so the record must hold
  // none from earlier tests.
  expect(
    fake.requests.flatMap(({ path, body }) =>
      path.endsWith("s") && body && "messages" in Object(body) ? [readField(body, field)] : [],
    ),
  ).toEqual(sent)
})

test("a text without a word does not go back to Claude", async () => {
  await chooseProvider("claude")
  const { turn, advance } = await turnOf(conversationWith("claude", "explain ex:Wine"))
  const calls = turn.kind === "tool_calls" ? turn.calls : []
  const next = advance(calls.map(call => ({ ...call, result: "found", isError: false })))
  // turnOf throws on a failure, so a conversation that is refused on its way back fails the test
  // before the kind is compared.
  expect((await turnOf(next)).turn.kind).toBe("answer")
})
