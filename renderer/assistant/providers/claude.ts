/*
 * Translates between the assistant's own records and the message format of Claude's API. A
 * conversation starts in `begin`, becomes a request in `buildProviderRequest`, and grows by
 * `withResults` after each round of tool calls. Streamed events are shown through `textIn` and put
 * together by `join` into the shape of an unstreamed answer, so the parsing methods need to know
 * only one form. Nothing is kept between calls.
 */
import { readField, readList, readText } from "../../core/readField.ts"
import {
  cutOff,
  malformedArguments,
  onlyCounts,
  parseJson,
  smallModelsLast,
  syntheticToolCallId,
  textAt,
  toolResultPayload,
  toProviderTurn,
} from "./answers.ts"
import { type NativeMessage, type Provider, ProviderResponseError } from "./Provider.ts"

/** The provider keeps everything up to here for the next request. */
const cached = { cache_control: { type: "ephemeral" } }

/** By the reason that it gives; any other end is an ordinary one. */
const earlyEnds = new Map<unknown, string>([
  ["max_tokens", cutOff("Claude")],
  ["refusal", "Claude declined to answer this. Ask in other words."],
  [
    "model_context_window_exceeded",
    "Claude can read no more of this conversation, and ended its answer early. Clear the chat, then ask again.",
  ],
])

export const claude: Provider = {
  name: "Claude",
  label: "Anthropic Claude",
  description: "Pay-as-you-go, optimized reasoning",
  keyStep: "Generate Claude API key at",
  keyPage: "https://console.anthropic.com/account/keys",
  pricingPage: "https://www.anthropic.com/pricing",

  // Leaves the system prompt out, because Claude takes it in a field of its own, which
  // `buildProviderRequest` fills.
  begin: (_systemPrompt, history, question) => [
    ...history.map(({ role, text }) => ({ role, content: text })),
    { role: "user", content: question },
  ],

  // Sets the cache mark in up to three places: on the system prompt, on the last tool and on the
  // last block of the last message. Each mark covers what precedes it, so one on the last tool is
  // enough for the whole list.
  buildProviderRequest: ({ systemPrompt, nativeMessages }, model, tools, maxTokens) => ({
    model,
    system: [{ type: "text", text: systemPrompt, ...cached }],
    messages: markLastMessageCached(nativeMessages),
    tools: tools.map(({ name, description, parameters }, index) => ({
      name,
      description,
      input_schema: parameters,
      ...(index === tools.length - 1 && cached),
    })),
    max_tokens: maxTokens,
  }),

  // Thinking and fragments of tool arguments also come as deltas; they give an empty string and so
  // never reach the user.
  textIn(event) {
    const delta = readField(event, "delta")
    return readField(delta, "type") === "text_delta" ? textAt(delta, "text") : ""
  },

  // Blocks are rebuilt at the index their events name, while the arguments of calls are gathered
  // as raw text, since a single fragment is rarely valid JSON. Fragments `{"q":` and `"a"}` for
  // index 1 end up as `{ q: "a" }` in the input of block 1. Null tells `readAnswer` that the
  // stream broke off.
  join(events) {
    const content: Record<string, unknown>[] = []
    const inputs = new Map<number, string>()
    const unfinishedCalls = new Set<number>()
    const usage = {}
    let stopReason: unknown = null
    for (const event of events) {
      const index = Number(readField(event, "index"))
      const delta = readField(event, "delta")
      const block = content[index]
      switch (readField(event, "type")) {
        case "message_start":
          Object.assign(usage, readField(readField(event, "message"), "usage"))
          break
        case "content_block_start":
          // A copy, because `growBlock` changes the block in place and the event should stay as it
          // came.
          content[index] = { ...Object(readField(event, "content_block")) }
          if (content[index]?.type === "tool_use") unfinishedCalls.add(index)
          break
        case "content_block_delta":
          if (readField(delta, "type") === "input_json_delta")
            inputs.set(index, (inputs.get(index) ?? "") + textAt(delta, "partial_json"))
          else if (block) growBlock(block, delta)
          break
        case "content_block_stop":
          unfinishedCalls.delete(index)
          break
        case "message_delta":
          stopReason = readField(delta, "stop_reason") ?? stopReason
          // Later counts replace earlier ones of the same name, and those sent only at the start
          // remain.
          Object.assign(usage, readField(event, "usage"))
      }
    }
    // The reason for stopping comes near the end of the stream, so without one the answer is
    // incomplete.
    if (stopReason === null) return null
    // The calls of an answer that was ended early are never run, and need not be readable.
    if (!earlyEnds.has(stopReason)) {
      // A call that broke off would run with half of its arguments.
      if (unfinishedCalls.size > 0) return null
      // A call that got no fragments has no entry here and keeps the input its block started with.
      for (const [index, json] of inputs) {
        const call = content[index]
        if (call) call.input = readInput(call, json)
      }
    }
    return { type: "message", role: "assistant", content, stop_reason: stopReason, usage }
  },

  // An answer without a content array throws an error that is not retried. A stop reason missing
  // from `earlyEnds` gives undefined, which `toProviderTurn` takes for an ordinary end.
  parseProviderTurn(answer) {
    if (!Array.isArray(readField(answer, "content")))
      throw new ProviderResponseError("Claude response missing content array.")
    const blocks = readList(answer, "content")
    const ofType = (type: string) => blocks.filter(block => readField(block, "type") === type)
    return toProviderTurn("Claude", {
      text: ofType("text")
        .map(block => textAt(block, "text"))
        .join("\n"),
      calls: ofType("tool_use").map(block => ({
        toolCallId: readText(block, "id") ?? syntheticToolCallId("toolu"),
        name: textAt(block, "name"),
        args: readField(block, "input") ?? {},
      })),
      earlyEnd: earlyEnds.get(readField(answer, "stop_reason")),
    })
  },

  parseProviderUsage(answer) {
    const usage = readField(answer, "usage")
    return onlyCounts({
      inputTokens: readField(usage, "input_tokens"),
      outputTokens: readField(usage, "output_tokens"),
      cacheReadTokens: readField(usage, "cache_read_input_tokens"),
      cacheWriteTokens: readField(usage, "cache_creation_input_tokens"),
    })
  },

  // The answer's blocks go back as they came, apart from empty texts, and the results follow
  // directly in a user message. Claude matches each result to its call by `tool_use_id`.
  withResults: (answer, results) => [
    { role: "assistant", content: readList(answer, "content").filter(block => !isEmptyText(block)) },
    {
      role: "user",
      content: results.map(result => ({
        type: "tool_result",
        tool_use_id: result.toolCallId,
        content: JSON.stringify(toolResultPayload(result)),
        is_error: result.isError,
      })),
    },
  ],

  // Only blocks with both an id and a name count. Texts have neither, and results carry
  // `tool_use_id` instead.
  callsIn: message =>
    readList(message, "content").flatMap(block => {
      const id = readText(block, "id")
      const name = readText(block, "name")
      return id && name ? [[id, name] as const] : []
    }),

  replaceResults(message, replace) {
    const blocks = readList(message, "content")
    // `every` is true for an empty list, hence the check of the length. A message that mixes
    // results with other blocks is left alone.
    const isResults = blocks.length > 0 && blocks.every(block => readField(block, "type") === "tool_result")
    if (!isResults) return null
    // Undoes the JSON text written by `withResults`, lets `replace` change the value and writes it
    // again. The spread keeps `tool_use_id` and `is_error`, without which the result would lose
    // its call.
    const content = blocks.map(block => ({
      ...Object(block),
      content: JSON.stringify(
        replace(parseJson(readField(block, "content")), { id: readField(block, "tool_use_id") }),
      ),
    }))
    return { ...message, content }
  },

  modelPath: "/v1/models",
  models: answer =>
    smallModelsLast(
      readList(answer, "data").map(model => {
        const id = textAt(model, "id")
        return { id, label: textAt(model, "display_name") || id }
      }),
    ),
}

