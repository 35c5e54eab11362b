/*
 * Lets one script speak in the words of three providers. For each, `read` boils a request body
 * down to the last question and the tool results since, `refuse` finds what the body does wrong,
 * and `write` or `stream` wraps a reply whole or in pieces. Both ways of answering take ends and
 * usage from the same helpers, so a change there reaches both. Nothing is kept between calls: the
 * conversation is read anew from the messages of each body. The lists of models stand above the
 * table because it reads them as soon as the module loads.
 */
import { isRecord } from "../../protocol/checks.ts"
import type { AssistantProviderId } from "../../protocol/routes/assistant.ts"
import type { Conversation, Reply, ToolResult } from "./conversation.ts"
import { claude, gemini, openAi, type Refusal } from "./refusals.ts"

/**
 * A reply with words or calls. Refusals have no `text` and drop out of the union here, so `write`
 * and `stream` need not deal with them.
 */
type Spoken = Extract<Reply, { text: string }>
/** What came over the wire, read as far as the fake looks at it. */
type Wire = Readonly<Record<string, unknown>>

export interface FakeProvider {
  /** A key that begins with the provider's name is its own. */
  readonly keyIn: (headers: Readonly<Record<string, string | string[] | undefined>>) => string
  /**
   * Bare names, as `refuse` compares them. Gemini's `modelList` puts `models/` before them and
   * adds one that only embeds.
   */
  readonly models: readonly string[]
  readonly modelList: object
  /**
   * Must cope with whatever shape the body has, which is why the readers go through `listOf`
   * instead of trusting the types.
   */
  readonly read: (body: Wire) => Conversation
  /** What the real one would say to a body that it does not take. */
  readonly refuse: (body: Wire, model: string) => Refusal | undefined
  readonly write: (reply: Spoken) => object
  /** The same bit by bit: names of events and their data. */
  readonly stream: (reply: Spoken) => readonly (readonly [event: string | undefined, data: object | string])[]
  /** An error in the middle of a stream. */
  readonly streamError: readonly [event: string | undefined, data: object]
}

/** With the time when they were made, in no order, as they are listed. */
const gpts = {
  "gpt-4": 1_687_882_411,
  "text-embedding": 1_705_948_997,
  /** Refuses what older ones take. */
  "gpt-next": 1_754_425_777,
  /** Answers unknown people in one piece only. */
  "gpt-closed": 1_754_425_778,
  /** Gives short answers. */
  "gpt-short": 1_754_425_779,
  "gpt-usual": 1_762_800_353,
  "gpt-usual-mini": 1_762_800_354,
  "gpt-usual-codex": 1_762_800_355,
  "gpt-usual-pro": 1_762_800_356,
}
const claudes = ["claude-large", "claude-small", "claude-short"]
const geminis = ["gemini-flash", "gemini-pro", "gemini-flash-lite"]
/**
 * Fixed counts, whatever was asked or said. OpenAI and Gemini count the cached 1000 within the
 * 1200 read, while Claude counts them beside it, which makes 2200.
 */
const tokens = { read: 1200, said: 80, cached: 1000 }

