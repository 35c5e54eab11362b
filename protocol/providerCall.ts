import type { AssistantProviderId } from "./routes/assistant.ts"

/**
 * Where language models are asked. A setting of this name says otherwise: for the page in `__KELVARIN_CONFIG__`, or with "VITE_" in
 * front when it is built; for the server in the environment.
 */
export const providerAddresses: Readonly<
  Record<AssistantProviderId, { readonly address: string; readonly setting: string }>
> = {
  openai: { address: "https://api.openai.com", setting: "OPENAI_API_URL" },
  claude: { address: "https://api.anthropic.com", setting: "ANTHROPIC_API_URL" },
  gemini: { address: "https://generativelanguage.googleapis.com", setting: "GEMINI_API_URL" },
}

interface ProviderQuestion {
  readonly provider: AssistantProviderId
  /** The base address. */
  readonly address: string
  readonly key: string
  readonly model: string
  /** As for an answer in one piece. */
  readonly body: object
  readonly isStreamed: boolean
}

export interface ProviderCall {
  readonly url: string
  readonly headers: Readonly<Record<string, string>>
  readonly body: object
}

/** The request that asks a provider, for whoever sends it: the page with its user's key, or the server with the organisation's. */
export function buildProviderCall({ address, key, body, ...question }: ProviderQuestion): ProviderCall {
  const call = calls[question.provider](question)
  return {
    url: address + call.path,
    headers: { "Content-Type": "application/json", ...keyHeaders(question.provider, key), ...call.headers },
    body: { ...body, ...call.switches },
  }
}

/** What shows a provider whose key it is. */
export function keyHeaders(provider: AssistantProviderId, key: string): Readonly<Record<string, string>> {
  switch (provider) {
    case "openai":
      return { Authorization: `Bearer ${key}` }
    case "claude":
      return {
        "x-api-key": key,
        "anthropic-version": "2023-06-01",
        "anthropic-dangerous-direct-browser-access": "true",
      }
    case "gemini":
      return { "x-goog-api-key": key }
  }
}

interface Specifics {
  readonly path: string
  readonly headers?: Readonly<Record<string, string>>
  /** What the body gets for an answer that comes bit by bit. */
  readonly switches?: object | false
}

const calls: Readonly<
  Record<AssistantProviderId, (question: Pick<ProviderQuestion, "model" | "isStreamed">) => Specifics>
> = {
  openai: ({ isStreamed }) => ({
    path: "/v1/chat/completions",
    switches: isStreamed && { stream: true, stream_options: { include_usage: true } },
  }),
  claude: ({ isStreamed }) => ({
    path: "/v1/messages",
    headers: { "anthropic-beta": "prompt-caching-2024-07-31" },
    switches: isStreamed && { stream: true },
  }),
  gemini: ({ model, isStreamed }) => ({
    path: `/v1beta/models/${encodeURIComponent(model)}:${isStreamed ? "streamGenerateContent?alt=sse" : "generateContent"}`,
  }),
}
