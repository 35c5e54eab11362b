import { readField, readList, readPath, readText } from "../../core/readField.ts"
import {
  onlyCounts,
  parseJson,
  smallModelsLast,
  syntheticToolCallId,
  textAt,
  textBeside,
  toolResultPayload,
} from "./answers.ts"
import { type Provider, ProviderResponseError, type ToolCall } from "./Provider.ts"

/** Models that take `max_completion_tokens` in place of `max_tokens`, and no `temperature`. */
const newerModels = new Set<string>()

/** Whether a model has refused fields that older ones need. The next request for it goes without them. */
export function learnFromRefusal(model: string, refusal: unknown): boolean {
  const param = readPath(refusal, "error", "param")
  if ((param !== "max_tokens" && param !== "temperature") || newerModels.has(model)) return false
  newerModels.add(model)
  return true
}

const otherModels =
  /audio|embedding|whisper|tts|instruct|realtime|transcribe|search|moderation|davinci|babbage|image|dall-e|sora|vision-preview$/i

export const openai: Provider = {
  label: "OpenAI",
  keyPage: "https://platform.openai.com/account/api-keys",
  pricingPage: "https://openai.com/api/pricing",

  begin: (systemPrompt, history, question) => [
    { role: "system", content: systemPrompt },
    ...history.map(({ role, text }) => ({ role, content: text })),
    { role: "user", content: question },
  ],

  buildProviderRequest: ({ nativeMessages }, model, tools, maxTokens) => ({
    model,
    messages: nativeMessages,
    tools: tools.map(({ name, description, parameters }) => ({
      type: "function",
      function: { name, description, parameters },
    })),
    tool_choice: "auto",
    ...(newerModels.has(model)
      ? { max_completion_tokens: maxTokens }
      : { max_tokens: maxTokens, temperature: 0.2 }),
  }),

  textIn: event => textAt(readPath(event, "choices", 0, "delta"), "content"),

  join(events) {
    const calls: { id: string; type: "function"; function: { name: string; arguments: string } }[] = []
    let content = ""
    let finish: unknown = null
    let usage: unknown
    for (const event of events) {
      usage = readField(event, "usage") ?? usage
      const choice = readPath(event, "choices", 0)
      finish = readField(choice, "finish_reason") ?? finish
      const delta = readField(choice, "delta")
      content += textAt(delta, "content")
      for (const piece of readList(delta, "tool_calls")) {
        const index = Number(readField(piece, "index") ?? 0)
        calls[index] ??= { id: "", type: "function", function: { name: "", arguments: "" } }
        const call = calls[index]
        call.id = readText(piece, "id") ?? call.id
        call.function.name += textAt(readField(piece, "function"), "name")
        call.function.arguments += textAt(readField(piece, "function"), "arguments")
      }
    }
    if (finish === null) return null
    const message = {
      role: "assistant",
      content: content || null,
      ...(calls.length > 0 && { tool_calls: calls.filter(Boolean) }),
    }
    return { choices: [{ index: 0, finish_reason: finish, message }], ...(usage ? { usage } : {}) }
  },

  parseProviderTurn(answer) {
    const choice = readPath(answer, "choices", 0)
    const message = readField(choice, "message")
    if (!message) throw new ProviderResponseError("OpenAI response missing choices[0].message.")
    if (readField(choice, "finish_reason") === "length")
      throw new ProviderResponseError(
        "OpenAI's response was cut off (hit the token limit) before it finished. Try a narrower request.",
      )
    const calls = readList(message, "tool_calls").map(readCall)
    const content = readField(message, "content")
    if (calls.length > 0) return { kind: "tool_calls", calls, ...textBeside([content]) }
    const text = textAt(message, "content").trim()
    if (!text) throw new ProviderResponseError("OpenAI returned neither a tool call nor text content.")
    return { kind: "answer", text }
  },

  parseProviderUsage(answer) {
    const usage = readField(answer, "usage")
    return onlyCounts({
      inputTokens: readField(usage, "prompt_tokens"),
      outputTokens: readField(usage, "completion_tokens"),
      cacheReadTokens: readPath(usage, "prompt_tokens_details", "cached_tokens"),
    })
  },

  withResults: (answer, results) => [
    { ...Object(readPath(answer, "choices", 0, "message")) },
    ...results.map(result => ({
      role: "tool",
      tool_call_id: result.toolCallId,
      content: JSON.stringify(toolResultPayload(result)),
    })),
  ],

  callsIn: message =>
    readList(message, "tool_calls").flatMap(call => {
      const id = readText(call, "id")
      const name = readText(readField(call, "function"), "name")
      return id && name ? [[id, name] as const] : []
    }),

  replaceResults: (message, replace) =>
    message.role === "tool"
      ? {
          ...message,
          content: JSON.stringify(replace(parseJson(message.content), { id: message.tool_call_id })),
        }
      : null,

  modelPath: "/v1/models",
  models: answer =>
    smallModelsLast(
      readList(answer, "data")
        .map(model => textAt(model, "id"))
        .filter(id => /^gpt-/i.test(id) && !otherModels.test(id))
        .map(id => ({ id, label: id })),
    ),
}

function readCall(call: unknown): ToolCall {
  const asked = readField(call, "function")
  const name = textAt(asked, "name")
  const args = parseJson(readField(asked, "arguments") || "{}")
  if (args === undefined)
    throw new ProviderResponseError(`OpenAI returned malformed tool-call arguments for "${name}".`)
  return { toolCallId: readText(call, "id") ?? syntheticToolCallId("call"), name, args }
}