export const fakeProviders: Readonly<Record<AssistantProviderId, FakeProvider>> = {
  openai: {
    // Without the header the key is an empty text. `Bearer` goes only from the start, and only in
    // this spelling.
    keyIn: ({ authorization = "" }) => String(authorization).replace(/^Bearer /, ""),
    models: Object.keys(gpts),
    modelList: {
      object: "list",
      data: Object.entries(gpts).map(([id, created]) => ({
        id,
        object: "model",
        created,
        owned_by: "system",
      })),
    },
    streamError: [
      undefined,
      {
        error: {
          message: "The server had an error while processing your request. Sorry about that!",
          type: "server_error",
          param: null,
          code: null,
        },
      },
    ],
    // A tool message holds one result, hence the list of one. Messages of other roles give
    // undefined, which leaves the results gathered so far in place.
    read: ({ messages }) =>
      conversationOf(listOf(messages), ({ role, content }) =>
        role === "tool" ? [parsed(content)] : role === "user" ? String(content) : undefined,
      ),
    // The first rule that applies decides. All but the last return depend on the model's name, so
    // the usual models take any body.
    refuse(body, model) {
      // With both in the body the message names `max_tokens`, since the list is searched in its
      // own order.
      const param = ["max_tokens", "temperature"].find(name => name in body)
      if (model === "gpt-next" && param !== undefined)
        return openAi(400, `Unsupported parameter: '${param}' is not supported with this model.`, {
          param,
          code: "unsupported_parameter",
        })
      if (model === "gpt-closed" && body.stream === true)
        return openAi(
          400,
          "Your organization must be verified to stream this model. Please go to: https://platform.openai.com/settings/organization/general and click on Verify Organization.",
          { param: "stream", code: "unsupported_value" },
        )
      // Exactly 4096 passes, and so does a body without `max_tokens`, as a comparison with NaN is
      // false.
      if (model === "gpt-short" && Number(body.max_tokens) > 4096)
        return openAi(
          400,
          `max_tokens is too large: ${body.max_tokens}. This model supports at most 4096 completion tokens, whereas you provided ${body.max_tokens}.`,
          { param: "max_tokens", code: "invalid_value" },
        )
      // A rough count of four characters to a token, plus the room kept for the answer. 20000
      // characters and a `max_tokens` of 4000 make 5000 + 4000 = 9000, which is over 8192. Without
      // `max_tokens` the sum is NaN and nothing is refused.
      const asked =
        Math.ceil(JSON.stringify([body.messages, body.tools]).length / 4) + Number(body.max_tokens)
      if (model === "gpt-4" && asked > 8192)
        return openAi(
          400,
          `This model's maximum context length is 8192 tokens. However, you requested ${asked} tokens. Please reduce the length of the messages or completion.`,
          { param: "messages", code: "context_length_exceeded" },
        )
      return undefined
    },
    write: reply => ({
      choices: [{ index: 0, message: openAiMessage(reply), finish_reason: openAiEnd(reply) }],
      usage: openAiUsage,
    }),
    // The order matters to a reader of the stream. A call opens with its id, name and empty
    // arguments; the pieces that follow carry only its index, by which they are joined. The reason
    // for the end comes after all content, then the usage in a chunk without choices, and last a
    // bare text that is not JSON.
    stream: reply => [
      ...wordsOf(reply.text).map(content => openAiChunk({ content }, null)),
      ...(openAiMessage(reply).tool_calls ?? []).flatMap(
        ({ id, type, function: { name, arguments: text } }, index) => [
          openAiChunk({ tool_calls: [{ index, id, type, function: { name, arguments: "" } }] }, null),
          ...partsOf(text).map(part =>
            openAiChunk({ tool_calls: [{ index, function: { arguments: part } }] }, null),
          ),
        ],
      ),
      openAiChunk({}, openAiEnd(reply)),
      [undefined, { choices: [], usage: openAiUsage }],
      [undefined, "[DONE]"],
    ],
  },
  claude: {
    keyIn: headers => String(headers["x-api-key"] ?? ""),
    models: claudes,
    modelList: { data: claudes.map(id => ({ id, display_name: id.replace("-", " ") })) },
    streamError: ["error", { type: "error", error: { type: "overloaded_error", message: "Overloaded" } }],
    // Claude has no role for tools: their results come as blocks of a user message, so the role
    // alone does not tell a question from an answer.
    read: ({ messages }) =>
      conversationOf(listOf(messages), ({ role, content }) => {
        if (role !== "user") return undefined
        // Plain text must be caught here, as `listOf` would make an empty list of it and the
        // question would be lost.
        if (typeof content === "string") return content
        // One result is enough to make the whole message an answer. Text beside it is passed over,
        // or it would count as a new question and clear the results.
        const results = listOf(content).filter(({ type }) => type === "tool_result")
        return results.length > 0
          ? results.map(({ content }) => parsed(content))
          : listOf(content)
              .map(({ text }) => text)
              .join("\n")
      }),
    refuse({ messages, max_tokens: most }, model) {
      // Content given as plain text yields no blocks, so the rule about empty text applies to
      // blocks only.
      const blocks = listOf(messages).flatMap(({ content }) => listOf(content))
      // A text of nothing but spaces or line breaks counts as empty too.
      if (blocks.some(({ type, text }) => type === "text" && String(text).trim() === ""))
        return claude(400, "invalid_request_error", "messages: text content blocks must be non-empty")
      if (model === "claude-short" && Number(most) > 4096)
        return claude(
          400,
          "invalid_request_error",
          `max_tokens: ${most} > 4096, which is the maximum allowed number of output tokens for claude-short`,
        )
      return undefined
    },
    // Arguments go out as an object here, not as text, so `isGarbled` changes nothing; it shows
    // only in `stream`.
    write: reply => ({
      type: "message",
      role: "assistant",
      content: claudeBlocks(reply),
      stop_reason: claudeEnd(reply),
      usage: {
        input_tokens: tokens.read,
        output_tokens: tokens.said,
        cache_read_input_tokens: tokens.cached,
      },
    }),
    // Each block is opened empty, filled by deltas and closed, all under one index. What was read
    // is counted in the first event, what was said in the one that gives the reason for the end. A
    // text without a word has a start and a stop but no delta between them.
    stream: reply => {
      const events: object[] = [
        {
          type: "message_start",
          message: { usage: { input_tokens: tokens.read, cache_read_input_tokens: tokens.cached } },
        },
        ...claudeBlocks(reply).flatMap((block, index) => [
          {
            type: "content_block_start",
            index,
            content_block: block.type === "text" ? { ...block, text: "" } : { ...block, input: {} },
          },
          ...(block.type === "text"
            ? wordsOf(block.text).map(text => ({ type: "text_delta", text }))
            : partsOf(reply.isGarbled ? garbled : JSON.stringify(block.input)).map(partial_json => ({
                type: "input_json_delta",
                partial_json,
              }))
          ).map(delta => ({ type: "content_block_delta", index, delta })),
          { type: "content_block_stop", index },
        ]),
        {
          type: "message_delta",
          delta: { stop_reason: claudeEnd(reply) },
          usage: { output_tokens: tokens.said },
        },
        { type: "message_stop" },
      ]
      // Claude names the event beside the data, and the name is the same as the `type` within.
      return events.map(event => ["type" in event ? String(event.type) : undefined, event])
    },
  },
  gemini: {
    keyIn: headers => String(headers["x-goog-api-key"] ?? ""),
    models: geminis,
    modelList: {
      models: [
        ...geminis.map(id => ({
          name: `models/${id}`,
          displayName: id.replaceAll("-", " "),
          supportedGenerationMethods: ["generateContent"],
        })),
        { name: "models/gemini-embedding", supportedGenerationMethods: ["embedContent"] },
      ],
    },
    streamError: [
      undefined,
      {
        error: {
          code: 503,
          message: "The model is overloaded. Please try again later.",
          status: "UNAVAILABLE",
        },
      },
    ],
    // As with Claude, what tools answer comes under the role of the user, here as parts with a
    // `functionResponse`.
    read: ({ contents }) =>
      conversationOf(listOf(contents), ({ role, parts }) => {
        if (role !== "user") return undefined
        // The response is an object already and is taken as it stands, without the unwrapping that
        // `parsed` does for the other two.
        const answers = listOf(parts).flatMap(({ functionResponse }) =>
          isRecord(functionResponse) ? [functionResponse.response as ToolResult] : [],
        )
        return answers.length > 0
          ? answers
          : listOf(parts)
              .map(({ text }) => text)
              .join("\n")
      }),
    // The model does not matter here. A tool that leaves out `parameters` passes; one whose
    // parameters have no properties, or an empty set of them, is refused, and the first such tool
    // is named.
    refuse({ tools }) {
      const empty = listOf(tools)
        .flatMap(({ functionDeclarations }) => listOf(functionDeclarations))
        .find(
          ({ parameters }) => isRecord(parameters) && Object.keys(parameters.properties ?? {}).length === 0,
        )
      // Without such a tool `empty` is undefined, and this is then the answer too: no refusal.
      return (
        empty &&
        gemini(
          400,
          "INVALID_ARGUMENT",
          `${empty.name}.parameters.properties: should be non-empty for OBJECT type`,
        )
      )
    },
    // A block takes the place of the whole answer, whatever text or calls the reply has.
    write: reply => (reply.isBlocked ? geminiBlock : geminiAnswer(geminiParts(reply), geminiEnd(reply))),
    // Words come first, without a reason for the end. The last piece brings the calls in full and
    // the reason; its text is emptied so that no word is said twice. A reply without text consists
    // of that piece alone.
    stream: reply =>
      reply.isBlocked
        ? [[undefined, geminiBlock]]
        : [
            ...wordsOf(reply.text).map((text): [undefined, object] => [undefined, geminiAnswer([{ text }])]),
            [undefined, geminiAnswer(geminiParts({ ...reply, text: "" }), geminiEnd(reply))],
          ],
  },
}

