import type { AssistantProviderId, ProviderCallUsage } from "../../../protocol/routes/assistant.ts"

/**
 * What the assistant needs of a language model's provider: plain functions between our records and its words. The rest
 * of the assistant never looks inside a provider's messages.
 */
export interface Provider {
  /** What its models are called, for use in sentences. */
  readonly name: string
  /** The same with its maker, as people choose it. */
  readonly label: string
  readonly description: string
  /** How people get a key; the key page follows. */
  readonly keyStep: string
  /** Where its users find their keys, and what it costs. */
  readonly keyPage: string
  readonly pricingPage: string

  begin(
    systemPrompt: string,
    history: readonly HistoryTurn[],
    question: string,
  ): ProviderConversation["nativeMessages"]
  buildProviderRequest(
    conversation: ProviderConversation,
    model: string,
    tools: readonly ToolDefinition[],
    maxTokens: number,
  ): object
  /** The text for the user in one event of a stream. */
  textIn(event: unknown): string
  /** Makes the events of a stream into the answer that would have come in one piece; null when they lack their end. */
  join(events: readonly unknown[]): unknown
  /** Throws a `ProviderResponseError` for an answer that is of no use. What has begun and was ended early says so below it. */
  parseProviderTurn(answer: unknown): ProviderTurn
  parseProviderUsage(answer: unknown): TokenCounts
  /** The messages that hand the results back, after the answer that asked for them as it came. */
  withResults(answer: unknown, results: readonly ToolCallResult[]): ProviderConversation["nativeMessages"]

  /** The names of the tools that a message calls, by the ids of the calls. */
  callsIn(message: NativeMessage): readonly (readonly [id: string, name: string])[]
  /** Replaces the results in a message; null when it is no message of results. */
  replaceResults(message: NativeMessage, replace: ReplaceResult): NativeMessage | null

  readonly modelPath: string
  /** Without the models that do not write texts. */
  models(answer: unknown): readonly ModelOption[]
}

type ReplaceResult = (result: unknown, call: { readonly id?: unknown; readonly name?: unknown }) => object

/** A message in the words of its provider. */
export type NativeMessage = Readonly<Record<string, unknown>>

export interface ProviderConversation {
  readonly provider: AssistantProviderId
  readonly systemPrompt: string
  readonly nativeMessages: readonly NativeMessage[]
}

/** One turn of an earlier conversation. */
export interface HistoryTurn {
  readonly role: "user" | "assistant"
  readonly text: string
}

export interface ToolDefinition {
  readonly name: string
  readonly description: string
  /** A JSON schema. */
  readonly parameters: { readonly properties?: object }
}

export interface ToolCall {
  readonly toolCallId: string
  readonly name: string
  /** As the model wrote them: nothing is known of them yet. */
  readonly args: unknown
}

export type ProviderTurn =
  | { readonly kind: "answer"; readonly text: string }
  | { readonly kind: "tool_calls"; readonly calls: readonly ToolCall[]; readonly text?: string }

/** What came of a call, as the model is told. */
export interface ToolCallResult {
  readonly toolCallId: string
  readonly name: string
  readonly result: unknown
  readonly isError: boolean
  readonly provenance?: object
}

export type TokenCounts = Pick<
  ProviderCallUsage,
  "inputTokens" | "outputTokens" | "cacheReadTokens" | "cacheWriteTokens"
>

export interface ModelOption {
  readonly id: string
  readonly label: string
}

/** A failure that a provider has reported, or that lies in what it sent; worded for the user. */
export class ProviderError extends Error {
  override readonly name: string = "ProviderError"
  readonly retryAfterSeconds: number | undefined

  constructor(message: string, retryAfterSeconds?: number) {
    super(message)
    this.retryAfterSeconds = retryAfterSeconds
  }
}

/** An answer that is of no use. */
export class ProviderResponseError extends ProviderError {
  override readonly name = "ProviderResponseError"
}

/** The same question mostly gets a better answer when it is asked again. */
export class PassingTrouble extends ProviderResponseError {}
