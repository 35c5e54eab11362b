/*
 * Puts one conversation to a language model and gives back its turn, the token usage and a
 * function that builds the next conversation. A request is first fitted to the model's limits,
 * then sent either through the server or straight to the provider, and the reply is read whole or
 * as a stream. Asking again happens at three levels: a busy status is retried after a pause, a
 * refusal that teaches something about the model's limits leads to a newly fitted request, and a
 * `PassingTrouble` restarts the whole question once. Errors caused by the user's abort keep their
 * identity on the way up, so that no level mistakes them for a failure of the provider.
 */
import { buildProviderCall } from "../../protocol/providerCall.ts"
import type { AssistantProviderId, ProviderCallUsage } from "../../protocol/routes/assistant.ts"
import { readField, readText } from "../core/readField.ts"
import { type ContextBudget, compactToolRounds, contextBudget, estimateTokens } from "./compaction.ts"
import { askEditorApi, isAbort } from "./editorApi.ts"
import { parseStreamData, readEventStream } from "./eventStream.ts"
import { readAssistantKey } from "./keyStore.ts"
import { providerAddress } from "./providers/addresses.ts"
import { endedEarly } from "./providers/answers.ts"
import { learnFromRefusal, limitsOf } from "./providers/modelLimits.ts"
import {
  PassingTrouble,
  type ProviderConversation,
  ProviderError,
  ProviderResponseError,
  type ProviderTurn,
  type ToolCallResult,
  type ToolDefinition,
} from "./providers/Provider.ts"
import { ASSISTANT_PROVIDERS } from "./providers/providers.ts"
import { toProviderError } from "./providers/refusals.ts"
import { AssistantApiError, abortableDelay, parseRetryAfter, toAssistantApiError } from "./serverRequests.ts"
import { getAssistantModel, maxResponseTokens } from "./settings.ts"

/** One question to a language model. Only here does a request get the user's key. */

const MAX_REQUEST_JSON_CHARS = 1_200_000
/**
 * Counts the retries after the first request, so a provider that stays busy gets three requests in
 * a row.
 */
const PROVIDER_MAX_RETRIES = 2
/**
 * Multiplied by the number of the attempt: the pauses are 1000 ms, then 2000 ms.
 */
const PROVIDER_RETRY_DELAY_MS = 1000

/** Where the organisation pays, the server knows the key and sends the calls on. */
interface ManagedTarget {
  readonly sessionId: string
  readonly model: string
}

interface ProviderCallOptions {
  readonly tools: readonly ToolDefinition[]
  readonly signal: AbortSignal
  /**
   * When present, no key of the user is read and its model takes precedence over the one in the
   * settings.
   */
  readonly managed?: ManagedTarget | undefined
  /** A busy provider is asked again. */
  readonly onRetry: (status: number, attempt: number, attempts: number) => void
  /** With it the answer is streamed: called with all of its text so far, whenever that has grown. */
  readonly onText?: ((text: string) => void) | undefined
}

interface ProviderTurnResult {
  readonly turn: ProviderTurn
  readonly usage: ProviderCallUsage
  /** The conversation with the model's turn and what its calls have given. */
  advance(results: readonly ToolCallResult[]): ProviderConversation
}

export class MissingApiKeyError extends Error {
  override readonly name = "MissingApiKeyError"
  constructor() {
    super("No API key configured. Configure an AI provider to use the assistant.")
  }
}

/**
 * Asks at most twice, and the second time only after a `PassingTrouble`. If the question fails for
 * good after some text was streamed, that text becomes an ordinary answer with the error's message
 * below it, so the caller gets a result and no exception. With no text, or after an abort, the
 * error is thrown on.
 */
