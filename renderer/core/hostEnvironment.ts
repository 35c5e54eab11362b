import { bearer } from "../../protocol/bearer.ts"
import type { HostToPageMessage } from "../../protocol/hostMessages.ts"
import { localStore } from "./browserStorage.ts"
import { readText } from "./readField.ts"

/** Who a request or an edit comes from. */
export interface UserIdentity {
  readonly userId: string
  readonly username: string
}

export const desktopUserId = "desktop-user-local"
export const anonymousUserId = "anonymous"

/** The names in local storage of the Zotero connection; the desktop keeps the key's value in the system's key store. */
export const zoteroSettingKeys = {
  apiKey: "zoteroApiKey",
  userId: "zoteroUserId",
  libraryType: "zoteroLibraryType",
  groupId: "zoteroGroupId",
} as const

export class MissingUserIdError extends Error {
  override readonly name = "MissingUserIdError"
  constructor() {
    super("The signed-in session has no user id")
  }
}

export function isDesktopApp(): boolean {
  return Boolean(window.desktopBridge)
}

/** Whether requests travel through the code editor, which a page in its webview cannot leave. */
export function isVSCodeWebview(): boolean {
  return hasCodeEditorHost() && window.__KELVARIN_CONFIG__?.IS_WEB_EXTENSION !== true
}

export function hasCodeEditorHost(): boolean {
  return !isDesktopApp() && Boolean(window.vscode) && !window.__KELVARIN_BROWSER_BRIDGE__
}

/** Whether a host around the page keeps the session. */
export function isHostBridged(): boolean {
  return typeof window !== "undefined" && (isDesktopApp() || hasCodeEditorHost())
}

/** Hands every message of the page's host on, until the returned function is called. */
export function onHostMessage(take: (message: HostToPageMessage) => void): () => void {
  const onMessage = (event: MessageEvent<HostToPageMessage | null>) => {
    if (event.data && isTrustedAuthMessage(event)) take(event.data)
  }
  window.addEventListener("message", onMessage)
  return () => window.removeEventListener("message", onMessage)
}

/** Whether the page may act on a window message: any page can post one. */
export function isTrustedMessage(event: MessageEvent): boolean {
  return comesFromHost(event) || comesFromThisPage(event)
}

/** As `isTrustedMessage`, but only the host that keeps the session may deliver a token. */
export function isTrustedAuthMessage(event: MessageEvent): boolean {
  if (event.data?.type !== "storedAuthToken") return isTrustedMessage(event)
  if (isDesktopApp()) return isTrustedMessage(event)
  return hasCodeEditorHost() && event.source !== window && comesFromHost(event)
}

function comesFromHost({ source, origin }: MessageEvent): boolean {
  // Every other frame in the window can reach this one too, under an origin that tells nothing.
  if (window.parent !== window) return source === window.parent
  const isForeignSite = /^https?:/i.test(origin) && origin !== window.location.origin
  return hasCodeEditorHost() && !isForeignSite
}

function comesFromThisPage(event: MessageEvent): boolean {
  return event.source === window && event.origin === window.location.origin
}

/** Hands a host's answer to the page's own message listeners, at once. */
export function postToPage(message: HostToPageMessage): void {
  window.dispatchEvent(
    new MessageEvent("message", { data: message, source: window, origin: window.location.origin }),
  )
}

/** The claims of a JSON Web Token, unverified; null when it is not one. */
export function readTokenClaims(token: string): Readonly<Record<string, unknown>> | null {
  const parts = token.split(".")
  if (parts.length !== 3) return null
  try {
    const payload = atob((parts[1] ?? "").replaceAll("-", "+").replaceAll("_", "/"))
    const bytes = Uint8Array.from(payload, character => character.charCodeAt(0))
    const claims: unknown = JSON.parse(new TextDecoder().decode(bytes))
    return typeof claims === "object" && claims !== null ? { ...claims } : null
  } catch {
    return null
  }
}

export function resolveUserIdentity(userId?: string | null, username?: string | null): UserIdentity {
  if (isDesktopApp()) return { userId: desktopUserId, username: username || "Desktop User" }

  const token = localStore.get("authToken")
  const claims = token ? readTokenClaims(token) : null
  const claimedId = readText(claims, "userId") ?? readText(claims, "id")
  if (claimedId) return { userId: claimedId, username: username || readText(claims, "email") || "Anonymous" }
  if (userId && userId !== anonymousUserId) return { userId, username: username || "Anonymous" }
  if (token) throw new MissingUserIdError()
  return { userId: anonymousUserId, username: username || "Anonymous" }
}

export function resolveUserId(userId?: string | null): string {
  return resolveUserIdentity(userId).userId
}

/** The user's id for requests that also work without one. */
export function optionalUserId(user?: { readonly userId?: string | null } | null): string | undefined {
  try {
    const userId = resolveUserId(user?.userId)
    return userId === anonymousUserId ? undefined : userId
  } catch {
    return undefined
  }
}

export function newOperationId(): string {
  // Browsers offer randomUUID only to pages served securely or from this computer.
  return crypto.randomUUID?.() ?? `${Date.now()}-${Math.random().toString(36).slice(2)}`
}

export function utf8ToBase64(content: string): string {
  return arrayBufferToBase64(new TextEncoder().encode(content))
}

export function arrayBufferToBase64(content: ArrayBuffer | Uint8Array): string {
  const bytes = content instanceof Uint8Array ? content : new Uint8Array(content)
  // A whole file as arguments of one call would exceed the engine's limit.
  const sliceLength = 32_768
  let binary = ""
  for (let start = 0; start < bytes.length; start += sliceLength) {
    binary += String.fromCharCode(...bytes.subarray(start, start + sliceLength))
  }
  return btoa(binary)
}

export function getAuthHeaders(headers: Readonly<Record<string, string>> = {}): Record<string, string> {
  return { ...headers, ...bearer(isDesktopApp() ? null : localStore.get("authToken")) }
}

/** As `getAuthHeaders`; the desktop's local user has no token, and shows the key of this launch instead. */
export function desktopAuthHeaders(): Record<string, string> {
  const headers = getAuthHeaders()
  const launchKey = window.__DESKTOP_LAUNCH_KEY__
  return headers.Authorization || !launchKey ? headers : { "X-Kelvarin-Desktop-Key": launchKey }
}

/** A plain fetch as the signed-in user, for files: the page's client reads records only. Also offered to plugins. */
export function authenticatedFetch(url: string, options: RequestInit = {}): Promise<Response> {
  const headers = new Headers(options.headers)
  for (const [name, value] of Object.entries(getAuthHeaders())) headers.set(name, value)
  if (options.body && !(options.body instanceof FormData) && !headers.has("Content-Type")) {
    headers.set("Content-Type", "application/json")
  }
  return fetch(url, { ...options, headers })
}

/** Passes every change between online and offline on; gives the function that ends it. */
export function subscribeOnlineStatus(callback: (isOnline: boolean) => void): () => void {
  const online = () => callback(true)
  const offline = () => callback(false)
  window.addEventListener("online", online)
  window.addEventListener("offline", offline)
  return () => {
    window.removeEventListener("online", online)
    window.removeEventListener("offline", offline)
  }
}