/** `read` gives what the user has said, what tools have answered, or nothing that counts. */
function conversationOf(
  messages: readonly Wire[],
  read: (message: Wire) => string | readonly ToolResult[] | undefined,
): Conversation {
  // Only what follows the last question counts. A question, two results and then a second question
  // leave no results, so the script starts from its first step again. The script goes by the
  // number of results, so one too many or too few would put it at the wrong step.
  let question = ""
  let results: ToolResult[] = []
  for (const message of messages) {
    const said = read(message)
    if (typeof said === "string") {
      question = said
      results = []
    } else results.push(...(said ?? []))
  }
  return { question, results }
}

/**
 * Breaks off inside a list, so that parsing it as JSON fails.
 */
const garbled = '{"targets": ['

const openAiUsage = {
  prompt_tokens: tokens.read,
  completion_tokens: tokens.said,
  prompt_tokens_details: { cached_tokens: tokens.cached },
}

/**
 * Ids start at `call_0` in every message and so come again in later turns. `read` does not look at
 * them: results are told apart by their order alone.
 */
function openAiMessage({ text, calls = [], isGarbled }: Spoken) {
  const toolCalls = calls.map(({ name, arguments: given }, index) => ({
    id: `call_${index}`,
    type: "function",
    function: { name, arguments: isGarbled ? garbled : JSON.stringify(given) },
  }))
  // Empty text becomes null, and `tool_calls` is left out when there are none, as spreading
  // `false` adds nothing.
  return {
    role: "assistant",
    content: text === "" ? null : text,
    ...(toolCalls.length > 0 && { tool_calls: toolCalls }),
  }
}

