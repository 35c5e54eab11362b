/*
 * Passes the assistant's questions on to a model that the organisation pays for, and tells the
 * page whether there is one. A call first checks the session, then sends the request with the
 * server's own model and key, then copies the status and two headers and pipes the body through.
 * Whatever fails before the first byte becomes a refusal; after that, a failure can only cut the
 * connection or be told inside the stream.
 */
import type { ServerResponse } from "node:http"
import { buildProviderCall } from "../../protocol/providerCall.ts"
import type { ManagedProvider } from "../assistant/ManagedProvider.ts"
import { assistantRefusal } from "../assistant/refusals.ts"
import type { RequestContext, Router } from "../http/Router.ts"
import { Refusal } from "../Refusal.ts"
import type { Services } from "../Services.ts"
import { answered } from "./askedByAssistant.ts"

const session = "/api/v1/code-assistant/sessions/{sessionId}"
/** Conversations are long. */
const options = { reads: true, carriesText: true }
/** The page shows them; everything else is the provider's own affair. */
const passedOn = ["content-type", "retry-after"]

/** Language models that an organisation pays for are asked from here, so that its key stays here. */
export function providerCallRoutes(router: Router, services: Services): void {
  const { managedProvider, questions } = services

  router.on("GET /api/v1/code-assistant/provider-config", () => {
    if (!managedProvider) return { managed: false }
    const { provider, model } = managedProvider
    return { managed: true, provider, model }
  })

  const call = (
    {
      params,
      body,
      user,
      response,
    }: Pick<RequestContext<"/{sessionId}">, "params" | "body" | "user" | "response">,
    isStreamed: boolean,
  ) =>
    answered(async () => {
      if (!managedProvider)
        throw new Refusal("missing", "People ask language models with keys of their own here.")
      // Called for its check alone: somebody else's session ends here with 404, before the
      // organisation pays for anything.
      questions.find(params.sessionId, user.id)
      const gone = new AbortController()
      // When the page goes away, the provider's answer is aborted too, whether it is still awaited
      // or already being read. Close also fires after a normal end, when nothing is left to abort.
      response.once("close", () => gone.abort())
      const answer = await ask(managedProvider, body.record("request").value, isStreamed, gone.signal)
      response.statusCode = answer.status
      for (const name of passedOn) {
        const value = answer.headers.get(name)
        if (value !== null) response.setHeader(name, value)
      }
      // A provider that refuses a stream request sends an ordinary error body, so a break in that
      // must not be told as a stream event.
      await passOn(answer.body, response, isStreamed && answer.ok)
      return undefined
    })
  router.on(`POST ${session}/provider-call`, context => call(context, false), options)
  router.on(`POST ${session}/provider-call/stream`, context => call(context, true), options)
}

async function ask(
  { provider, model, key, address }: ManagedProvider,
  request: unknown,
  isStreamed: boolean,
  signal: AbortSignal,
): Promise<Response> {
  // The organisation pays for this model and no other. Gemini's stands in the address.
  const body = { ...Object(request), ...(provider !== "gemini" && { model }) }
  // The configured model was spread last, so it has replaced the one the page named. A missing
  // request has become an empty object.
  const call = buildProviderCall({ provider, address, key, model, body, isStreamed })
  // Fetch rejects when there is no answer at all, an abort included, and not for error statuses.
  // Those are sorted out below.
  const answer = await fetch(call.url, {
    method: "POST",
    headers: call.headers,
    body: JSON.stringify(call.body),
    signal,
  }).catch(() => undefined)
  if (!answer)
    throw assistantRefusal(
      "PROVIDER_REFUSED",
      "The organisation's language model cannot be reached. Try again later.",
    )
  // The page would take these for the user's own session.
  if (answer.status !== 401 && answer.status !== 403) return answer
  // Only a 403 has its body read for a reason; a 401 is told as a refusal of the key itself.
  // Should the provider quote the key, an ellipsis takes its place.
  const reason = answer.status === 403 ? await reasonIn(answer) : undefined
  throw assistantRefusal(
    "PROVIDER_REFUSED",
    `The language model refuses ${reason?.replaceAll(key, "…") ?? "the organisation's key"}. Please tell your administrator.`,
  )
}

/** Why a key that is right may not be used, in the provider's words. */
async function reasonIn(answer: Response): Promise<string | undefined> {
  // Object() lets null and plain values be read without throwing, so a body that is no JSON or has
  // another shape gives undefined.
  const body: unknown = await answer.json().catch(() => undefined)
  const message: unknown = Object(Object(body).error).message
  // The caller's sentence adds its own full stop, so "Request not allowed." loses the one it has.
  return typeof message === "string" && message !== "" ? `this: ${message.replace(/\.$/, "")}` : undefined
}

async function passOn(body: Response["body"], response: ServerResponse, isStream: boolean): Promise<void> {
  try {
    // When write reports a full buffer, reading pauses until drain. Close must end the wait too,
    // because drain does not come once the page is gone.
    for await (const part of body ?? [])
      if (!response.write(part))
        await new Promise(resolve => response.once("drain", resolve).once("close", resolve))
  } catch {
    // The status is already set and part of the body may be sent. A normal end would pass half an
    // answer off as a whole one.
    if (!isStream) return void response.destroy()
    const message = "The language model broke off its answer. Please ask again."
    const data = { errorCode: "PROVIDER_REFUSED", message, error: message, status: 502 }
    // The leading blank line ends an event that broke off halfway, so this one is parsed on its
    // own.
    response.write(`\n\nevent: proxy_error\ndata: ${JSON.stringify(data)}\n\n`)
  }
  response.end()
}
