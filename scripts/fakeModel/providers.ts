import { isRecord } from "../../protocol/checks.ts"
import type { AssistantProviderId } from "../../protocol/routes/assistant.ts"
import type { Conversation, Reply, ToolResult } from "./conversation.ts"

type Spoken = Extract<Reply, { text: string }>
/** What came over the wire, read as far as the fake looks at it. */
type Wire = Readonly<Record<string, unknown>>

export interface FakeProvider {
  /** A key that begins with the provider's name is its own. */
  readonly keyIn: (headers: Readonly<Record<string, string | string[] | undefined>>) => string
  readonly models: readonly string[]
  readonly modelList: object
  readonly read: (body: Wire) => Conversation
  /** Why the real one would refuse a body. */
  readonly refuse: (
    body: Wire,
    model: string,
  ) => { readonly message: string; readonly param?: string } | undefined
  readonly write: (reply: Spoken) => object
  /** The same bit by bit: names of events and their data. */
  readonly stream: (reply: Spoken) => readonly (readonly [event: string | undefined, data: object | string])[]
  readonly busyStatus: number
}

/** The last ones refuse what older ones take. */
const gpts = ["gpt-usual", "gpt-usual-mini", "gpt-next"]
const claudes = ["claude-large", "claude-small"]
const geminis = ["gemini-flash", "gemini-pro", "gemini-flash-lite"]
const tokens = { read: 1200, said: 80, cached: 1000 }

export const fakeProviders: Readonly<Record<AssistantProviderId, FakeProvider>> = {
  openai: {
    keyIn: ({ authorization = "" }) => String(authorization).replace(/^Bearer /, ""),
    models: gpts,
    modelList: { data: [...gpts, "text-embedding"].map(id => ({ id })) },
    busyStatus: 503,
    read: ({ messages }) =>
      conversationOf(listOf(messages), ({ role, content }) =>
        role === "tool" ? [parsed(content)] : role === "user" ? String(content) : undefined,
      ),
    refuse(body, model) {
      const param = ["max_tokens", "temperature"].find(name => name in body)
      return model === "gpt-next" && param !== undefined
        ? { message: `Unsupported parameter: '${param}' is not supported with this model.`, param }
        : undefined
    },
    write: reply => ({
      choices: [{ index: 0, message: openAiMessage(reply), finish_reason: openAiEnd(reply) }],
      usage: openAiUsage,
    }),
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
    busyStatus: 529,
    read: ({ messages }) =>
      conversationOf(listOf(messages), ({ role, content }) => {
        if (role !== "user") return undefined
        if (typeof content === "string") return content
        const results = listOf(content).filter(({ type }) => type === "tool_result")
        return results.length > 0
          ? results.map(({ content }) => parsed(content))
          : listOf(content)
              .map(({ text }) => text)
              .join("\n")
      }),
    refuse: () => undefined,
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
            : partsOf(JSON.stringify(block.input)).map(partial_json => ({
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
    busyStatus: 503,
    read: ({ contents }) =>
      conversationOf(listOf(contents), ({ role, parts }) => {
        if (role !== "user") return undefined
        const answers = listOf(parts).flatMap(({ functionResponse }) =>
          isRecord(functionResponse) ? [functionResponse.response as ToolResult] : [],
        )
        return answers.length > 0
          ? answers
          : listOf(parts)
              .map(({ text }) => text)
              .join("\n")
      }),
    refuse({ tools }) {
      const empty = listOf(tools)
        .flatMap(({ functionDeclarations }) => listOf(functionDeclarations))
        .find(
          ({ parameters }) => isRecord(parameters) && Object.keys(parameters.properties ?? {}).length === 0,
        )
      return empty && { message: `${empty.name}.parameters.properties: should be non-empty for OBJECT type` }
    },
    write: reply => geminiAnswer(geminiParts(reply), geminiEnd(reply)),
    stream: reply => [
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

const openAiUsage = {
  prompt_tokens: tokens.read,
  completion_tokens: tokens.said,
  prompt_tokens_details: { cached_tokens: tokens.cached },
}

function openAiMessage({ text, calls = [], isGarbled }: Spoken) {
  const toolCalls = calls.map(({ name, arguments: given }, index) => ({
    id: `call_${index}`,
    type: "function",
    function: { name, arguments: isGarbled ? '{"targets": [' : JSON.stringify(given) },
  }))
  return {
    role: "assistant",
    content: text === "" ? null : text,
    ...(toolCalls.length > 0 && { tool_calls: toolCalls }),
  }
}

function openAiEnd({ calls, isCutOff }: Spoken): string {
  return isCutOff ? "length" : calls ? "tool_calls" : "stop"
}

function openAiChunk(delta: object, finish_reason: string | null): [undefined, object] {
  return [undefined, { choices: [{ index: 0, delta, finish_reason }] }]
}

type ClaudeBlock =
  | { readonly type: "text"; readonly text: string }
  | { readonly type: "tool_use"; readonly id: string; readonly name: string; readonly input: object }

function claudeBlocks({ text, calls = [] }: Spoken): ClaudeBlock[] {
  return [
    ...(text === "" ? [] : [{ type: "text", text } as const]),
    ...calls.map(
      ({ name, arguments: input }, index) =>
        ({ type: "tool_use", id: `toolu_${index}`, name, input }) as const,
    ),
  ]
}

function claudeEnd({ calls, isCutOff }: Spoken): string {
  return isCutOff ? "max_tokens" : calls ? "tool_use" : "end_turn"
}

function geminiParts({ text, calls = [] }: Spoken): object[] {
  return [
    ...(text === "" ? [] : [{ text }]),
    ...calls.map(({ name, arguments: args }) => ({ functionCall: { name, args } })),
  ]
}

function geminiEnd({ isCutOff }: Spoken): string {
  return isCutOff ? "MAX_TOKENS" : "STOP"
}

function geminiAnswer(parts: readonly object[], finishReason?: string): object {
  return {
    candidates: [{ content: { role: "model", parts }, ...(finishReason !== undefined && { finishReason }) }],
    usageMetadata: {
      promptTokenCount: tokens.read,
      candidatesTokenCount: tokens.said,
      cachedContentTokenCount: tokens.cached,
    },
  }
}

function wordsOf(text: string): string[] {
  return text.match(/\S*\s*/g)!.filter(word => word !== "")
}

/** The arguments of tools come in pieces that know nothing of words. */
function partsOf(text: string): string[] {
  return text.match(/.{1,24}/gs) ?? []
}

function listOf(value: unknown): Wire[] {
  return Array.isArray(value) ? value.filter(isRecord) : []
}

/** Tool results may be texts in JSON; a refusal stands beside what is told of the call. */
function parsed(content: unknown): ToolResult {
  const value: unknown = typeof content === "string" ? JSON.parse(content) : content
  if (isRecord(value) && isRecord(value.result) && "error" in value.result) return value.result
  return isRecord(value) && ("error" in value || "result" in value) ? value : { result: value }
}