/**
 * A word given by the script goes before all else, then being cut off, then calls. A reply with
 * calls that is cut off thus ends with `length`.
 */
function openAiEnd({ calls, isCutOff, end }: Spoken): string {
  return end ?? (isCutOff ? "length" : calls ? "tool_calls" : "stop")
}

/**
 * `finish_reason` stays null until the chunk that ends the choice.
 */
function openAiChunk(delta: object, finish_reason: string | null): [undefined, object] {
  return [undefined, { choices: [{ index: 0, delta, finish_reason }] }]
}

type ClaudeBlock =
  | { readonly type: "text"; readonly text: string }
  | { readonly type: "tool_use"; readonly id: string; readonly name: string; readonly input: object }

function claudeBlocks({ text, calls = [] }: Spoken): ClaudeBlock[] {
  // An empty text beside calls is kept as a block of its own, so the first call then has index 1
  // in the stream. With neither text nor calls the content is an empty list.
  return [
    // Beside calls there may be a text without a word.
    ...(text === "" && calls.length === 0 ? [] : [{ type: "text", text } as const]),
    ...calls.map(
      ({ name, arguments: input }, index) =>
        ({ type: "tool_use", id: `toolu_${index}`, name, input }) as const,
    ),
  ]
}

function claudeEnd({ calls, isCutOff, end }: Spoken): string {
  return end ?? (isCutOff ? "max_tokens" : calls ? "tool_use" : "end_turn")
}