/** It writes them beside its calls, and refuses to read them. */
function isEmptyText(block: unknown): boolean {
  return readField(block, "type") === "text" && textAt(block, "text").trim() === ""
}

/**
 * Empty text means a call without arguments and gives `{}`. Text that cannot be parsed, such as
 * `{"q":`, throws a `PassingTrouble`, so the question is asked once more.
 */
function readInput(call: unknown, json: string): unknown {
  const input = parseJson(json || "{}")
  if (input === undefined) throw malformedArguments("Claude", textAt(call, "name"))
  return input
}

/** Leaves the conversation itself as it is: the mark is of use for one request only. */
function markLastMessageCached(messages: readonly NativeMessage[]): readonly NativeMessage[] {
  const last = messages.at(-1)
  // The mark can only sit on a block, so a plain string is wrapped first: "Hi" becomes one text
  // block with that text.
  const content =
    typeof last?.content === "string" ? [{ type: "text", text: last.content }] : readList(last, "content")
  const block = content.at(-1)
  // Without a message, or without a block in the last one, there is nothing to mark and the list
  // goes out unchanged.
  if (!last || !block) return messages
  return [
    ...messages.slice(0, -1),
    { ...last, content: [...content.slice(0, -1), { ...Object(block), ...cached }] },
  ]
}

/**
 * Text and thinking grow piece by piece, while a signature replaces what was there. It must be
 * kept, because `withResults` sends thinking blocks back and Claude checks them against it. Other
 * kinds of delta change nothing.
 */
function growBlock(block: Record<string, unknown>, delta: unknown): void {
  switch (readField(delta, "type")) {
    case "text_delta":
      block.text = textAt(block, "text") + textAt(delta, "text")
      break
    case "thinking_delta":
      block.thinking = textAt(block, "thinking") + textAt(delta, "thinking")
      break
    case "signature_delta":
      block.signature = readField(delta, "signature")
  }
}
