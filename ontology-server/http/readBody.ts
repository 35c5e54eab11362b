import type { IncomingMessage, ServerResponse } from "node:http"
import { runInThread } from "../owl/runInThread.ts"
import { Refusal } from "../Refusal.ts"
import type { Route } from "./Router.ts"

/** V8 holds no longer text; larger ontologies come as files. */
const longestText = 500 * 1024 * 1024
const longestUsual = 1024 * 1024
const longestStrangers = 64 * 1024
/** Longer ones hold a large text, which is read in a thread of its own. */
const largeBody = 20_000_000
/** Of all requests together that are being read or answered. A read text takes several times its length. */
const mostAtOnce = 800 * 1024 * 1024
/** What long texts leave to the others, so that nobody's text holds up everybody's edits. */
const keptForShort = 200 * 1024 * 1024
let heldBytes = 0

/** The JSON that a request carries, nothing for a form. Its memory counts until it is answered. */
export async function readBody(
  request: IncomingMessage,
  response: ServerResponse,
  { carriesText }: Route,
  isStranger: boolean,
): Promise<unknown> {
  if (request.headers["content-type"]?.startsWith("multipart/")) return {}
  const longest = isStranger ? longestStrangers : carriesText ? longestText : longestUsual
  let held = 0
  const hold = (length: number) => {
    if (length > longest) throw new Refusal("tooLarge", "This is too large to be sent as text.")
    const more = Math.max(0, length - held)
    if (heldBytes + more > (length > longestUsual ? mostAtOnce - keptForShort : mostAtOnce))
      throw new Refusal(
        "tooMany",
        "The server is busy with other large texts. Please try again in a moment.",
        { retryAfter: 10 },
      )
    heldBytes += more
    held += more
  }
  response.once("close", () => {
    heldBytes -= held
  })
  const expected = Number(request.headers["content-length"] ?? 0)
  hold(expected)
  if (!isStranger) giveUpLater(request, { after: 120_000, unlessBytes: 1 })
  // Memory takes no time until it is written to; putting large pieces together would hold up others.
  const large = expected > largeBody && new Uint8Array(new SharedArrayBuffer(expected))
  const chunks: Buffer[] = []
  let length = 0
  for await (const chunk of request.iterator({ destroyOnReturn: false })) {
    hold(length + chunk.length)
    if (large) large.set(chunk, length)
    else chunks.push(chunk)
    length += chunk.length
  }
  try {
    if (large) return await runInThread("parseRecord", large)
    const text = Buffer.concat(chunks).toString("utf8")
    return text.trim() === "" ? {} : JSON.parse(text)
  } catch (error) {
    if (error instanceof Refusal) throw error
    throw new Refusal("invalid", "The body of this request is no valid JSON.")
  }
}

/**
 * A request that never ends would keep its connection, and memory that others need, for ever. It is cut off when in any such time
 * fewer bytes of it have come.
 */
export function giveUpLater(
  request: IncomingMessage,
  { after, unlessBytes }: { readonly after: number; readonly unlessBytes: number },
): void {
  const { socket } = request
  let seen = socket.bytesRead
  const timer = setInterval(() => {
    if (request.complete) clearInterval(timer)
    else if (socket.bytesRead - seen < unlessBytes) socket.destroy()
    seen = socket.bytesRead
  }, after).unref()
  request.once("close", () => clearInterval(timer))
}
