/*
 * Runs `LiveConnection` against a real WebSocket on the local machine. `connect` builds both ends
 * for each test and collects the frames and the closing that the connection reports. The tests
 * then send texts as a page would, or stop reading, and poll until the effect has crossed the
 * socket.
 */
import { once } from "node:events"
import { expect, onTestFinished, test, vi } from "vitest"
import { WebSocket, WebSocketServer } from "ws"
import { type Frame, LiveConnection } from "./LiveConnection.ts"

/** A connection with a page that speaks as it likes. */
async function connect() {
  // Port 0 lets the system pick a free one, which is read back from `address()`.
  const server = new WebSocketServer({ port: 0, host: "127.0.0.1" })
  await once(server, "listening")
  onTestFinished(() => void server.close())
  const address = server.address()
  const page = new WebSocket(`ws://127.0.0.1:${typeof address === "object" ? address?.port : ""}`)
  onTestFinished(() => page.terminate())
  const [socket] = await once(server, "connection")
  const frames: Frame[] = []
  const onClose = vi.fn()
  const connection = new LiveConnection(socket, { onFrame: frame => frames.push(frame), onClose })
  await once(page, "open")
  return { page, connection, frames, onClose, say: (text: string) => page.send(JSON.stringify([text])) }
}

test("frames may come in pieces and several at once", async () => {
  const { frames, say } = await connect()
  // The first text is only a sign of life. The first frame is spread over three texts, and `\c` in
  // its header stands for a colon, hence `/a:b`. The last text ends it and brings a whole second
  // frame.
  for (const text of ["\n", "SEND\ndesti", "nation:/a\\cb\n\nÄ", "\0SEND\ndestination:/c\n\n\0\n"]) say(text)
  await expect.poll(() => frames).toHaveLength(2)
  expect(frames.map(({ headers, body }) => [headers.destination, body])).toEqual([
    ["/a:b", "Ä"],
    ["/c", ""],
  ])
})

// The limit is 65,536 characters. The first case passes it in one text, the second with its 66th
// text of 1,000, as no finished frame resets the count.
test.each<[string, readonly string[]]>([
  ["a frame that is too long", [`SEND\n\n${"x".repeat(70_000)}\0`]],
  ["one that never ends", Array.from({ length: 70 }, () => "x".repeat(1_000))],
])("%s ends the connection", async (_, texts) => {
  const { frames, onClose, say } = await connect()
  for (const text of texts) say(text)
  await expect.poll(() => onClose.mock.calls).toHaveLength(1)
  expect(frames).toEqual([])
})

test("whoever does not read is cut off before much is waiting", async () => {
  const { page, connection, onClose } = await connect()
  page.pause()
  for (let sent = 0; sent < 100 && onClose.mock.calls.length === 0; sent++) {
    connection.send("x".repeat(300_000))
    // Gives the event loop a turn, so that the closing can be noticed between two sends.
    await new Promise(setImmediate)
  }
  expect(onClose).toHaveBeenCalled()
})
