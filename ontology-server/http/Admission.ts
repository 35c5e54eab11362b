import { timingSafeEqual } from "node:crypto"
import type { IncomingMessage, ServerResponse } from "node:http"
import { crossOriginHeaders, preflightHeaders } from "../../protocol/crossOriginHeaders.ts"
import { isThisMachine } from "../../protocol/isThisMachine.ts"
import { desktopUser, type User } from "../projects/User.ts"
import { Refusal } from "../Refusal.ts"

interface AdmissionRules {
  readonly desktopMode: boolean
  /** Whose session it is that a token belongs to; in the desktop there are none. */
  readonly userOfToken: (token: string) => User | undefined
  /** Pages that may ask; without it any page of this machine. In the web settings the server's own page and code editors always may. */
  readonly allowedOrigins?: readonly string[]
  /** Known to the desktop process that started this server, and to its page, which sends it where language models are at work. */
  readonly launchKey?: string
}

/** Decides whose request this is, and whether its page may ask at all. */
export class Admission {
  readonly #rules: AdmissionRules

  constructor(rules: AdmissionRules) {
    this.#rules = rules
  }

  /**
   * Refuses what comes from a foreign page or under a foreign name of this machine, and lets an accepted page
   * read the answer. Holds for every request, upgrades to a live connection included.
   */
  checkSender({ headers, url = "" }: IncomingMessage, response?: ServerResponse): void {
    const { desktopMode, launchKey } = this.#rules
    const { origin, host = "" } = headers
    response?.setHeader("Vary", "Origin")
    // A foreign name that leads to this machine would make a web site's page a page of the same origin.
    if (desktopMode && !isThisMachine(host))
      throw new Refusal("forbidden", "This server only answers under its own name.")
    if (origin !== undefined) {
      if (!this.#accepts(origin, host)) throw new Refusal("forbidden", "This page may not use the server.")
      for (const [name, value] of Object.entries(crossOriginHeaders(origin))) response?.setHeader(name, value)
    }
    const key = headers["x-kelvarin-desktop-key"]
    const isNeeded = url.startsWith("/api/v1/code-assistant/")
    if (launchKey && (isNeeded || key !== undefined) && !same(String(key), launchKey))
      throw new Refusal("forbidden", "This request belongs to another start of the application.")
  }

  /** For the few requests that pages of other servers may send, too. */
  admitAnyPage({ headers: { origin } }: IncomingMessage, response: ServerResponse): void {
    response.setHeader("Vary", "Origin")
    if (origin !== undefined)
      for (const [name, value] of Object.entries(crossOriginHeaders(origin))) response.setHeader(name, value)
  }

  #accepts(origin: string, host: string): boolean {
    const { allowedOrigins, desktopMode } = this.#rules
    const [scheme, name = ""] = origin.split("://")
    const isListed = allowedOrigins?.includes(origin) ?? (scheme === "http" && isThisMachine(name))
    // The desktop asks for no token, so that there the list is all that keeps other pages out.
    return isListed || (!desktopMode && name !== "" && (scheme === "vscode-webview" || name === host))
  }

  /** Answers a page's question whether it may send a request. */
  answerPreflight(response: ServerResponse): void {
    response.writeHead(204, preflightHeaders).end()
  }

  /** Undefined without a valid token in the web settings. */
  identify({ headers }: IncomingMessage): User | undefined {
    if (this.#rules.desktopMode) return desktopUser
    const token = /^Bearer +(\S+)$/i.exec(headers.authorization ?? "")?.[1]
    return token ? this.#rules.userOfToken(token) : undefined
  }
}

function same(given: string, expected: string): boolean {
  const [one, other] = [Buffer.from(given), Buffer.from(expected)]
  return one.length === other.length && timingSafeEqual(one, other)
}
