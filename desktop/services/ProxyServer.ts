import { readFileSync } from "node:fs"
import {
  Agent,
  createServer,
  type IncomingMessage,
  type Server,
  type ServerResponse,
  request as sendRequest,
} from "node:http"
import { connect, type Socket } from "node:net"
import type { Duplex } from "node:stream"
import { crossOriginHeaders, preflightHeaders } from "../../protocol/crossOriginHeaders.ts"
import { isOwnAccount } from "../../protocol/isOwnAccount.ts"
import { isThisMachine } from "../../protocol/isThisMachine.ts"
import type { RunningService } from "../../protocol/records.ts"
import { findFreePort } from "./findFreePort.ts"
import { textOf } from "./textOf.ts"

/** What the proxy tells and asks the supervisor. */
export interface ProxiedServices {
  /**
   * Called when a plain request begins and again when it closes, so a long one counts as activity
   * at its end too. A tunnel reports only its opening.
   */
  noteActivity(activity: { readonly swrl: boolean }): void
  /**
   * Paired with `endRequest` for every plain request that passes the check and is no preflight.
   * Tunnels are not counted.
   */
  beginRequest(): void
  endRequest(): void
  resumeAfterIdle(): Promise<void>
  /**
   * The port in the answer is the one used from then on.
   */
  ensureSwrl(): Promise<RunningService>
}

interface ProxyOptions {
  readonly services: ProxiedServices
  /** The pages that may use the backend. */
  readonly allowedOrigins: () => readonly string[]
}

const DEFAULT_PROXY_PORT = 18085

/** Less than servers wait before they close an idle connection, so that none is closed under a request. */
const reuseMs = 10_000
/** Longer than a page waits before it uses a connection again. */
const keepAliveMs = 65_000

/** Every reply carries these; a header of the same name from the backend wins. */
const commonHeaders = { ...preflightHeaders, "Permissions-Policy": "unload=(self)", Vary: "Origin" }

/** Headers that belong to one connection, and the one that is the proxy's own to give. */
const notPassedOn = /^(connection|keep-alive|access-control-allow-origin)$/i

/** Gives the page one address for the whole backend, and starts what a request needs. */
export class ProxyServer {
  PROXY_PORT = DEFAULT_PROXY_PORT
  #desktopPort = 18083
  #swrlPort = 18084
  #server: Server | undefined
  /**
   * Holds the accepted connections, tunnels included, so that `stop` can cut them.
   */
  readonly #sockets = new Set<Socket>()
  readonly #agent = new Agent({ keepAlive: true, timeout: reuseMs })
  readonly #options: ProxyOptions

  constructor(options: ProxyOptions) {
    this.#options = options
  }