export async function callProvider(
  conversation: ProviderConversation,
  options: ProviderCallOptions,
): Promise<ProviderTurnResult> {
  const { provider } = conversation
  const key = options.managed ? "" : readAssistantKey(provider)
  // Stands before the `try`, so a missing key is reported before anything is sent.
  if (!options.managed && !key) throw new MissingApiKeyError()
  const model = options.managed?.model ?? getAssistantModel(provider)
  const startedAt = performance.now()
  // The longest text streamed so far, kept across both attempts. If the first broke off after 300
  // characters, the second reports nothing until it has 301, and if it fails sooner the 300 are
  // what the user keeps.
  let written = ""
  const onText =
    options.onText &&
    ((text: string) => {
      // Asked again, the model begins anew: what the user reads stays until there is more.
      if (text.length <= written.length) return
      written = text
      options.onText?.(text)
    })
  const askOnce = () => askModel(conversation, model, key, { ...options, onText })
  try {
    return await askOnce().catch(error => {
      if (error instanceof PassingTrouble) return askOnce()
      throw error
    })
  } catch (error) {
    const text = written.trim()
    if (text === "" || isAbort(error) || !(error instanceof Error)) throw error
    const turn = endedEarly(text, error.message)
    // The half answer is not added to the conversation: `advance` ignores its results and gives
    // back the one that was asked. The latency covers both attempts and the pauses between them.
    return { turn, usage: { provider, model, latencyMs: since(startedAt) }, advance: () => conversation }
  }
}

async function askModel(
  conversation: ProviderConversation,
  model: string,
  key: string,
  options: ProviderCallOptions,
): Promise<ProviderTurnResult> {
  const { tools, managed } = options
  const { provider } = conversation
  // Fits the conversation anew on each call, because the limits that shape the request may have
  // changed since the last refusal. The same goes for whether the model streams.
  const send = () => {
    const { conversation: fitted, body } = fitConversation(conversation, model, tools)
    const onText = limitsOf(model).streams ? options.onText : undefined
    return sendUntilNotBusy(fitted, model, key, body, { ...options, onText })
  }
  let sent = await send()
  // Ends as soon as a refusal teaches nothing new. A successful response has no `refusal`, so it
  // leaves the loop at once.
  while (sent.refusal && learnFromRefusal(model, sent.refusal)) sent = await send()
  const { response, refusal, startedAt, fitted } = sent
  if (!response.ok) throw refusalError(fitted, response, refusal, managed)

  // Only errors without wording for the user are reworded as a broken connection. A
  // `PassingTrouble` has to pass unchanged, since `callProvider` recognises it by its class and
  // asks again.
  const answer = await readAnswer(fitted, response, options.onText, managed).catch(error => {
    const isWorded = error instanceof ProviderError || error instanceof AssistantApiError
    throw isWorded || isAbort(error) ? error : brokenOff(fitted, error)
  })
  const { parseProviderTurn, parseProviderUsage, withResults } = ASSISTANT_PROVIDERS[provider]
  return {
    turn: parseProviderTurn(answer),
    usage: { provider, model, latencyMs: since(startedAt), ...parseProviderUsage(answer) },
    // Builds on the fitted conversation, not the one passed in, so old tool results that were left
    // out stay out in the next round.
    advance: results => ({
      ...fitted,
      nativeMessages: [...fitted.nativeMessages, ...withResults(answer, results)],
    }),
  }
}

function since(start: number): number {
  return Math.max(0, Math.round(performance.now() - start))
}

