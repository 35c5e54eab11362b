/** The page's one live connection to the server, as collaboration uses it. */
export interface LiveClient {
  readonly connected: boolean
  /** Hands on each message's body until the returned function is called. */
  subscribe(
    destination: string,
    onMessage: (body: string) => void,
    headers?: Readonly<Record<string, string>>,
  ): () => void
  publish(destination: string, record: unknown): void
}

/** What the connection tells its owner. */
export interface LiveConnectionEvents {
  onConnected(client: LiveClient, hadConnectedBefore: boolean): void
  /** The owner ends the connection, which may still carry a farewell. */
  onClosing(client: LiveClient): void
  onDown(): void
  /** It will not come back by itself. */
  onGiveUp(reason: string): void
}

/** Whether the page itself keeps the live connection; elsewhere its host does, and reports by messages. */
export function isInPageCollaboration(): boolean {
  return (
    !window.vscode ||
    window.__KELVARIN_CONFIG__?.IS_WEB_EXTENSION === true ||
    window.__KELVARIN_BROWSER_BRIDGE__ === true
  )
}

const RECONNECT_BASE_MS = 1_000
const RECONNECT_MAX_MS = 30_000

/** How long to wait after so many failed tries, in milliseconds. Chance keeps all pages from coming back at once. */
export function collabReconnectDelay(tries: number, random: number): number {
  const longest = Math.min(RECONNECT_MAX_MS, RECONNECT_BASE_MS * 2 ** Math.max(0, tries))
  return Math.round(longest / 2 + (random * longest) / 2)
}

/** What follows when the server refuses a connection. */
export function stompAuthErrorAction(message: string, hasRefreshed: boolean): "stop" | "refresh" | "retry" {
  if (message === "AUTH_MISSING") return "stop"
  if (message !== "AUTH_EXPIRED" && message !== "AUTH_INVALID") return "retry"
  return hasRefreshed ? "stop" : "refresh"
}