  /**
   * Resolves once the port is open and rejects if it cannot be opened. `#server` is set only after
   * that, so after a failed start `stop` has nothing to do.
   */
  async start(desktopPort: number, swrlPort: number, proxyPort?: number): Promise<void> {
    // A port of 0 keeps the earlier value.
    this.#desktopPort = desktopPort || this.#desktopPort
    this.#swrlPort = swrlPort || this.#swrlPort
    this.PROXY_PORT =
      proxyPort || (await findFreePort(DEFAULT_PROXY_PORT, [], "No free proxy port found near"))
    const server = createServer((request, response) => void this.#proxyHttp(request, response))
    server.on("upgrade", (request, socket, head) => this.#proxyWs(request, socket, head))
    server.on("connection", socket => this.#accept(socket))
    server.keepAliveTimeout = keepAliveMs
    // Uploads may take hours.
    server.requestTimeout = 0
    await new Promise<void>((resolve, reject) => {
      server.on("error", error => {
        console.error(`[Proxy] Failed to start: ${error.message}`)
        reject(error)
      })
      server.listen(this.PROXY_PORT, "127.0.0.1", resolve)
    })
    this.#server = server
    console.log(`[Proxy] Ready on http://127.0.0.1:${this.PROXY_PORT}`)
    console.log(`[Proxy]   /api/swrl/**    → :${this.#swrlPort}`)
    console.log(`[Proxy]   everything else → :${this.#desktopPort}`)
  }

  /** Cuts what is still under way: an open tunnel never ends by itself. */
  async stop(): Promise<void> {
    // The order matters: `close` takes no new connections but calls back only when the old ones
    // are gone, so they are destroyed before it is awaited. Clearing `#server` first makes a
    // second call return at once.
    const server = this.#server
    if (!server) return
    this.#server = undefined
    const closed = new Promise(resolve => server.close(resolve))
    for (const socket of this.#sockets) socket.destroy()
    this.#agent.destroy()
    await closed
  }

  /** Other accounts of this machine are not spoken with. */
  #accept(socket: Socket): void {
    if (!isOwnAccount(socket, readFileSync)) {
      socket.destroy()
      return
    }
    this.#sockets.add(socket)
    socket.once("close", () => this.#sockets.delete(socket))
  }

  /**
   * Refusals and preflights are answered before activity is noted, so neither can start or wake a
   * service.
   */
  async #proxyHttp(request: IncomingMessage, response: ServerResponse): Promise<void> {
    const { services } = this.#options
    if (!this.#mayAsk(request)) {
      refuse(request, response, 403, "Only Kelvarin Studio itself may use this address.")
      return
    }
    const headers = this.#ownHeaders(request)
    if (request.method === "OPTIONS") {
      response.writeHead(204, headers).end()
      return
    }
    // The path is rewritten first, and the choice of service goes by the result.
    const target = rewritePath(request.url ?? "/")
    const swrl = isRuleRequest(target)
    services.noteActivity({ swrl })
    services.beginRequest()
    // `close` comes after a finished reply as well as a broken one, so the count goes down once in
    // either case. It is set before the wait below, as the client may leave during it.
    response.once("close", () => {
      services.endRequest()
      services.noteActivity({ swrl })
    })
    try {
      if (swrl) await this.#startRuleService()
      else await services.resumeAfterIdle()
    } catch (error) {
      const reason = textOf(error)
      console.error(`[Proxy] Failed to start SWRL on demand: ${reason}`)
      refuse(request, response, 503, `SWRL reasoner unavailable: ${reason}`, headers)
      return
    }
    // If the client left during the wait, `close` has already fired, and the listener in
    // `#forward` that cancels the onward request would never run.
    if (!response.destroyed) this.#forward(request, response, { target, swrl, headers })
  }

  async #startRuleService(): Promise<void> {
    const { running, port } = await this.#options.services.ensureSwrl()
    // Caught in `#proxyHttp`, which turns it into a 503 with this text as the reason.
    if (!running) throw new Error("it is not part of this installation")
    // Somebody may have taken its port while it was stopped.
    this.#swrlPort = port
  }

  #forward(
    request: IncomingMessage,
    response: ServerResponse,
    route: { readonly target: string; readonly swrl: boolean; readonly headers: Headers },
  ): void {
    const port = route.swrl ? this.#swrlPort : this.#desktopPort
    // Built from the raw headers, so names keep their case and repeated ones stay separate. Only
    // Host changes, to the address really called.
    const forwarded = sendRequest({
      host: "127.0.0.1",
      port,
      method: request.method,
      path: route.target,
      headers: pairs(request.rawHeaders).flatMap(([name, value]) =>
        name.toLowerCase() === "host" ? [name, `127.0.0.1:${port}`] : [name, value],
      ),
      agent: this.#agent,
    })
    // A client that leaves takes the onward request down with it.
    response.once("close", () => forwarded.destroy())
    forwarded.once("response", answer => {
      // The backend's allowed origin is dropped here, so the proxy's own stands. For other names
      // the backend wins: if it sends `Permissions-Policy`, the one in `ours` is left out.
      const theirs = pairs(answer.rawHeaders).filter(([name]) => !notPassedOn.test(name))
      const names = new Set(theirs.map(([name]) => name.toLowerCase()))
      const ours = Object.entries(route.headers).filter(([name]) => !names.has(name.toLowerCase()))
      // A flat list of name, value, name, value; an object would have one key for two `Set-Cookie`
      // headers.
      response.writeHead(answer.statusCode ?? 502, answer.statusMessage, [...ours, ...theirs].flat())
      answer.pipe(response)
      // Half a reply must not pass as a whole one.
      answer.once("close", () => answer.complete || response.destroy())
    })
    forwarded.on("error", error => {
      // The client is gone or has its full reply, so there is nobody to tell. Otherwise an error
      // can be reported only while no headers are out; after that, cutting the connection is the
      // one sign left.
      if (response.destroyed || response.writableEnded) return
      console.error(`[Proxy] HTTP error → port ${port}: ${error.message}`)
      if (response.headersSent) response.destroy()
      else refuse(request, response, 502, `Backend unavailable: ${error.message}`, route.headers)
    })
    request.pipe(forwarded)
  }

  /**
   * Speaks to the service over a bare socket and repeats the request as it came, with path and
   * Host unchanged. It starts no service and uses the port known at this moment.
   */
  #proxyWs(request: IncomingMessage, client: Duplex, head: Buffer): void {
    // A socket error without a listener would end the whole process.
    client.on("error", () => client.destroy())
    if (!this.#mayAsk(request)) {
      // An upgrade comes with a socket and no response object, so the reply is written out by
      // hand.
      client.end("HTTP/1.1 403 Forbidden\r\nConnection: close\r\nContent-Length: 0\r\n\r\n")
      return
    }
    const { method, url = "/", httpVersion, rawHeaders } = request
    const swrl = isRuleRequest(url)
    const port = swrl ? this.#swrlPort : this.#desktopPort
    this.#options.services.noteActivity({ swrl })
    const backend = connect({ port, host: "127.0.0.1", noDelay: true })
    backend.once("connect", () => {
      const lines = pairs(rawHeaders).map(([name, value]) => `${name}: ${value}`)
      // The last element is itself a line break, so joining gives the blank line that ends the
      // headers. Node reads header bytes as latin1, and writing them so gives the same bytes back.
      backend.write([`${method} ${url} HTTP/${httpVersion}`, ...lines, "\r\n"].join("\r\n"), "latin1")
      // These bytes arrived together with the headers and must go out before the pipe brings later
      // ones.
      backend.write(head)
      client.pipe(backend).pipe(client)
    })
    backend.on("error", error => console.error(`[Proxy] WS error → port ${port}: ${error.message}`))
    // Either side closing closes the other. This also ends the client when the service refuses the
    // connection.
    backend.once("close", () => client.destroy())
    client.once("close", () => backend.destroy())
  }

