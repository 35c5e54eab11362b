/*
 * Holds a ready answer for each way in which a provider may refuse, and the three functions that
 * build such answers in each provider's form. The table is filled once, when the module loads, and
 * picked from by provider and name. The same functions serve providers.ts for refusals that depend
 * on the body of a request. They can be called above the place where they stand, as function
 * declarations are hoisted.
 */
import type { AssistantProviderId } from "../../protocol/routes/assistant.ts"

/** What the real services answer when they refuse something, word for word where their users often meet it. */
export interface Refusal {
  /**
   * The HTTP status. Alone it does not tell refusals apart: three of OpenAI's share 429.
   */
  readonly status: number
  readonly body: object
  readonly headers?: Readonly<Record<string, string>>
}

/**
 * All but “wrong key” are also words of a question: the script in reply.ts puts what it finds in
 * small letters and takes it for one of these names. A new name that is to be asked for needs
 * small letters here and a place in that pattern.
 */
export type RefusalName =
  "busy" | "limit" | "lasting limit" | "no credit" | "too long" | "not here" | "wrong key" | "old key"

/**
 * Stands above the table, which reads it while the module loads. Gemini gives a bad key the same
 * 400 and `INVALID_ARGUMENT` as a prompt that is too long, so besides the message only this reason
 * tells them apart.
 */
const invalidKey = [{ "@type": "type.googleapis.com/google.rpc.ErrorInfo", reason: "API_KEY_INVALID" }]

/**
 * The types demand every name for every provider. Some entries differ less than their names:
 * OpenAI's two limits share status, type and code and differ in the message alone, Claude's two
 * key refusals are equal, and so are Gemini's “lasting limit” and “too long”. How long to wait
 * stands in a different place each time: in OpenAI's message, in Claude's `Retry-After` header,
 * and in Gemini's `retryDelay` as well as its message.
 */
export const refusals: Readonly<Record<AssistantProviderId, Readonly<Record<RefusalName, Refusal>>>> = {
  openai: {
    busy: openAi(503, "That model is currently overloaded with other requests.", { type: "server_error" }),
    limit: openAi(
      429,
      "Rate limit reached for gpt-4.1 in organization org-7d1f on tokens per min (TPM): Limit 30000, Used 28342, Requested 5679. Please try again in 8.042s. Visit https://platform.openai.com/account/rate-limits to learn more.",
      { type: "tokens", code: "rate_limit_exceeded" },
    ),
    "lasting limit": openAi(
      429,
      "Request too large for gpt-4.1 in organization org-7d1f on tokens per min (TPM): Limit 30000, Requested 36012. The input or output tokens must be reduced in order to run successfully.",
      { type: "tokens", code: "rate_limit_exceeded" },
    ),
    "no credit": openAi(
      429,
      "You exceeded your current quota, please check your plan and billing details. For more information on this error, read the docs: https://platform.openai.com/docs/guides/error-codes/api-errors.",
      { type: "insufficient_quota", code: "insufficient_quota" },
    ),
    "too long": openAi(
      400,
      "This model's maximum context length is 8192 tokens. However, you requested 12114 tokens (3922 in the messages, 8192 in the completion). Please reduce the length of the messages or completion.",
      { param: "messages", code: "context_length_exceeded" },
    ),
    "not here": openAi(403, "Country, region, or territory not supported", {
      type: "request_forbidden",
      code: "unsupported_country_region_territory",
    }),
    "wrong key": openAi(
      401,
      "Incorrect API key provided: wrong-**7d1f. You can find your API key at https://platform.openai.com/account/api-keys.",
      { code: "invalid_api_key" },
    ),
    "old key": openAi(401, "Your API key has expired.", { code: "invalid_api_key" }),
  },
  claude: {
    busy: claude(529, "overloaded_error", "Overloaded"),
    limit: claude(
      429,
      "rate_limit_error",
      "This request would exceed the rate limit for your organization (7d1f) of 30,000 input tokens per minute. For details, refer to: https://docs.anthropic.com/en/api/rate-limits. You can see the response headers for current usage. Please reduce the prompt length or the maximum tokens requested, or try again later.",
      { "Retry-After": "37" },
    ),
    "lasting limit": claude(413, "request_too_large", "Request exceeds the maximum size"),
    "no credit": claude(
      400,
      "invalid_request_error",
      "Your credit balance is too low to access the Anthropic API. Please go to Plans & Billing to upgrade or purchase credits.",
    ),
    "too long": claude(400, "invalid_request_error", "prompt is too long: 208310 tokens > 200000 maximum"),
    "not here": claude(403, "forbidden", "Request not allowed"),
    "wrong key": claude(401, "authentication_error", "invalid x-api-key"),
    "old key": claude(401, "authentication_error", "invalid x-api-key"),
  },
  gemini: {
    busy: gemini(503, "UNAVAILABLE", "The model is overloaded. Please try again later."),
    limit: gemini(
      429,
      "RESOURCE_EXHAUSTED",
      "You exceeded your current quota, please check your plan and billing details. For more information on this error, head to: https://ai.google.dev/gemini-api/docs/rate-limits.\n* Quota exceeded for metric: generativelanguage.googleapis.com/generate_content_free_tier_requests, limit: 10, model: gemini-2.5-flash\nPlease retry in 23.4s.",
      [{ "@type": "type.googleapis.com/google.rpc.RetryInfo", retryDelay: "23s" }],
    ),
    "lasting limit": gemini(
      400,
      "INVALID_ARGUMENT",
      "The input token count (1200034) exceeds the maximum number of tokens allowed (1048576).",
    ),
    "no credit": gemini(
      400,
      "FAILED_PRECONDITION",
      "Gemini API free tier is not available in your country. Please enable billing on your project in Google AI Studio.",
    ),
    "too long": gemini(
      400,
      "INVALID_ARGUMENT",
      "The input token count (1200034) exceeds the maximum number of tokens allowed (1048576).",
    ),
    "not here": gemini(400, "FAILED_PRECONDITION", "User location is not supported for the API use."),
    "wrong key": gemini(
      400,
      "INVALID_ARGUMENT",
      "API key not valid. Please pass a valid API key.",
      invalidKey,
    ),
    "old key": gemini(400, "INVALID_ARGUMENT", "API key expired. Please renew the API key.", invalidKey),
  },
}

/**
 * The last argument names only what differs from the usual. Defaults stand in for fields left out,
 * while a null that is passed stays null.
 */
export function openAi(
  status: number,
  message: string,
  {
    type = "invalid_request_error",
    param = null,
    code = null,
  }: Partial<Record<"type" | "param" | "code", string | null>>,
): Refusal {
  // All four fields are sent, null or not, so a reader finds `param` and `code` present even where
  // they say nothing.
  return { status, body: { error: { message, type, param, code } } }
}

/**
 * Takes the kind of error before the message, the other way round from `openAi`, and both are
 * strings, so a swap would go unnoticed by the types.
 */
export function claude(
  status: number,
  type: string,
  message: string,
  headers: Refusal["headers"] = {},
): Refusal {
  // The outer `type` is the same for every error; what went wrong is told by the inner one.
  return { status, body: { type: "error", error: { type, message }, request_id: "req_7d1f" }, headers }
}

/**
 * `code` is the number and `status` the word, so it is `code` that becomes the `status` of the
 * refusal.
 */
export function gemini(code: number, status: string, message: string, details?: readonly object[]): Refusal {
  // The number is repeated in the body. `details` is left out altogether when not given.
  return { status: code, body: { error: { code, message, status, ...(details && { details }) } } }
}
