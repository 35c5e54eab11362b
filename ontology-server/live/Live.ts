import type { WebSocket } from "ws"
import {
  type LiveReports,
  type LiveTopic,
  type LiveTopics,
  liveAddress,
  readLiveAddress,
  reportChecks,
  topicChecks,
} from "../../protocol/liveTopics.ts"
import type { User } from "../projects/User.ts"
import { type Frame, frameText, LiveConnection, pack } from "./LiveConnection.ts"

export interface TopicName {
  readonly name: LiveTopic
  /** What it is about. */
  readonly id: string
}

/** What a page says about an ontology. */
type Report = {
  readonly [Name in keyof LiveReports]: {
    readonly name: Name
    readonly id: string
    readonly message: LiveReports[Name]
  }
}[keyof LiveReports]

/** The page knows the first three; after any other word it tries again for ever. */
export type EntryRefusal = "AUTH_MISSING" | "AUTH_EXPIRED" | "AUTH_INVALID" | "MAINTENANCE"

/** Whoever it belongs to now, or why that is nobody any more. */
export type LiveSession = () => User | EntryRefusal

type Greeting = () => readonly object[]

interface LiveRules {
  enter(token: string): LiveSession
  /** Asked at each subscription, and again before each message. */
  mayHear(user: User, topic: TopicName): boolean
  /** Has ready what a new subscriber is told first, and says it in the moment of subscribing. */
  greet(topic: TopicName, user: User, headers: Frame["headers"]): Greeting | Promise<Greeting>
  /** Only from people who may read the ontology. */
  hear(page: Page, user: User, report: Report): void
  /** A page is gone, or has lost the right to a topic. */
  left(page: Page, topic?: TopicName): void
}

interface Subscriber {
  readonly page: Page
  readonly id: string
  readonly address: string
  readonly topic: TopicName
}

/** Somebody's open window. */
export class Page {
  readonly connection: LiveConnection
  /** By the ids that the page has given them. */
  readonly subscriptions = new Map<string, Subscriber>()
  readonly since = Date.now()
  session: LiveSession | undefined

  constructor(connection: LiveConnection) {
    this.connection = connection
  }

  /** Undefined before the sign-in. When the session is over, so is the connection. */
  findUser(): User | undefined {
    const user = this.session?.()
    if (typeof user !== "string") return user
    this.connection.refuse(user)
    return undefined
  }
}

interface Told {
  readonly address: string
  readonly body: string
  readonly isFor: (user: User) => boolean
}

/** Whoever edits does not wait until all others are told. */
const gatheringTime = 20
const heartBeat = 10_000
const longestEntry = 15_000

/** Tells pages what happens, each only what its user may know. */
export class Live {
  readonly #rules: LiveRules
  readonly #pages = new Set<Page>()
  /** By the address of their topic. */
  readonly #subscribers = new Map<string, Set<Subscriber>>()
  #told: Told[] = []
  #timer: NodeJS.Timeout | undefined
  #messages = 0
  readonly #heartBeat = setInterval(() => this.#beat(), heartBeat).unref()

  constructor(rules: LiveRules) {
    this.#rules = rules
  }

