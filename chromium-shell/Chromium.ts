import { type ChildProcess, spawn } from "node:child_process"
import { randomUUID } from "node:crypto"
import type { Readable, Writable } from "node:stream"
import type { ProtocolMapping } from "devtools-protocol/types/protocol-mapping.d.ts"
import { findChromium } from "./findChromium.ts"

type Commands = ProtocolMapping.Commands
type Events = ProtocolMapping.Events

interface Message {
  readonly id?: number
  readonly method?: keyof Events
  readonly params?: unknown
  readonly sessionId?: string
  readonly result?: unknown
  readonly error?: { readonly message: string; readonly data?: string }
}

/** The last three load pages for an address bar, which our windows do not have. */
const switchedOff = [
  "AutofillServerCommunication",
  "CertificateTransparencyComponentUpdater",
  "DialMediaRouteProvider",
  "GlobalMediaControls",
  "LocalNetworkAccessChecks",
  "MediaRouter",
  "OptimizationHints",
  "Translate",
  "WebUIOmniboxAimPopup",
  "WebUIOmniboxFullPopup",
  "WebUIOmniboxPopup",
]

/** No request of Chromium's own may leave the machine, and no first-start page may come up. */
const quietSwitches = [
  "--disable-background-networking",
  "--disable-breakpad",
  "--disable-client-side-phishing-detection",
  "--disable-component-update",
  "--disable-default-apps",
  "--disable-domain-reliability",
  "--disable-extensions",
  `--disable-features=${switchedOff.join()}`,
  "--disable-search-engine-choice-screen",
  "--disable-sync",
  "--metrics-recording-only",
  "--no-default-browser-check",
  "--no-first-run",
  "--no-pings",
  "--password-store=basic",
  "--use-mock-keychain",
]

/** The window keeps working while it is hidden or covered. */
const awakeSwitches = [
  "--disable-background-timer-throttling",
  "--disable-backgrounding-occluded-windows",
  "--disable-renderer-backgrounding",
]

/** Neither a Chromium that hangs nor a program that it has opened may keep the application from ending. */
const patienceMs = 10_000

interface ChromiumOptions {
  /** The folder of Chromium's own data: local storage, cookies, cache. */
  readonly profile: string
  readonly headless: boolean
  readonly switches?: readonly string[]
  /** Opens a port for another DevTools client. Every account of this machine can use it, so only a test asks for it. */
  readonly watched?: boolean
}

/** A Chromium of our own, driven over a pipe, so that it ends with this process however that ends. */
export class Chromium {
  /** Where another DevTools client can connect when this Chromium is watched. */
  readonly address: Promise<string>
  /** Fails with what Chromium has said when it cannot run. */
  readonly ready: Promise<void>
  /** Until the last of its processes has ended, they write into the profile. */
  readonly ended: Promise<void>
  readonly process: ChildProcess
  readonly headless: boolean
  private readonly arguments: readonly string[]
  private readonly commands: Writable
  private readonly waiting = new Map<number, (answer: Message) => void>()
  private readonly listeners = new Map<string, Set<(params: never) => void>>()
  private readonly ownTargets = new Set<string>()
  private readonly opening = new Set<Promise<string>>()
  private lastId = 0

  constructor({ profile, headless, switches = [], watched = false }: ChromiumOptions) {
    this.headless = headless
    this.arguments = [
      `--user-data-dir=${profile}`,
      ...(headless ? ["--headless=new"] : []),
      ...(process.getuid?.() === 0 ? ["--no-sandbox", "--test-type"] : []),
      ...quietSwitches,
      ...awakeSwitches,
      ...switches,
    ]
    this.process = spawn(
      findChromium(),
      [
        "--remote-debugging-pipe",
        ...(watched ? ["--remote-debugging-port=0"] : []),
        "--no-startup-window",
        ...this.arguments,
      ],
      { stdio: ["ignore", "ignore", "pipe", "pipe", "pipe"] },
    )
    const [, , complaints, commands, answers] = this.process.stdio as unknown as [
      null,
      null,
      Readable,
      Writable,
      Readable,
    ]
    this.commands = commands
    // A write after Chromium's end is reported by its exit.
    commands.on("error", () => undefined)
    let said = ""
    // They all share its output, which closes with the last of them.
    this.ended = new Promise(resolve => this.process.once("close", () => resolve()))
    const failed = new Promise<never>((_, reject) => {
      this.process.once("error", reject)
      // Its last words may still be on their way when it ends.
      this.process.once("close", code => reject(new Error(`Chromium ended (code ${code}):\n${said.trim()}`)))
    })
    const address = new Promise<string>(resolve => {
      complaints.setEncoding("utf8").on("data", (piece: string) => {
        said = (said + piece).slice(-10_000)
        const [, found] = /DevTools listening on (ws:\S+)/.exec(said) ?? []
        if (found) resolve(found)
      })
    })
    this.address = Promise.race([address, failed])
    this.ready = Promise.race([failed, this.refuseForeignWindows().catch(() => failed)])
    for (const result of [this.address, this.ready]) result.catch(() => undefined)
    readMessages(answers, message => this.receive(message))
    // Nobody could reach its windows any more.
    answers.once("close", () => this.process.kill())
    this.process.once("exit", () => {
      const error = { message: "Chromium has ended" }
      for (const settle of this.waiting.values()) settle({ error })
      this.waiting.clear()
    })
  }

