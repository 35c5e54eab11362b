/** The page's one live connection to the server, as collaboration uses it. */
export interface LiveClient {
  readonly connected: boolean
  /** Hands on each message's body until the returned function is called. */
  subscribe(destination: string, onMessage: (body: string) => void): () => void
  publish(destination: string, record: unknown): void
}

/** What the connection tells its owner. */
export interface LiveConnectionEvents {
  onConnected(client: LiveClient, hadConnectedBefore: boolean): void
  /** The owner ends the connection, which may still carry a farewell. */
  onClosing(client: LiveClient): void
  onDown(): void
  /** It will not come back by itself. */
  onGiveUp(): void
}

/** Whether the page itself keeps the live connection; elsewhere its host does, and reports by messages. */
export function isInPageCollaboration(): boolean {
  return (
    !window.vscode ||
    window.__KELVARIN_CONFIG__?.IS_WEB_EXTENSION === true ||
    window.__KELVARIN_BROWSER_BRIDGE__ === true
  )
}
