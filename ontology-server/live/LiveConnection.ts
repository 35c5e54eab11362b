import { FrameImpl, type IRawFrameType, Parser } from "@stomp/stompjs"
import type { WebSocket } from "ws"

export interface Frame {
  readonly command: string
  readonly headers: Readonly<Record<string, string>>
  readonly body: string
}

/** What a connection tells its owner. */
interface ConnectionEvents {
  onFrame(frame: Frame): void
  onClose(): void
}

/** In characters, also when it comes in pieces. */
const longestFrame = 64 * 1024
/** In bytes: whoever does not read them is cut off, and asks for what was missed when it comes back. */
const longestWait = 1_000_000
/** Hidden pages send late. */
const longestSilence = 120_000

/**
 * One page: STOMP frames over the WebSocket transport of SockJS, where each message is a list of texts in JSON.
 */
export class LiveConnection {
  readonly #socket: WebSocket
  readonly #events: ConnectionEvents
  readonly #parser: Parser
  #frames: IRawFrameType[] = []
  #unfinished = 0
  #lastHeard = Date.now()

  constructor(socket: WebSocket, events: ConnectionEvents) {
    this.#socket = socket
    this.#events = events
    // The parser swallows what a handler throws, so frames wait until it has ended.
    this.#parser = new Parser(
      frame => this.#frames.push(frame),
      () => {},
    )
    socket.on("message", data => this.#receive(String(data)))
    socket.on("close", () => events.onClose())
    socket.on("error", () => socket.terminate())
    socket.send("o")
  }

  #receive(message: string): void {
    this.#lastHeard = Date.now()
    for (const text of textsIn(message) ?? []) {
      this.#unfinished += text.length
      // It would keep any number of letters until the frame ends.
      if (this.#unfinished > longestFrame) {
        this.cut()
        return
      }
      this.#parser.parseChunk(text)
      const frames = this.#frames
      if (frames.length > 0 || text.trim() === "") this.#unfinished = 0
      this.#frames = []
      for (const frame of frames) this.#events.onFrame(readFrame(frame))
    }
  }

  get isSilent(): boolean {
    return Date.now() - this.#lastHeard > longestSilence
  }

  /** Sends frames, written one after the other, or a sign of life. */
  send(text: string | Packed): void {
    if (this.#socket.readyState !== this.#socket.OPEN) return
    this.#socket.send(text instanceof Uint8Array ? text : pack(text), { binary: false })
    if (this.#socket.bufferedAmount > longestWait) this.cut()
  }

  /** The page learns why, unlike after a `cut`. */
  refuse(message: string): void {
    this.send(frameText("ERROR", { message }))
    this.end()
  }

  end(): void {
    this.#socket.close(1000)
  }

  cut(): void {
    this.#socket.terminate()
  }
}

/** Undefined for what no page sends. */
function textsIn(message: string): readonly string[] | undefined {
  try {
    const sent: unknown = JSON.parse(message)
    const texts = Array.isArray(sent) ? sent : [sent]
    return texts.filter(text => typeof text === "string")
  } catch {
    return undefined
  }
}

function readFrame(raw: IRawFrameType): Frame {
  const { command, headers, body } = FrameImpl.fromRawFrame(raw, true)
  return { command, headers, body }
}

export function frameText(command: string, headers: Readonly<Record<string, string>>, body = ""): string {
  return String(FrameImpl.marshall({ command, headers, body, escapeHeaderValues: true }))
}

type Packed = Uint8Array

/** Frames as they travel: many connections can be sent the same. */
export function pack(text: string): Packed {
  return Buffer.from(`a[${JSON.stringify(text)}]`)
}
