import { afterEach, beforeEach, expect, test, vi } from "vitest"
import type { AssistantProviderId } from "../../protocol/routes/assistant.ts"
import { storeAssistantKey } from "./keyStore.ts"
import { callProvider } from "./providerCall.ts"
import type { ProviderConversation } from "./providers/Provider.ts"
import { ASSISTANT_PROVIDERS, assistantProviderIds } from "./providers/providers.ts"
import { saveAssistantProvider } from "./settings.ts"
import { chooseProvider, fakeModelForTests } from "./testModel.ts"
import { ASSISTANT_TOOLS } from "./tools.ts"

const fake = fakeModelForTests()
const waits: number[] = []
vi.mock("../core/delay.ts", () => ({ delay: async (time: number) => void waits.push(time) }))

beforeEach(() => void waits.splice(0))
afterEach(() => storeAssistantKey(""))

function conversationWith(provider: AssistantProviderId, question: string): ProviderConversation {
  const nativeMessages = ASSISTANT_PROVIDERS[provider].begin("Be brief.", [], question)
  return { provider, systemPrompt: "Be brief.", nativeMessages }
}

async function askModel(conversation: ProviderConversation, isStreamed = true) {
  const pieces: string[] = []
  const retries: number[] = []
  const result = await callProvider(conversation, {
    tools: ASSISTANT_TOOLS,
    signal: new AbortController().signal,
    onRetry: status => retries.push(status),
    ...(isStreamed && { onText: piece => pieces.push(piece) }),
  }).catch((error: Error) => error)
  return { result, pieces, retries }
}

async function turnOf(conversation: ProviderConversation, isStreamed = true) {
  const { result } = await askModel(conversation, isStreamed)
  if (result instanceof Error) throw result
  return result
}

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
    const calls = first.turn.kind === "tool_calls" ? first.turn.calls : []
    expect(calls).toMatchObject([
      {
        name: "read_context",
        args: { targets: [{ type: "statement", value: "ex:Wine" }], kind: "definitions" },
      },
    ])
    const results = calls.map(call => ({
      ...call,
      result: { items: [{ text: "ex:Wine a owl:Class ." }] },
      isError: false,
      provenance: { tool: call.name },
    }))
    const conversation = first.advance(results)
    const { pieces, result } = await askModel(conversation, isStreamed)
    expect(result).toMatchObject({
      turn: { kind: "answer", text: expect.stringContaining("ex:Wine a owl:Class .") },
    })
    expect(pieces.join("").trim()).toBe(isStreamed ? "turn" in result && result.turn.text : "")
    expect(result).toMatchObject({
      usage: { provider, inputTokens: 1200, outputTokens: 80, cacheReadTokens: 1000 },
    })

    const { results: refused } = { results: results.map(one => ({ ...one, result: "gone", isError: true })) }
    const afterFailure = await turnOf(first.advance(refused), isStreamed)
    expect(afterFailure.turn.text).toContain("gone")
  },
)

test.each(assistantProviderIds)(
  "%s: what goes wrong ends in a sentence that says what to do",
  async provider => {
    await chooseProvider(provider)
    const failure = async (question: string) => {
      const { result } = await askModel(conversationWith(provider, question))
      return result instanceof Error ? result.message : result
    }
    const label = { openai: "OpenAI", claude: "Claude", gemini: "Gemini" }[provider]
    expect(await failure("busy")).toBe(`${provider} is temporarily overloaded. Try again shortly.`)
    expect(waits).toEqual([1000, 2000])
    expect(await failure("limit")).toBe("Rate limit reached: Rate limit reached. Please try again in 24s.")
    expect(await failure("no credit")).toBe("Your credit is used up.")
    expect(await failure("cut off")).toBe(
      `${label}'s response was cut off (hit the token limit) before it finished. Try a narrower request.`,
    )
    // Half an answer does not pass for a whole one, and half a call runs nothing.
    const unreadable = `${provider} returned a response that could not be parsed as JSON. Ask again.`
    expect(await failure("break off")).toBe(unreadable)
    // Gemini sends its calls whole.
    if (provider !== "gemini") expect(await failure("break off a call")).toBe(unreadable)
    storeAssistantKey("wrong-key", provider)
    expect(await failure("hello")).toBe(
      `Invalid or unauthorized API key for ${provider}. Choose "Change key" in the model picker below.`,
    )
  },
)

test("a key goes to its own provider only, also when the user changes the provider during a question", async () => {
  await chooseProvider("claude")
  const conversation = conversationWith("claude", "hello")
  saveAssistantProvider("openai")
  expect((await askModel(conversation)).result).toMatchObject({ turn: { kind: "answer" } })
  const { result } = await askModel(conversationWith("openai", "hello"))
  expect(result).toMatchObject({ name: "MissingApiKeyError" })
  expect(fake.requests.filter(({ provider, key }) => !key.startsWith(provider))).toEqual([])
})

test("newer models are asked without the fields that they refuse, and it is remembered", async () => {
  await chooseProvider("openai", "gpt-next")
  const before = fake.requests.length
  for (const question of ["one", "two"]) await turnOf(conversationWith("openai", question))
  const bodies = fake.requests.slice(before).map(({ body }) => Object.keys(body as object))
  expect(bodies.map(names => names.includes("max_completion_tokens"))).toEqual([false, true, true])
})

test("unreadable arguments name their tool", async () => {
  await chooseProvider("openai")
  const { result } = await askModel(conversationWith("openai", "bad arguments"))
  expect(result).toMatchObject({
    message: 'OpenAI returned malformed tool-call arguments for "read_context".',
  })
})
