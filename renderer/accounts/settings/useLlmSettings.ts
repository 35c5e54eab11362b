import { useEffect, useEffectEvent, useRef, useState } from "react"
import type { AssistantProviderId } from "../../../protocol/routes/assistant.ts"
import { beginKeyTrial, keyFault, readAssistantKey, storeAssistantKey } from "../../assistant/keyStore.ts"
import { refreshProviderModels } from "../../assistant/models.ts"
import { getCachedProviderConfig, loadProviderConfig } from "../../assistant/providerConfig.ts"
import { ASSISTANT_PROVIDERS } from "../../assistant/providers/providers.ts"
import {
  getAssistantModel,
  getAssistantProvider,
  getCachedModels,
  maxResponseTokens,
  saveAssistantModel,
  saveAssistantProvider,
  sessionTokenBudget,
  useAssistantSettings,
} from "../../assistant/settings.ts"
import { countOf } from "../../core/countOf.ts"
import type { SettingsActions, SettingsMessage } from "./SettingsSection.tsx"

/** What the user has changed for one provider, and not saved yet. */
interface ProviderDraft {
  readonly key?: string
  readonly model?: string
  /** Its list of models was fetched with the key in this form. */
  readonly isLive?: boolean
}

const shortestKey = 10

/** The form's state. Nothing of it is kept before it is saved; each provider has a key and a model of its own. */
export function useLlmSettings({
  onMessage,
  onSaved,
}: Pick<SettingsActions, "onMessage"> & { readonly onSaved: () => void }) {
  useAssistantSettings()
  const [provider, setProvider] = useState(getAssistantProvider)
  const [drafts, setDrafts] = useState<Partial<Record<AssistantProviderId, ProviderDraft>>>({})
  const [maxTokens, setMaxTokens] = useState(maxResponseTokens.get)
  const [tokenBudget, setTokenBudget] = useState(sessionTokenBudget.get)
  const [running, setRunning] = useState<"refresh" | "save" | "test" | null>(null)

  const { label } = ASSISTANT_PROVIDERS[provider]
  const { isLive = false, ...draft } = drafts[provider] ?? {}
  const key = draft.key ?? readAssistantKey(provider)
  const models = getCachedModels(provider)
  const model = draft.model ?? (getAssistantModel(provider) || models[0]?.id) ?? ""
  const change = (changes: ProviderDraft) =>
    setDrafts(all => ({ ...all, [provider]: { ...all[provider], ...changes } }))
  const actions = useRef(0)
  /** Only the last action tells what came of it: leaving the key's field begins one that a button may overtake. */
  const beginAction = () => {
    const action = ++actions.current
    const tell = (type: SettingsMessage["type"]) => (text: string) => {
      if (action === actions.current) onMessage({ type, text })
    }
    return { fail: tell("error"), succeed: tell("success") }
  }

  /** Asks the provider; a model that it does not offer gives way to its first one. */
  const fetchModels = async (doing: typeof running) => {
    setRunning(doing)
    const found = await refreshProviderModels(provider, key.trim())
    setRunning(null)
    const offered = found.models.some(({ id }) => id === model) ? model : (found.models[0]?.id ?? model)
    setDrafts(all => {
      const draft = all[provider]
      // The list is that of the key that was asked with, which may have been typed anew meanwhile.
      if (draft?.key !== undefined && draft.key !== key) return all
      return { ...all, [provider]: { ...draft, isLive: found.live, ...(found.live && { model: offered }) } }
    })
    return { ...found, model: found.live ? offered : model }
  }

  const refreshModels = async () => {
    const { fail, succeed } = beginAction()
    if (!key.trim()) return fail("Enter an API key first — the model list is fetched from your key.")
    const { models, live } = await fetchModels("refresh")
    if (live) succeed(`Found ${countOf(models.length, "model")} for this key.`)
    else fail("Could not reach the provider — showing default models instead.")
  }

  const save = async () => {
    const { fail, succeed } = beginAction()
    const fault = key.trim() ? keyFault(key) : "Please enter an API key."
    if (fault) return fail(fault)
    const mayStore = beginKeyTrial()
    const chosen = isLive ? model : (await fetchModels("save")).model
    if (!mayStore()) return
    saveAssistantProvider(provider)
    storeAssistantKey(key, provider)
    saveAssistantModel(chosen)
    maxResponseTokens.save(maxTokens)
    sessionTokenBudget.save(tokenBudget)
    succeed(`Saved ${label} settings.`)
    onSaved()
  }

  const testConnection = async () => {
    const { fail, succeed } = beginAction()
    if (key.trim().length < shortestKey) return fail("API key seems too short. Please check it.")
    const { live } = await fetchModels("test")
    if (live) succeed(`✓ ${label} key is valid.`)
    else fail(`${label} did not accept the key, or could not be reached.`)
  }

  const clear = () => {
    const { succeed } = beginAction()
    change({ key: "", isLive: false })
    // Another provider's key is not the one that the field shows.
    if (provider === getAssistantProvider()) storeAssistantKey("")
    succeed("API key cleared.")
  }

  const config = getCachedProviderConfig()
  const isManaged = config?.managed === true
  useEffect(() => void loadProviderConfig(), [])
  const refreshByItself = useEffectEvent(() => {
    if (key.trim() && !isManaged) void fetchModels("refresh")
  })
  // biome-ignore lint/correctness/useExhaustiveDependencies: another provider has other models
  useEffect(() => refreshByItself(), [provider])

  return {
    config,
    provider,
    setProvider,
    label,
    key,
    setKey: (typed: string) => change({ key: typed, isLive: false }),
    models,
    model,
    setModel: (id: string) => change({ model: id }),
    isLive,
    maxTokens,
    setMaxTokens,
    tokenBudget,
    setTokenBudget,
    running,
    refreshModels,
    save,
    testConnection,
    clear,
  }
}