/** Makes the request; when it is too large for the model, with old results of tools left out. */
function fitConversation(
  conversation: ProviderConversation,
  model: string,
  tools: readonly ToolDefinition[],
): { readonly conversation: ProviderConversation; readonly body: object } {
  const { provider, nativeMessages } = conversation
  // Small models need half of their room for the question.
  const most = Math.floor(contextBudget(provider, model, 0).contextWindow / 2)
  // The smallest of three limits wins. With a setting of 16,000, a model limit of 8,000 and a
  // context window of 8,000, `most` is 4,000 and so is the result, which leaves the other half for
  // the question.
  const answerTokens = Math.min(maxResponseTokens.get(), limitsOf(model).answerTokens, most)
  const budget = contextBudget(provider, model, answerTokens)
  const attempt = (tried: ProviderConversation) => {
    const body = ASSISTANT_PROVIDERS[provider].buildProviderRequest(tried, model, tools, answerTokens)
    const { length } = JSON.stringify(body)
    // Two separate limits: the first caps the size of the JSON whatever the model, the second
    // compares the estimated tokens with the room left beside the reserved answer.
    const fits = length <= MAX_REQUEST_JSON_CHARS && estimateTokens(length) <= budget.inputLimit
    return { conversation: tried, body, length, fits }
  }
  let result = attempt(conversation)
  if (!result.fits) {
    // Compacting is tried once, and only when the full conversation does not fit. If there was no
    // round to compact, or the shorter request is still too large, nothing is sent and the error
    // below reports the size of the last attempt.
    const { messages, compactedRounds } = compactToolRounds(provider, nativeMessages)
    if (compactedRounds > 0) result = attempt({ ...conversation, nativeMessages: messages })
  }
  if (!result.fits) throw conversationTooLargeError(provider, model, result.length, budget)
  return result
}

function conversationTooLargeError(
  provider: AssistantProviderId,
  model: string,
  length: number,
  { contextWindow, inputLimit, outputReserve }: ContextBudget,
): ProviderResponseError {
  return new ProviderResponseError(
    `This conversation has grown too large to send to ${nameOf(provider)} (${model}): about ${estimateTokens(length)} tokens estimated, but the model's ${contextWindow}-token context leaves room for about ${inputLimit} after reserving ${outputReserve} for the response. Start a new request for a fresh, smaller context.`,
  )
}

async function sendUntilNotBusy(
  fitted: ProviderConversation,
  model: string,
  key: string,
  body: object,
  { managed, signal, onRetry, onText }: ProviderCallOptions,
) {
  for (let attempt = 1; ; attempt++) {
    // Taken anew for each attempt, so the latency reported by `askModel` leaves out the pauses and
    // the busy replies before.
    const startedAt = performance.now()
    const response = managed
      ? await sendThroughServer(managed, body, onText !== undefined, signal)
      : await sendDirectly(fitted.provider, model, key, body, onText !== undefined, signal)
    // The third attempt is returned even when it is busy too, and `askModel` then turns it into an
    // error.
    if (!isBusy(response.status) || attempt > PROVIDER_MAX_RETRIES) {
      // An error body that is not JSON becomes an empty object, so the status can still decide the
      // wording. The body of a successful response stays unread here, for `readAnswer` to consume.
      const refusal: unknown = response.ok ? undefined : await response.json().catch(() => ({}))
      return { fitted, response, refusal, startedAt }
    }
    onRetry(toldStatus(response.status), attempt, PROVIDER_MAX_RETRIES)
    await abortableDelay(attempt * PROVIDER_RETRY_DELAY_MS, signal)
  }
}

function sendThroughServer(
  { sessionId }: ManagedTarget,
  request: object,
  isStreamed: boolean,
  signal: AbortSignal,
): Promise<Response> {
  // The route is a template whose session is filled in from `params`. No key goes along.
  const route = "POST /api/v1/code-assistant/sessions/{sessionId}/provider-call"
  return askEditorApi(
    isStreamed ? `${route}/stream` : route,
    { params: { sessionId }, body: { request } },
    { signal },
  )
}

function sendDirectly(
  provider: AssistantProviderId,
  model: string,
  key: string,
  body: object,
  isStreamed: boolean,
  signal: AbortSignal,
): Promise<Response> {
  const address = providerAddress(provider)
  const { url, ...call } = buildProviderCall({ provider, address, key, model, body, isStreamed })
  // `fetch` rejects when no response arrives; a status such as 401 still resolves and is judged
  // later. The `ProviderError` made here is no `PassingTrouble`, so an unreachable provider is not
  // asked a second time.
  return fetch(url, { method: "POST", headers: call.headers, body: JSON.stringify(call.body), signal }).catch(
    error => {
      if (isAbort(error)) throw error
      throw new ProviderError(`Couldn't reach ${nameOf(provider)}. Check your connection, then ask again.`)
    },
  )
}

