import type { IncomingMessage, ServerResponse } from "node:http"
import { runInThread } from "../owl/runInThread.ts"
import type { User } from "../projects/User.ts"
import { Refusal } from "../Refusal.ts"
import { SharedRoom } from "../SharedRoom.ts"
import { timeSlices } from "../timeSlices.ts"
import type { Route } from "./Router.ts"

const megabyte = 1024 * 1024
/** V8 holds no longer text; larger ontologies come as files. */
const longestText = 500 * megabyte
const longestUsual = megabyte
const longestStrangers = 64 * 1024
/** Longer ones hold a large text, which is read in a thread of its own. */
const largeBody = 5_000_000
/** For what is being read or answered. A read text takes several times its length. */
const room = new SharedRoom({
  all: { size: 800 * megabyte, keptForShort: 200 * megabyte },
  each: { size: 550 * megabyte, keptForShort: 50 * megabyte },
})

/** The JSON that a request carries, nothing for a form. What has come of it takes its room until it is answered. */
export async function readBody(
  request: IncomingMessage,
  response: ServerResponse,
  { carriesText }: Route,
  asker: User | undefined,
): Promise<unknown> {
  if (request.headers["content-type"]?.startsWith("multipart/")) return {}
  const longest = !asker ? longestStrangers : carriesText ? longestText : longestUsual
  const owner = asker?.id ?? ""
  let length = 0
  const refuseUnlessFits = (more: number) => {
    if (length + more > longest) throw new Refusal("tooLarge", "This is too large to be sent as text.")
    if (!room.has(owner, more, length + more > longestUsual))
      throw new Refusal(
        "tooMany",
        "The server is busy with other large texts. Please try again in a moment.",
        { retryAfter: 10 },
      )
  }
  let taken = 0
  let isAwaited = true
  response.once("close", () => {
    isAwaited = false
    room.free(owner, taken)
  })
  const expected = Number(request.headers["content-length"] ?? 0)
  refuseUnlessFits(expected)
  if (asker) giveUpLater(request, { after: 120_000, unlessBytes: 1_200_000 })
  let chunks: Uint8Array[] = []
  let large: Uint8Array | undefined
  for await (const chunk of request.iterator({ destroyOnReturn: false })) {
    refuseUnlessFits(chunk.length)
    // Whoever has left a last edit behind has closed the connection, and it still counts.
    if (isAwaited) {
      room.take(owner, chunk.length)
      taken += chunk.length
    }
    if (!large) chunks.push(chunk)
    else large.set(chunk, length)
    length += chunk.length
    // Putting all pieces together at the end would hold up others.
    if (!large && length > largeBody && expected > largeBody) {
      large = new Uint8Array(new SharedArrayBuffer(expected))
      large.set(Buffer.concat(chunks))
      chunks = []
    }
  }
  // Some senders do not say ahead how much it will be.
  if (length > largeBody) large ??= await inShared(chunks, length)
  try {
    if (large) return await runInThread("parseRecord", large)
    const text = Buffer.concat(chunks).toString("utf8")
    return text.trim() === "" ? {} : JSON.parse(text)
  } catch (error) {
    if (error instanceof Refusal) throw error
    throw new Refusal("invalid", "The body of this request is no valid JSON.")
  }
}

async function inShared(chunks: readonly Uint8Array[], length: number): Promise<Uint8Array> {
  const whole = new Uint8Array(new SharedArrayBuffer(length))
  const pause = timeSlices()
  let place = 0
  for (const chunk of chunks) {
    whole.set(chunk, place)
    place += chunk.length
    if (pause.isDue) await pause.take()
  }
  return whole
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