  send<Method extends keyof Commands>(
    method: Method,
    params?: Commands[Method]["paramsType"][0],
    sessionId?: string,
  ): Promise<Commands[Method]["returnType"]> {
    return new Promise((resolve, reject) => {
      if (this.process.exitCode !== null || this.process.signalCode !== null)
        return reject(new Error(`${method}: Chromium has ended`))
      const id = ++this.lastId
      this.waiting.set(id, ({ result, error }) => {
        if (error) reject(new Error(`${method}: ${error.message} ${error.data ?? ""}`.trim()))
        else resolve(result as Commands[Method]["returnType"])
      })
      this.commands.write(`${JSON.stringify({ id, method, params, sessionId })}\0`)
    })
  }

  on<Event extends keyof Events>(
    event: Event,
    listener: (params: Events[Event][0]) => void,
    sessionId = "",
  ): void {
    const key = `${sessionId} ${event}`
    const listeners = this.listeners.get(key) ?? new Set()
    this.listeners.set(key, listeners.add(listener))
  }

  /** Opens a window without tabs and address bar and gives its page. */
  async openWindow(width: number, height: number): Promise<DevToolsSession> {
    const opening = this.headless ? this.createTarget(width, height) : this.startAppWindow(width, height)
    this.opening.add(opening)
    try {
      const targetId = await opening
      this.ownTargets.add(targetId)
      const { sessionId } = await this.send("Target.attachToTarget", { targetId, flatten: true })
      return {
        targetId,
        send: (method, params) => this.send(method, params, sessionId),
        on: (event, listener) => this.on(event, listener, sessionId),
      }
    } finally {
      this.opening.delete(opening)
    }
  }

  async createTarget(width: number, height: number): Promise<string> {
    const { targetId } = await this.send("Target.createTarget", {
      url: "about:blank",
      newWindow: true,
      width,
      height,
    })
    return targetId
  }

  /** Only the command line opens such a window: a second start hands the request to this Chromium and ends. */
  async startAppWindow(width: number, height: number): Promise<string> {
    const address = `data:text/html,<title>Kelvarin Studio</title><!--${randomUUID()}-->`
    const created = new Promise<string>(resolve => {
      this.on("Target.targetCreated", ({ targetInfo }) => {
        if (decodeURI(targetInfo.url) === address) resolve(targetInfo.targetId)
      })
    })
    spawn(findChromium(), [...this.arguments, `--app=${address}`], { stdio: "ignore" })
    const targetId = await created
    const { windowId } = await this.send("Browser.getWindowForTarget", { targetId })
    await this.send("Browser.setWindowBounds", { windowId, bounds: { width, height } })
    return targetId
  }

  /** Closes every window that a page opens by itself; its address goes to the application (`Page.windowOpen`). */
  private async refuseForeignWindows(): Promise<void> {
    this.on("Target.targetCreated", async ({ targetInfo: { targetId, type, url } }) => {
      if (type !== "page" || url.startsWith("devtools:")) return
      await Promise.allSettled(this.opening)
      if (!this.ownTargets.has(targetId))
        await this.send("Target.closeTarget", { targetId }).catch(() => undefined)
    })
    await this.send("Target.setDiscoverTargets", { discover: true })
  }

  /** Closes every window and waits until what the pages have stored is on disk. */
  async close(): Promise<void> {
    this.send("Browser.close").catch(() => undefined)
    await Promise.race([this.ended, new Promise(resolve => setTimeout(resolve, patienceMs).unref())])
    this.process.kill("SIGKILL")
  }

  private receive(message: Message): void {
    if (message.id !== undefined) {
      const settle = this.waiting.get(message.id)
      this.waiting.delete(message.id)
      settle?.(message)
      return
    }
    const listeners = this.listeners.get(`${message.sessionId ?? ""} ${message.method}`)
    for (const listener of listeners ?? []) listener(message.params as never)
  }
}

let running: Chromium | undefined

export function startChromium(options: ChromiumOptions): Chromium {
  running = new Chromium(options)
  return running
}

export function runningChromium(): Chromium {
  if (!running) throw new Error("A window needs the application to be ready")
  return running
}

export async function closeChromium(): Promise<void> {
  await running?.close()
}

/** The commands and events of one window. */
export interface DevToolsSession {
  readonly targetId: string
  send<Method extends keyof Commands>(
    method: Method,
    params?: Commands[Method]["paramsType"][0],
  ): Promise<Commands[Method]["returnType"]>
  on<Event extends keyof Events>(event: Event, listener: (params: Events[Event][0]) => void): void
}

/** Messages follow each other, each ended by a null character. */
function readMessages(stream: Readable, receive: (message: Message) => void): void {
  let pieces: string[] = []
  stream.setEncoding("utf8").on("data", (data: string) => {
    const parts = data.split("\0")
    const rest = parts.pop() ?? ""
    for (const part of parts) {
      receive(JSON.parse(pieces.join("") + part))
      pieces = []
    }
    if (rest) pieces.push(rest)
  })
}