/** Claude has a status of its own for it. */
function isBusy(status: number): boolean {
  return toldStatus(status) === 503
}

/**
 * Folds 529 into 503, so that retries, `onRetry` and the final error treat both alike. Other
 * statuses pass unchanged; 429, for one, does not count as busy and is not retried after a pause.
 */
function toldStatus(status: number): number {
  return status === 529 ? 503 : status
}

/**
 * On a managed call a refusal may come from the server or from the provider behind it. An
 * `errorCode` in the body, or status 401, 403 or 423, marks it as the server's. On a direct call
 * the same 401 is the provider's, and is about the user's own key.
 */
function refusalError(
  { provider }: ProviderConversation,
  response: Pick<Response, "status" | "headers">,
  refusal: unknown,
  managed: ManagedTarget | undefined,
): Error {
  const isServersOwn =
    managed && (readText(refusal, "errorCode") || [401, 403, 423].includes(response.status))
  return isServersOwn
    ? toAssistantApiError(response, refusal, true)
    : toProviderError(nameOf(provider), {
        status: toldStatus(response.status),
        body: refusal,
        retryAfterSeconds: parseRetryAfter(response.headers),
        isManaged: managed !== undefined,
      })
}

/** Gives the answer as it would have come in one piece. */
async function readAnswer(
  conversation: ProviderConversation,
  response: Response,
  onText: ((piece: string) => void) | undefined,
  managed: ManagedTarget | undefined,
): Promise<unknown> {
  // The response's own type decides, not the request: a reply that is no event stream is read
  // whole even when streaming was asked for.
  if (!onText || !response.headers.get("Content-Type")?.includes("text/event-stream")) return response.json()
  const { textIn, join } = ASSISTANT_PROVIDERS[conversation.provider]
  const events: unknown[] = []
  let text = ""
  let complete: unknown
  let refusal: unknown
  await readEventStream(response, ({ name, data }) => {
    // After a refusal the remaining events are ignored; it is thrown once the stream has been
    // read.
    if (refusal) return
    if (name === "proxy_error") refusal = JSON.parse(data)
    else if (name === "complete") complete = JSON.parse(data)
    else {
      const event = parseStreamData(data)
      const error = readField(event, "error")
      if (error) throw reportedError(readText(error, "message"))
      events.push(event)
      text += textIn(event)
      // Passes on the whole text after each event, even when the event added none. The wrapper in
      // `callProvider` drops calls that bring nothing longer.
      onText(text)
    }
  })
  if (refusal) {
    // A refusal without a usable status counts as 502.
    const status = Number(readField(refusal, "status")) || 502
    throw refusalError(conversation, { status, headers: new Headers() }, refusal, managed)
  }
  // A `complete` event carries the finished answer and takes precedence over joining the pieces.
  const answer = complete ?? join(events)
  // What broke off in the middle would pass for a whole answer.
  if (!answer) throw brokenOff(conversation)
  return answer
}

/**
 * Being a `PassingTrouble`, it makes `callProvider` ask once more. The final full stop is removed
 * first, so "Overloaded." becomes "Overloaded. Ask again."
 */
function reportedError(message = "The provider reported an error"): ProviderResponseError {
  return new PassingTrouble(`${message.replace(/\.$/, "")}. Ask again.`)
}

function brokenOff({ provider }: ProviderConversation, reason?: unknown): ProviderResponseError {
  const name = nameOf(provider)
  return new ProviderResponseError(
    reason instanceof SyntaxError
      ? `${name} returned a response that could not be parsed as JSON. Ask again.`
      : `The connection to ${name} broke off before its answer was complete. Ask again.`,
  )
}

function nameOf(provider: AssistantProviderId): string {
  return ASSISTANT_PROVIDERS[provider].name
}
