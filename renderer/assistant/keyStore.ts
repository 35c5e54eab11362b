import { onPageEvent } from "../../protocol/pageEvents.ts"
import type { AssistantProviderId } from "../../protocol/routes/assistant.ts"
import { localStore, sessionStore } from "../core/browserStorage.ts"
import { isDesktopApp, isVSCodeWebview, onHostMessage } from "../core/hostEnvironment.ts"
import { notificationService } from "../core/notificationService.ts"
import { isAssistantProvider } from "./providers/providers.ts"
import { announceAssistantSettings, getAssistantProvider } from "./settings.ts"

/**
 * The user's own key for a language model. The desktop and the code editor keep it sealed; everywhere else it lives as
 * long as the browser's session. It goes to its own provider only, and is never logged.
 */

interface StoredKey {
  readonly value: string
  readonly secure: boolean
}

/** One place that keeps the key; the empty text removes it. */
interface KeyStoreAdapter {
  load(): Promise<StoredKey>
  save(key: string): Promise<{ readonly secure: boolean }>
}

const KEY_REQUEST_TIMEOUT_MS = 3000
const sessionKey = "kelvarin.assistant.sessionKey"
/** Whose key it is. Beside the key itself, so that no other provider is ever sent it. */
const sessionKeyProvider = "kelvarin.assistant.sessionKeyProvider"
const sealedKeyProvider = "kelvarin_llm_key_provider"
/** Where older versions left it, unsealed. */
const legacyKey = "kelvarin_llm_api_key"

let held: { readonly key: string; readonly provider: AssistantProviderId } = { key: "", provider: "gemini" }
let mode: "secure" | "session" = "session"
let loading: Promise<void> | undefined
/** Counts what the user has stored or removed: an answer that comes later than the next change is void. */
let changes = 0

/** Finds the key once in the page's life. */
export function loadAssistantKey(): Promise<void> {
  loading ??= load().catch(() => {})
  return loading
}

/** The key for a provider, by default the chosen one; empty while it loads, and when the key is another one's. */
export function readAssistantKey(provider = getAssistantProvider()): string {
  void loadAssistantKey()
  return held.provider === provider ? held.key : ""
}

export function hasAssistantKey(): boolean {
  return readAssistantKey() !== ""
}

/** Takes the place of the key before it; the empty text removes that. */
export function storeAssistantKey(key: string, provider = getAssistantProvider()): void {
  changes++
  held = { key: key.trim(), provider }
  announceAssistantSettings()
  void (held.key ? saveKeyWithFallback(held.key, provider) : remove())
}

/**
 * Begins to try out a typed key. The returned function tells whether it may still be stored afterwards: not when the
 * user has stored or removed one meanwhile, or has signed out.
 */
export function beginKeyTrial(): () => boolean {
  const before = changes
  return () => changes === before
}

/** Whether the key will still be there tomorrow. */
export function assistantKeyStorageMode(): "secure" | "session" {
  return mode
}

/** Why a text cannot be a key: a browser sends no others, and would say so in its own words at each question. */
export function keyFault(key: string): string | null {
  return /^[\x21-\x7e]*$/.test(key.trim())
    ? null
    : "This key holds characters that no API key has, such as spaces or “…”. Copy the whole key again."
}

async function load(): Promise<void> {
  const before = changes
  const legacy = localStore.get(legacyKey)?.trim() ?? ""
  localStore.remove(legacyKey)
  const found = await loadKeyWithFallback(selectKeyAdapter())
  // Whoever has typed or removed a key meanwhile does not mean the old one.
  if (changes !== before) return
  mode = found.secure ? "secure" : "session"
  const recorded = found.secure ? localStore.get(sealedKeyProvider) : sessionStore.get(sessionKeyProvider)
  const provider = isAssistantProvider(recorded) ? recorded : getAssistantProvider()
  held = { key: found.value || legacy, provider }
  if (found.value) recordProvider(provider)
  else if (legacy) await saveKeyWithFallback(legacy, provider)
  announceAssistantSettings()
}

function recordProvider(provider: AssistantProviderId): void {
  if (mode === "secure") localStore.set(sealedKeyProvider, provider)
  else sessionStore.set(sessionKeyProvider, provider)
}

async function loadKeyWithFallback(adapter: KeyStoreAdapter): Promise<StoredKey> {
  const found = await adapter.load().catch(() => null)
  return found && (found.value || found.secure) ? found : sessionKeyAdapter.load()
}

async function saveKeyWithFallback(key: string, provider: AssistantProviderId): Promise<void> {
  const change = changes
  const { secure } = await selectKeyAdapter()
    .save(key)
    .catch(() => ({ secure: false }))
  if (changes !== change) return
  mode = secure ? "secure" : "session"
  // An older copy would come back when the secure place fails.
  if (secure) forgetSessionKey()
  else await sessionKeyAdapter.save(key)
  recordProvider(provider)
  announceAssistantSettings()
}

async function remove(): Promise<void> {
  forgetSessionKey()
  const change = changes
  const adapter = selectKeyAdapter()
  try {
    await adapter.save("").catch(() => (changes === change ? adapter.save("") : null))
    if (changes === change) localStore.remove(sealedKeyProvider)
  } catch {
    if (changes !== change) return
    notificationService.error("API Key", "Your saved API key could not be removed. Try again.")
  }
}

function forgetSessionKey(): void {
  sessionStore.remove(sessionKey, sessionKeyProvider)
}

function selectKeyAdapter(): KeyStoreAdapter {
  if (isDesktopApp() && window.desktopBridge?.getAssistantKey) return desktopKeyAdapter
  return isVSCodeWebview() ? hostKeyAdapter : sessionKeyAdapter
}

const desktopKeyAdapter: KeyStoreAdapter = {
  async load() {
    const answer = await window.desktopBridge?.getAssistantKey()
    return { value: answer?.value ?? "", secure: answer?.secure === true }
  },
  async save(key) {
    const answer = await window.desktopBridge?.setAssistantKey(key)
    return { secure: answer?.secure === true }
  },
}

const hostKeyAdapter: KeyStoreAdapter = {
  load: () => requestHostAssistantKey({ type: "assistantKeyGet" }),
  save: value => requestHostAssistantKey({ type: "assistantKeySet", value }),
}

const sessionKeyAdapter: KeyStoreAdapter = {
  load: async () => ({ value: sessionStore.get(sessionKey) ?? "", secure: false }),
  async save(key) {
    if (key) sessionStore.set(sessionKey, key)
    else sessionStore.remove(sessionKey)
    return { secure: false }
  },
}

/** Asks the code editor, which may not know the question. */
function requestHostAssistantKey(
  message:
    | { readonly type: "assistantKeyGet" }
    | { readonly type: "assistantKeySet"; readonly value: string },
): Promise<StoredKey> {
  const requestId = `key-${Date.now()}-${Math.random().toString(16).slice(2)}`
  return new Promise((resolve, reject) => {
    const finish = () => {
      clearTimeout(timer)
      unsubscribe()
    }
    const unsubscribe = onHostMessage(message => {
      if (message.type !== "assistantKeyResult" || message.requestId !== requestId) return
      finish()
      const { value, secure } = message
      resolve({ value: typeof value === "string" ? value : "", secure: secure === true })
    })
    const timer = setTimeout(() => {
      finish()
      reject(new Error("VS Code did not answer the key request"))
    }, KEY_REQUEST_TIMEOUT_MS)
    window.vscode?.postMessage({ ...message, requestId })
  })
}

onPageEvent("kelvarin:signed-out", () => storeAssistantKey(""))
