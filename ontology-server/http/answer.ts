import type { IncomingMessage, ServerResponse } from "node:http"
import { Fields } from "./Fields.ts"
import { HttpError } from "./HttpError.ts"
import type { Router } from "./Router.ts"
import type { User } from "./User.ts"

/** V8 holds no longer text; larger ontologies come as files. */
const longestBody = 500 * 1024 * 1024

/** Finds the route of a request, runs it and sends what it gives, or its refusal. */
export async function answer(
  router: Router,
  request: IncomingMessage,
  response: ServerResponse,
  identify: (request: IncomingMessage) => User | undefined,
): Promise<void> {
  try {
    const { pathname, searchParams } = new URL(request.url ?? "/", "http://server")
    const path = pathname.startsWith("/plugin-service/") ? pathname.slice("/plugin-service".length) : pathname
    const found = router.find(request.method ?? "GET", path)
    const user = identify(request)
    if (!user && !found?.route.open) throw new HttpError(401, "Please sign in again.")
    if (!found) throw new HttpError(404, "The server does not know this request.")
    const result = await found.route.handler({
      params: found.params,
      query: new Fields(Object.fromEntries(searchParams)),
      body: new Fields(await readJson(request)),
      user: user ?? { id: "", name: "", email: "", isAdministrator: false },
      request,
      response,
    })
    if (!response.headersSent) send(response, 200, result ?? { success: true })
  } catch (error) {
    refuse(request, response, error)
  }
}

function refuse(request: IncomingMessage, response: ServerResponse, error: unknown): void {
  if (response.headersSent || response.destroyed) {
    // Too late for a status: a cut connection is the only way to say that the answer is not whole.
    response.destroy()
    return
  }
  if (!(error instanceof HttpError))
    console.error(`${request.method} ${request.url?.split("?")[0]} failed:`, error)
  const { status, message, extra } =
    error instanceof HttpError
      ? error
      : new HttpError(500, "The server could not finish this. Please try again.")
  // What is left of a refused upload is not read.
  if (!request.complete) response.setHeader("Connection", "close")
  send(response, status, { error: message, message, ...extra })
}

function send(response: ServerResponse, status: number, record: object): void {
  const text = JSON.stringify(record)
  response.writeHead(status, {
    "Content-Type": "application/json; charset=utf-8",
    "Content-Length": Buffer.byteLength(text),
    "Cache-Control": "no-store",
  })
  response.end(response.req.method === "HEAD" ? undefined : text)
}

async function readJson(request: IncomingMessage): Promise<unknown> {
  if (request.method === "GET" || request.method === "HEAD") return {}
  if (request.headers["content-type"]?.startsWith("multipart/")) return {}
  const chunks: Buffer[] = []
  let length = 0
  for await (const chunk of request) {
    length += chunk.length
    if (length > longestBody) throw new HttpError(413, "This is too large to be sent as text.")
    chunks.push(chunk)
  }
  const text = Buffer.concat(chunks).toString("utf8")
  if (text.trim() === "") return {}
  try {
    return JSON.parse(text)
  } catch {
    throw new HttpError(400, "The body of this request is no valid JSON.")
  }
}
