import { type IncomingMessage, STATUS_CODES } from "node:http"
import type { Duplex } from "node:stream"
import { type WebSocket, WebSocketServer } from "ws"
import { Refusal } from "../Refusal.ts"
import type { Admission } from "./Admission.ts"

/** In bytes. Frames may hold 64 KB, and as JSON text a little more. */
const longestMessage = 256 * 1024

/** The address of a WebSocket of SockJS, with two words that the page makes up. */
const address = /^\/ws\/[^/.]+\/[^/.]+\/websocket(?:\?|$)/

/** Takes in the live connections of pages; without `live`, in the desktop, there are none. */
export function liveConnections(
  admission: Admission,
  live: { accept(socket: WebSocket): void } | undefined,
): (request: IncomingMessage, socket: Duplex, head: Buffer) => void {
  const sockets = new WebSocketServer({ noServer: true, maxPayload: longestMessage })
  return (request, socket, head) => {
    // A page may be gone before it is answered.
    socket.on("error", () => socket.destroy())
    try {
      admission.checkSender(request)
      if (!live || !address.test(request.url ?? "")) refuse(socket, 404)
      else sockets.handleUpgrade(request, socket, head, opened => live.accept(opened))
    } catch (error) {
      refuse(socket, error instanceof Refusal ? 403 : 500)
    }
  }
}

function refuse(socket: Duplex, status: number): void {
  socket.end(`HTTP/1.1 ${status} ${STATUS_CODES[status]}\r\nConnection: close\r\nContent-Length: 0\r\n\r\n`)
}