/**
 * With garbled arguments not even the text is left in a whole answer; the reason for the end tells
 * what happened. Calls carry no ids.
 */
function geminiParts({ text, calls = [], isGarbled }: Spoken): object[] {
  if (isGarbled) return []
  return [
    ...(text === "" ? [] : [{ text }]),
    ...calls.map(({ name, arguments: args }) => ({ functionCall: { name, args } })),
  ]
}

/**
 * Calls do not change the reason: unlike the other two, Gemini ends them with `STOP`. Garbled
 * arguments go before a word given by the script.
 */
function geminiEnd({ isCutOff, isGarbled, end }: Spoken): string {
  if (isGarbled) return "MALFORMED_FUNCTION_CALL"
  return end ?? (isCutOff ? "MAX_TOKENS" : "STOP")
}

/**
 * Has no candidates at all, so a reader that reaches for the first one finds nothing.
 */
const geminiBlock = {
  promptFeedback: { blockReason: "PROHIBITED_CONTENT" },
  usageMetadata: { promptTokenCount: tokens.read, totalTokenCount: tokens.read },
}

/**
 * Without a `finishReason` the field is left out, which marks a piece in the middle of a stream.
 */
function geminiAnswer(parts: readonly object[], finishReason?: string): object {
  return {
    // An answer without a word has no parts either.
    candidates: [
      {
        content: { role: "model", ...(parts.length > 0 && { parts }) },
        ...(finishReason !== undefined && { finishReason }),
      },
    ],
    usageMetadata: {
      promptTokenCount: tokens.read,
      candidatesTokenCount: tokens.said,
      cachedContentTokenCount: tokens.cached,
    },
  }
}

/**
 * Each word keeps the space behind it, so the pieces joined give the text again: “Now it went”
 * becomes “Now ”, “it ” and “went”. The pattern also matches the empty end, which is filtered out,
 * and for that reason `match` does not give null.
 */
function wordsOf(text: string): string[] {
  return text.match(/\S*\s*/g)!.filter(word => word !== "")
}

/** The arguments of tools come in pieces that know nothing of words. */
function partsOf(text: string): string[] {
  // 60 characters come as 24, 24 and 12. The `s` flag lets a piece run across line breaks, which
  // would otherwise be lost.
  return text.match(/.{1,24}/gs) ?? []
}

/**
 * Anything but a list gives an empty one, and entries that are not objects are dropped, so callers
 * can take fields from each entry without a check.
 */
function listOf(value: unknown): Wire[] {
  return Array.isArray(value) ? value.filter(isRecord) : []
}

/** Tool results may be texts in JSON; a refusal stands beside what is told of the call. */
function parsed(content: unknown): ToolResult {
  // Text must be JSON here; any other text throws.
  const value: unknown = typeof content === "string" ? JSON.parse(content) : content
  // `{"result": {"error": "no"}}` becomes `{"error": "no"}`, so that the script finds the error at
  // the top, where it looks for it.
  if (isRecord(value) && isRecord(value.result) && "error" in value.result) return value.result
  // What has neither field is itself the result: 5 becomes `{ result: 5 }`.
  return isRecord(value) && ("error" in value || "result" in value) ? value : { result: value }
}
