/*
 * Runs a local HTTP server that plays three language model providers at once, told apart by the
 * first segment of the path. A request for a known provider is recorded, then checked for its key,
 * its model and whatever that provider refuses, and only then turned into a reply that the
 * provider's entry writes as JSON or as a stream of events. The list of requests is shared: the
 * handler fills it, the caller reads it, and it also decides whether a question counts as asked
 * again.
 */
import { createServer, type IncomingMessage, type ServerResponse } from "node:http"
import type { AddressInfo } from "node:net"
import { text as textOf } from "node:stream/consumers"
import { setTimeout as wait } from "node:timers/promises"
import { crossOriginHeaders, preflightHeaders } from "../../protocol/crossOriginHeaders.ts"
import { providerAddresses } from "../../protocol/providerCall.ts"
import type { AssistantProviderId } from "../../protocol/routes/assistant.ts"
import type { Reply } from "./conversation.ts"
import { type FakeProvider, fakeProviders } from "./providers.ts"
import { type Refusal, refusals } from "./refusals.ts"
import { reply } from "./reply.ts"

export interface FakeModel {
  /** The base address of each provider. */
  readonly addresses: Readonly<Record<AssistantProviderId, string>>
  /** The same as the settings that a page takes them from. */
  readonly settings: Readonly<Record<string, string>>
  /** Everything that was asked so far. */
  readonly requests: readonly FakeRequest[]
  close(): Promise<void>
}

interface FakeRequest {
  readonly provider: AssistantProviderId
  readonly key: string
  /**
   * What follows the provider's segment, with the query if there is one.
   */
  readonly path: string
  readonly body: unknown
}

/**
 * A language model for tests and tries: one script behind the formats of three providers, which refuses what they refuse. Each takes
 * any key that begins with its name, such as "claude-key". `pause` is the time between two words of a stream.
 */
export async function startFakeModel({ port = 0, pause = 0 } = {}): Promise<FakeModel> {
  const requests: FakeRequest[] = []
  const server = createServer((request, response) => {
    // Without this a body that is no JSON would end in an unhandled rejection. Destroying the
    // response lets the client see a broken connection instead of waiting on.
    answer(request, response, requests, pause).catch(error => {
      console.error("The fake model failed:", error)
      response.destroy()
    })
  })
  // Port 0 lets the system choose a free one, so the address can be read only once the server
  // listens.
  await new Promise<void>(resolve => server.listen(port, "127.0.0.1", resolve))
  const address = `http://127.0.0.1:${(server.address() as AddressInfo).port}`
  const addresses = { openai: `${address}/openai`, claude: `${address}/claude`, gemini: `${address}/gemini` }
  return {
    addresses,
    settings: Object.fromEntries(
      Object.entries(addresses).map(([provider, base]) => [
        providerAddresses[provider as AssistantProviderId].setting,
        base,
      ]),
    ),
    requests,
    close: () =>
      new Promise(resolve => {
        server.close(() => resolve())
        // `close` by itself waits for open connections, so a stream under way would hold it up.
        server.closeAllConnections()
      }),
  }
}

async function answer(
  request: IncomingMessage,
  response: ServerResponse,
  requests: FakeRequest[],
  pause: number,
): Promise<void> {
  const { method, url = "", headers } = request
  const allowed = crossOriginHeaders(headers.origin ?? "*")
  // Set before the first branch, so that refusals and unknown paths carry these headers too and a
  // page can read them.
  for (const [name, value] of Object.entries(allowed)) response.setHeader(name, value)
  if (method === "OPTIONS") {
    const asked = headers["access-control-request-headers"] ?? "*"
    return void response.writeHead(204, { ...preflightHeaders, "Access-Control-Allow-Headers": asked }).end()
  }
  // "/claude/v1/messages" gives "claude" and "/v1/messages". Anything else leaves both empty,
  // which ends in the 404 below.
  const [, name = "", path = ""] = /^\/(openai|claude|gemini)(\/.*)$/.exec(url) ?? []
  if (!isProvider(name)) return send(response, 404, { error: { message: "There is no such provider." } })
  const provider = fakeProviders[name]
  const body = method === "POST" ? JSON.parse(await textOf(request)) : {}
  const key = provider.keyIn(headers)
  // Has to come before the push, or each request would find itself. Requests that were refused
  // count as well.
  const isAskedAgain = requests.some(
    asked => asked.path === path && JSON.stringify(asked.body) === JSON.stringify(body),
  )
  requests.push({ provider: name, key, path, body })
  const refuse = ({ status, body, headers }: Refusal) => send(response, status, body, headers)
  if (!key.startsWith(name)) return refuse(refusals[name]["wrong key"])
  if (method === "GET") return send(response, 200, provider.modelList)
  // Taken from the body, or else from the path: "/models/some-model:streamGenerateContent" gives
  // "some-model".
  const model: string = body.model ?? /models\/([^:]+)/.exec(path)?.[1] ?? ""
  if (!provider.models.includes(model))
    return send(response, 404, { error: { message: `The model ${model} does not exist.` } })
  const fault = provider.refuse(body, model)
  if (fault) return refuse(fault)
  const said = reply(provider.read(body), isAskedAgain)
  if ("refusal" in said) return refuse(refusals[name][said.refusal])
  // A failing reply is refused outright when asked for whole, but as a stream it begins with
  // status 200 and fails on the way.
  if (body.stream === true || path.includes(":streamGenerateContent"))
    await stream(response, provider, said, pause)
  else if (said.fails) refuse(refusals[name].busy)
  else send(response, 200, provider.write(said))
}

async function stream(
  response: ServerResponse,
  provider: FakeProvider,
  said: Extract<Reply, { text: string }>,
  pause: number,
): Promise<void> {
  response.writeHead(200, { "Content-Type": "text/event-stream; charset=utf-8" })
  const whole = provider.stream(said)
  // Of ten events a failing stream sends the first five and then the error.
  const events = said.fails ? [...whole.slice(0, whole.length / 2), provider.streamError] : whole
  for (const [index, [event, data]] of events.entries()) {
    // The client may have gone during the last wait.
    if (response.destroyed) return
    // Of ten events those with index 0 to 5 go out, then the stream ends without its closing
    // events.
    if (said.breaksOff && index > events.length / 2) return void response.end()
    const name = event === undefined ? "" : `event: ${event}\n`
    response.write(`${name}data: ${typeof data === "string" ? data : JSON.stringify(data)}\n\n`)
    if (pause > 0) await wait(pause)
  }
  response.end()
}

function send(
  response: ServerResponse,
  status: number,
  body: object,
  headers: Refusal["headers"] = {},
): void {
  response.writeHead(status, { "Content-Type": "application/json", ...headers }).end(JSON.stringify(body))
}

function isProvider(name: string): name is AssistantProviderId {
  return Object.hasOwn(fakeProviders, name)
}