  /** A web site that is open in the user's browser may not use the backend. */
  #mayAsk({ headers: { host, origin } }: IncomingMessage): boolean {
    // A request without an Origin passes on its host alone, as not every client sends one. The
    // list is asked for each time, so a change in it counts at once.
    return isThisMachine(host) && (origin === undefined || this.#options.allowedOrigins().includes(origin))
  }

  #ownHeaders({ headers: { origin } }: IncomingMessage): Headers {
    // The origin can be given back as it is, because `#mayAsk` has already found it in the list.
    // Without one the spread adds nothing.
    return { ...commonHeaders, ...(origin && crossOriginHeaders(origin)) }
  }
}

type Headers = Readonly<Record<string, string>>

export function rewritePath(target: string): string {
  // `/plugin-service/api/reasoner/x?y=1` becomes `/api/reasoner/x?y=1`; the slash after the first
  // prefix is kept.
  return target.startsWith("/plugin-service/api/reasoner/") ? target.slice("/plugin-service".length) : target
}

export function isRuleRequest(target: string): boolean {
  return target.startsWith("/api/swrl")
}

function pairs(rawHeaders: readonly string[]): readonly (readonly [string, string])[] {
  // `["Host", "a", "Accept", "b"]` becomes `[["Host", "a"], ["Accept", "b"]]`. The double brackets
  // are needed because `flatMap` takes one layer off.
  return rawHeaders.flatMap((name, index) =>
    index % 2 === 0 ? [[name, rawHeaders[index + 1] ?? ""] as const] : [],
  )
}

function refuse(
  request: IncomingMessage,
  response: ServerResponse,
  status: number,
  error: string,
  headers: Headers = {},
): void {
  // May be called only while no headers have been sent. The content type stands last so that none
  // in `headers` can replace it.
  response.writeHead(status, { ...headers, "Content-Type": "application/json" })
  response.end(JSON.stringify({ error }))
  // What is still being sent would otherwise hold up the next request on this connection.
  request.resume()
}
