import { useSyncExternalStore } from "react"
import type { AssistantProviderId } from "../../protocol/routes/assistant.ts"
import { localStore } from "../core/browserStorage.ts"
import { readField } from "../core/readField.ts"
import type { ModelOption } from "./providers/Provider.ts"
import { isAssistantProvider } from "./providers/providers.ts"

/** What this browser keeps of the user's choices; the key has a place of its own (`keyStore.ts`). */

const MODEL_CACHE_TTL_MS = 12 * 60 * 60 * 1000
const modelCache = "kelvarin_llm_models_cache"

const listeners = new Set<() => void>()
let version = 0

/** Calls back whenever a setting or the key has changed, until the returned function is called. */
function subscribeAssistantSettings(listener: () => void): () => void {
  listeners.add(listener)
  return () => listeners.delete(listener)
}

export function announceAssistantSettings(): void {
  version++
  for (const listener of listeners) listener()
}

/** Draws the component again when a setting or the key has changed; it reads them by the functions here. */
export function useAssistantSettings(): void {
  useSyncExternalStore(subscribeAssistantSettings, () => version)
}

function store(key: string, value: string): void {
  localStore.set(key, value)
  announceAssistantSettings()
}

export function getAssistantProvider(): AssistantProviderId {
  const stored = localStore.get("kelvarin_llm_provider")
  return isAssistantProvider(stored) ? stored : "gemini"
}

export function saveAssistantProvider(provider: string): void {
  if (isAssistantProvider(provider)) store("kelvarin_llm_provider", provider)
}

/** Empty when none of the provider's is chosen, or it may no longer offer it. */
export function getAssistantModel(provider = getAssistantProvider()): string {
  const stored = localStore.get("kelvarin_llm_model") ?? ""
  return getCachedModels(provider).some(({ id }) => id === stored) ? stored : ""
}

export function saveAssistantModel(model: string): void {
  if (model) store("kelvarin_llm_model", model)
}

/** What the provider has offered in the last hours. */
export function getCachedModels(provider: AssistantProviderId): readonly ModelOption[] {
  const entry = readField(localStore.getJson(modelCache), provider)
  const models = readField(entry, "models")
  const age = Date.now() - Number(readField(entry, "fetchedAt"))
  return Array.isArray(models) && age < MODEL_CACHE_TTL_MS ? models : []
}

export function cacheModels(provider: AssistantProviderId, models: readonly ModelOption[]): void {
  const cache = Object(localStore.getJson(modelCache))
  store(modelCache, JSON.stringify({ ...cache, [provider]: { fetchedAt: Date.now(), models } }))
}

export interface NumberSetting {
  readonly min: number
  readonly max: number
  readonly usual: number
  get(): number
  /** Gives the number that was stored: a whole one within the bounds. */
  save(value: number): number
}

function numberSetting(key: string, min: number, max: number, usual: number): NumberSetting {
  return {
    min,
    max,
    usual,
    get() {
      const value = Number(localStore.get(key) || Number.NaN)
      return Number.isInteger(value) && value >= min && value <= max ? value : usual
    },
    save(value) {
      const stored = Math.round(Math.min(max, Math.max(min, value)))
      store(key, String(stored))
      return stored
    },
  }
}

/** In tokens. */
export const maxResponseTokens = numberSetting("kelvarin_llm_max_response_tokens", 512, 32_768, 8192)
/** What the tools may tell the model for one question, in tokens. */
export const sessionTokenBudget = numberSetting("kelvarin_llm_session_token_budget", 2000, 50_000, 8000)
/** How many tools the model may use for one question. */
export const retrievalAttempts = numberSetting("kelvarin_llm_retrieval_attempts", 2, 30, 8)

export function getLabelOverlayEnabled(): boolean {
  return localStore.get("kelvarin_llm_show_label_overlay") !== "0"
}

export function saveLabelOverlayEnabled(isEnabled: boolean): void {
  store("kelvarin_llm_show_label_overlay", isEnabled ? "1" : "0")
}