  /** Everybody who has signed in, once for each window. */
  get users(): readonly { readonly page: Page; readonly user: User }[] {
    return [...this.#pages].flatMap(page => {
      const user = page.findUser()
      return user ? { page, user } : []
    })
  }

  accept(socket: WebSocket): void {
    const connection = new LiveConnection(socket, {
      onFrame: frame => this.#handle(page, frame),
      onClose: () => this.#forget(page),
    })
    const page = new Page(connection)
    this.#pages.add(page)
  }

  /** Tells all who listen, or those of them whom it is for. */
  tell<Name extends LiveTopic>(
    name: Name,
    id: string,
    message: LiveTopics[Name],
    isFor: (user: User) => boolean = () => true,
  ): void {
    const address = liveAddress(name, id)
    if (!this.#subscribers.has(address)) return
    this.#told.push({ address, body: JSON.stringify(message), isFor })
    this.#timer ??= setTimeout(() => this.#send(), gatheringTime)
  }

  isHeard(name: LiveTopic, id: string): boolean {
    return this.#subscribers.has(liveAddress(name, id))
  }

  /** One text for each page; as most pages have subscribed in the same order, it is mostly the same. */
  #send(): void {
    clearTimeout(this.#timer)
    this.#timer = undefined
    const told = this.#told
    this.#told = []
    const texts = new Map<Page, string>()
    for (const { address, body, isFor } of told) {
      const frames = new Map<string, string>()
      const number = ++this.#messages
      for (const subscriber of [...(this.#subscribers.get(address) ?? [])]) {
        const { page, id, topic } = subscriber
        const user = page.findUser()
        if (user && !this.#rules.mayHear(user, topic)) this.#refuse(subscriber)
        else if (user && isFor(user)) {
          const frame = frames.get(id) ?? messageFrame(subscriber, number, body)
          frames.set(id, frame)
          texts.set(page, (texts.get(page) ?? "") + frame)
        }
      }
    }
    const packed = new Map<string, Uint8Array>()
    for (const [page, text] of texts) {
      const bytes = packed.get(text) ?? pack(text)
      packed.set(text, bytes)
      page.connection.send(bytes)
    }
  }

  #handle(page: Page, { command, headers, body }: Frame): void {
    const { connection } = page
    if (!page.session) {
      this.#enter(page, headers)
      return
    }
    const user = page.findUser()
    if (!user) return
    const { id = "", destination = "", receipt } = headers
    if (command === "SUBSCRIBE") this.#subscribe(page, id, destination, headers)
    if (command === "UNSUBSCRIBE") this.#unsubscribe(page.subscriptions.get(id))
    if (command === "SEND") this.#hear(page, user, destination, body)
    if (receipt !== undefined) connection.send(frameText("RECEIPT", { "receipt-id": receipt }))
    if (command === "DISCONNECT") connection.end()
  }

  #enter(page: Page, { Authorization = "" }: Frame["headers"]): void {
    const token = /^Bearer +(\S+)$/i.exec(Authorization)?.[1]
    page.session = token ? this.#rules.enter(token) : () => "AUTH_MISSING"
    if (page.findUser())
      page.connection.send(
        frameText("CONNECTED", { version: "1.2", "heart-beat": `${heartBeat},${heartBeat}` }),
      )
  }

  #subscribe(page: Page, id: string, address: string, headers: Frame["headers"]): void {
    const topic = readLiveAddress(topicChecks, address)
    if (!topic) {
      this.#reportRefusal(page, address)
      return
    }
    const subscriber: Subscriber = { page, id, address, topic }
    /** Undefined when it was refused, or when the page has thought better of it meanwhile. */
    const findListener = () => {
      const user = page.findUser()
      if (user && !this.#rules.mayHear(user, topic)) this.#refuse(subscriber)
      return page.subscriptions.get(id) === subscriber ? user : undefined
    }
    this.#unsubscribe(page.subscriptions.get(id))
    page.subscriptions.set(id, subscriber)
    const user = findListener()
    if (!user) return
    const begin = (greeting: Greeting) => {
      if (!findListener()) return
      // All this in one go: so nothing is missed, and nothing comes twice.
      this.#send()
      const others = this.#subscribers.get(address)
      if (others) others.add(subscriber)
      else this.#subscribers.set(address, new Set([subscriber]))
      const frames = greeting().map(message =>
        messageFrame(subscriber, ++this.#messages, JSON.stringify(message)),
      )
      if (frames.length > 0) page.connection.send(frames.join(""))
    }
    const greeting = this.#rules.greet(topic, user, headers)
    // With its next frame the page may say something that it has to hear itself.
    if (typeof greeting === "function") begin(greeting)
    else void greeting.catch(nothingToSay).then(begin)
  }

  #unsubscribe(subscriber: Subscriber | undefined): void {
    if (!subscriber) return
    const { page, id, address } = subscriber
    page.subscriptions.delete(id)
    const others = this.#subscribers.get(address)
    others?.delete(subscriber)
    if (others?.size === 0) this.#subscribers.delete(address)
  }

  /** The page is told, so that it waits for nothing on this topic. */
  #refuse(subscriber: Subscriber): void {
    const { page, topic, address } = subscriber
    this.#unsubscribe(subscriber)
    this.#rules.left(page, topic)
    this.#reportRefusal(page, address)
  }

  #reportRefusal(page: Page, destination: string): void {
    const errors = [...page.subscriptions.values()].find(({ topic }) => topic.name === "/user/queue/errors")
    const body = JSON.stringify({
      code: "WS_FORBIDDEN",
      destination,
    } satisfies LiveTopics["/user/queue/errors"])
    if (errors) page.connection.send(messageFrame(errors, ++this.#messages, body))
  }

  #hear(page: Page, user: User, address: string, body: string): void {
    const destination = readLiveAddress(reportChecks, address)
    if (!destination) return
    const report = { ...destination, message: readJson(body) }
    const mayRead = this.#rules.mayHear(user, { name: "/topic/ontology/{pid}", id: report.id })
    if (mayRead && isReport(report)) this.#rules.hear(page, user, report)
  }

  #forget(page: Page): void {
    this.#pages.delete(page)
    for (const subscriber of page.subscriptions.values()) this.#unsubscribe(subscriber)
    this.#rules.left(page)
  }

  /** Also finds out who is silent, and who may hear no more although nothing is said. */
  #beat(): void {
    const sign = pack("\n")
    for (const page of this.#pages) {
      const { connection, session, since } = page
      if (connection.isSilent || (!session && Date.now() - since > longestEntry)) connection.cut()
      const user = page.findUser()
      if (!user) continue
      for (const subscriber of page.subscriptions.values())
        if (!this.#rules.mayHear(user, subscriber.topic)) this.#refuse(subscriber)
      connection.send(sign)
    }
  }

  /** The pages come back when there is a server again. */
  close(): void {
    clearInterval(this.#heartBeat)
    this.#send()
    for (const { connection } of this.#pages) connection.cut()
  }
}

function nothingToSay(error: unknown): Greeting {
  console.error("A page could not be told what it has missed:", error)
  return () => []
}

function messageFrame({ id, address }: Subscriber, number: number, body: string): string {
  return frameText("MESSAGE", { subscription: id, "message-id": String(number), destination: address }, body)
}

function isReport(report: Omit<Report, "message"> & { readonly message: unknown }): report is Report {
  return reportChecks[report.name](report.message)
}

function readJson(text: string): unknown {
  try {
    return JSON.parse(text)
  } catch {
    return undefined
  }
}
