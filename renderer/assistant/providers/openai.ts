/*
 * Translates between the assistant's own view of a chat and the JSON of OpenAI's chat completions.
 * Messages made by begin go out through buildProviderRequest, which asks limitsOf how the model
 * wants its token limit named. The streamed pieces are shown by textIn and gathered by join into
 * the shape of an unstreamed answer, so that parseProviderTurn, parseProviderUsage and withResults
 * need to know one shape only.
 */
import { readField, readList, readPath, readText } from "../../core/readField.ts"
import {
  cutOff,
  malformedArguments,
  onlyCounts,
  parseJson,
  smallModelsLast,
  stoppedFor,
  syntheticToolCallId,
  textAt,
  toolResultPayload,
  toProviderTurn,
} from "./answers.ts"
import { limitsOf } from "./modelLimits.ts"
import { type Provider, ProviderResponseError, type ToolCall } from "./Provider.ts"

/** These write no texts, or are asked at another address only. */
const otherModels =
  /audio|embedding|whisper|tts|instruct|realtime|transcribe|search|moderation|davinci|babbage|image|dall-e|sora|codex|-pro(?:-|$)|vision-preview$/i

export const openai: Provider = {
  name: "OpenAI",
  label: "OpenAI",
  description: "Industry standard, GPT models",
  keyStep: "Create OpenAI API key at",
  keyPage: "https://platform.openai.com/account/api-keys",
  pricingPage: "https://openai.com/api/pricing",

  // The system prompt is the first message and stays in the conversation, so buildProviderRequest
  // must not add it again.
  begin: (systemPrompt, history, question) => [
    { role: "system", content: systemPrompt },
    ...history.map(({ role, text }) => ({ role, content: text })),
    { role: "user", content: question },
  ],

  // The limits are looked up anew for each request, so what a refusal has taught about a model
  // shapes the next one.
  buildProviderRequest: ({ nativeMessages }, model, tools, maxTokens) => ({
    model,
    messages: nativeMessages,
    tools: tools.map(({ name, description, parameters }) => ({
      type: "function",
      function: { name, description, parameters },
    })),
    tool_choice: "auto",
    ...(limitsOf(model).isNewer
      ? { max_completion_tokens: maxTokens }
      : { max_tokens: maxTokens, temperature: 0.2 }),
  }),

  textIn: event => saidIn(readPath(event, "choices", 0, "delta")),

  join(events) {
    const calls: { id: string; type: "function"; function: { name: string; arguments: string } }[] = []
    let content = ""
    let finish: unknown = null
    let usage: unknown
    for (const event of events) {
      // An event without choices may still bring the usage; the finish reason found before it is
      // kept.
      usage = readField(event, "usage") ?? usage
      const choice = readPath(event, "choices", 0)
      finish = readField(choice, "finish_reason") ?? finish
      const delta = readField(choice, "delta")
      content += saidIn(delta)
      for (const piece of readList(delta, "tool_calls")) {
        const index = Number(readField(piece, "index") ?? 0)
        // Pieces of several calls may come mixed, and the index tells which call each belongs to.
        // An index that is skipped leaves a hole, which the filter below removes.
        calls[index] ??= { id: "", type: "function", function: { name: "", arguments: "" } }
        const call = calls[index]
        // The id replaces what was there, while name and arguments grow: '{"a"' and ':1}' become
        // '{"a":1}'.
        call.id = readText(piece, "id") ?? call.id
        call.function.name += textAt(readField(piece, "function"), "name")
        call.function.arguments += textAt(readField(piece, "function"), "arguments")
      }
    }
    // Without a finish reason the stream broke off, and null says so.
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
    const end = readField(choice, "finish_reason")
    // The early end must be known before the calls are read: half-written arguments would make
    // readCall throw, and hide the real cause from the user.
    const earlyEnd =
      end === "length" ? cutOff("OpenAI") : end === "content_filter" ? stoppedFor("OpenAI", end) : undefined
    return toProviderTurn("OpenAI", {
      text: saidIn(message),
      // What was ended early need not be readable.
      calls: earlyEnd === undefined ? readList(message, "tool_calls").map(readCall) : [],
      earlyEnd,
    })
  },

  parseProviderUsage(answer) {
    const usage = readField(answer, "usage")
    return onlyCounts({
      inputTokens: readField(usage, "prompt_tokens"),
      outputTokens: readField(usage, "completion_tokens"),
      cacheReadTokens: readPath(usage, "prompt_tokens_details", "cached_tokens"),
    })
  },

  // The message is copied whole, with fields unknown here, and each result follows as a message
  // tied to its call by id.
  withResults: (answer, results) => [
    { ...Object(readPath(answer, "choices", 0, "message")) },
    ...results.map(result => ({
      role: "tool",
      tool_call_id: result.toolCallId,
      content: JSON.stringify(toolResultPayload(result)),
    })),
  ],

  // A call without id or name is skipped, as no result could be matched to it.
  callsIn: message =>
    readList(message, "tool_calls").flatMap(call => {
      const id = readText(call, "id")
      const name = readText(readField(call, "function"), "name")
      return id && name ? [[id, name] as const] : []
    }),

  // The content is JSON within a string, so it is parsed before the exchange and written as a
  // string again after it.
  replaceResults: (message, replace) =>
    message.role === "tool"
      ? {
          ...message,
          content: JSON.stringify(replace(parseJson(message.content), { id: message.tool_call_id })),
        }
      : null,

  modelPath: "/v1/models",
  // Sorting comes first because the mapping to ids drops the time of creation.
  models: answer =>
    smallModelsLast(
      readList(answer, "data")
        .toSorted((one, other) => Number(readField(other, "created")) - Number(readField(one, "created")))
        .map(model => textAt(model, "id"))
        .filter(id => /^gpt-/i.test(id) && !otherModels.test(id))
        .map(id => ({ id, label: id })),
    ),
}

/** A refusal stands in a field of its own. */
function saidIn(message: unknown): string {
  return textAt(message, "content") + textAt(message, "refusal")
}

function readCall(call: unknown): ToolCall {
  const asked = readField(call, "function")
  const name = textAt(asked, "name")
  // A tool without parameters may be called with empty arguments, which count as {}. Only text
  // that can't be parsed is an error.
  const args = parseJson(readField(asked, "arguments") || "{}")
  if (args === undefined) throw malformedArguments("OpenAI", name)
  return { toolCallId: readText(call, "id") ?? syntheticToolCallId("call"), name, args }
}
