/*
 * Lets the user pick a provider, enter its key and choose a model, and below that set the budget,
 * the retrieval attempts and the label display. The selected tab is local state: the stored
 * provider changes only when a key is saved or a model is picked. ProviderChoice shows either the
 * key form or the model list, and it alone talks to the provider through refreshProviderModels.
 * Its two children hold no results; they report back through callbacks and get the error note as
 * children.
 */
import { Check, RotateCcw } from "lucide-react"
import { type ReactNode, useEffect, useEffectEvent, useState } from "react"
import type { AssistantProviderId } from "../../../protocol/routes/assistant.ts"
import { Button } from "../../ui/Button.tsx"
import { CheckBox } from "../../ui/CheckBox.tsx"
import { IconButton } from "../../ui/IconButton.tsx"
import { keepFocusInside } from "../../ui/keepFocusInside.ts"
import { Spinner } from "../../ui/Spinner.tsx"
import { Tabs } from "../../ui/Tabs.tsx"
import { TextButton } from "../../ui/TextButton.tsx"
import { TextInput } from "../../ui/TextInput.tsx"
import { useIsShown } from "../../ui/useIsShown.ts"
import { beginKeyTrial, keyFault, readAssistantKey, storeAssistantKey } from "../keyStore.ts"
import { refreshProviderModels } from "../models.ts"
import { isGeminiProModel } from "../providers/gemini.ts"
import { ASSISTANT_PROVIDERS, providerTabs } from "../providers/providers.ts"
import {
  getAssistantModel,
  getAssistantProvider,
  getCachedModels,
  getLabelOverlayEnabled,
  retrievalAttempts,
  saveAssistantModel,
  saveAssistantProvider,
  saveLabelOverlayEnabled,
  sessionTokenBudget,
  useAssistantSettings,
} from "../settings.ts"
import { NumberSettingRow } from "./NumberSettingRow.tsx"

/** Switches provider, key and model, and sets what a question may cost. */
export function ModelPickerPopover({ onClose }: { readonly onClose: () => void }) {
  useAssistantSettings()
  // Passes the function itself, so the stored provider is read for the first render only. Later
  // the tabs decide, and looking at another provider changes no setting.
  const [provider, setProvider] = useState(getAssistantProvider)
  return (
    <div
      role="dialog"
      aria-label="Select a model"
      tabIndex={-1}
      ref={keepFocusInside}
      className="absolute inset-x-2 bottom-full z-50 mb-1 flex max-h-[70vh] flex-col gap-3 overflow-y-auto rounded-lg border border-line-strong bg-raised p-3 shadow-raised"
    >
      <h3 className="font-semibold">Select a model</h3>
      <Tabs look="segments" label="Provider" tabs={providerTabs} selected={provider} onSelect={setProvider} />
      {/* What another provider answers late has nowhere to go. */}
      <ProviderChoice key={provider} provider={provider} onClose={onClose} />
      <hr className="border-line" />
      <NumberSettingRow
        label="Session budget (tokens)"
        helperText="Between 2,000 and 50,000 tokens. Applies to your next message, not the current one."
        step={1000}
        setting={sessionTokenBudget}
      />
      <NumberSettingRow
        label="Retrieval attempts"
        helperText="Between 2 and 30 tool calls (read_context, run_sparql, etc.) per session. Applies to your next message."
        step={1}
        setting={retrievalAttempts}
      />
      <LabelOverlayToggle />
    </div>
  )
}

function LabelOverlayToggle() {
  return (
    <CheckBox
      role="switch"
      aria-label="Toggle readable labels in diffs"
      label="Show readable labels in diffs"
      hint="Hover a label to see its raw IRI."
      checked={getLabelOverlayEnabled()}
      onChange={event => saveLabelOverlayEnabled(event.target.checked)}
    />
  )
}

interface ProviderChoiceProps {
  readonly provider: AssistantProviderId
  readonly onClose: () => void
}

/**
 * The parent gives it the provider as its key, so changing tabs mounts it anew: the error, the
 * loading state and a half-done key change do not carry over to the other provider.
 */
function ProviderChoice({ provider, onClose }: ProviderChoiceProps) {
  const [loadingModels, setLoadingModels] = useState(false)
  const [error, setError] = useState("")
  const [forceKeyInput, setForceKeyInput] = useState(false)
  const isShown = useIsShown()
  const key = readAssistantKey(provider)
  // True only for the stored provider, and only if it has a key. For another tab the key form is
  // shown, even if readAssistantKey returns a key there.
  const isChosen = key !== "" && provider === getAssistantProvider()

  const refresh = async () => {
    setLoadingModels(true)
    setError("")
    const { models, live } = await refreshProviderModels(provider, key)
    // The popover may be closed or the tab changed during the request. Going on would not just set
    // state on something that is gone, but could also save a model for a provider the user has
    // left.
    if (!isShown.current) return
    setLoadingModels(false)
    // The list can hold models even when live is false; these are the last known ones, and the
    // message differs by whether there are any. After a live answer the saved model is kept,
    // unless isGeminiProModel holds for it: then the first model of the list replaces it.
    const [first] = models
    if (!live)
      setError(
        first
          ? "Could not reach the provider — showing the last known models."
          : "Could not reach the provider, and no models are available yet. Check your API key.",
      )
    else if (first && isGeminiProModel(provider, getAssistantModel())) saveAssistantModel(first.id)
  }
  // As an effect event it sees the current isChosen without being a dependency, so the effect
  // below runs on mount only and not after each change of the settings.
  const refreshAtStart = useEffectEvent(() => {
    if (isChosen) void refresh()
  })
  useEffect(() => refreshAtStart(), [])

  // Tries a typed key and then stores it together with its provider and the first model found. A
  // provider that does not answer is no reason to refuse: the key is saved all the same, and the
  // message says that it was not verified.
  const handleSaveKey = async (typed: string) => {
    // A key with a fault is turned down here, before any request is sent, and the stored settings
    // stay as they were.
    const fault = keyFault(typed)
    setError(fault ?? "")
    if (fault) return
    setLoadingModels(true)
    // Must be taken before the request, since mayStore is asked after it whether this trial may
    // still write its result.
    const mayStore = beginKeyTrial()
    const { models, live } = await refreshProviderModels(provider, typed.trim())
    // Comes before the test of mayStore, so the form does not stay at "Checking..." when the
    // result is dropped.
    setLoadingModels(false)
    if (!mayStore()) return
    const [first] = models
    saveAssistantProvider(provider)
    storeAssistantKey(typed, provider)
    // With an empty list there is nothing to choose, and the saved model is not touched.
    if (first) saveAssistantModel(first.id)
    // Closes the form that "Change key" opened. Without this it would stay open, as isChosen alone
    // does not bring back the list while forceKeyInput is set.
    setForceKeyInput(false)
    if (!live)
      setError(
        first
          ? "Could not verify the key with the provider — saved anyway, showing the last known models."
          : "Could not verify the key with the provider, and no models are available yet — saved anyway.",
      )
  }

  const note = error && (
    <p role="alert" className="text-sm text-error">
      {error}
    </p>
  )
  // The form serves two cases: no usable key yet, and a wish to change the present one. Only the
  // second has something to go back to, so only then is there an onCancel.
  if (!isChosen || forceKeyInput)
    return (
      <ApiKeyForm
        provider={provider}
        loadingModels={loadingModels}
        onSave={typed => void handleSaveKey(typed)}
        onCancel={isChosen ? () => setForceKeyInput(false) : undefined}
      >
        {note}
      </ApiKeyForm>
    )
  return (
    <ModelList
      provider={provider}
      loadingModels={loadingModels}
      onRetry={() => void refresh()}
      onSelect={model => {
        saveAssistantProvider(provider)
        saveAssistantModel(model)
        onClose()
      }}
    >
      {note}
      <div className="flex gap-3 text-sm">
        <TextButton onClick={() => setForceKeyInput(true)}>Change key</TextButton>
        <TextButton
          onClick={() => {
            // The message belongs to the key that is being cleared; left in place, it would still
            // be standing under whatever is shown next.
            setError("")
            storeAssistantKey("")
          }}
        >
          Clear key
        </TextButton>
      </div>
    </ModelList>
  )
}

interface ModelListProps {
  readonly provider: AssistantProviderId
  readonly loadingModels: boolean
  readonly onRetry: () => void
  readonly onSelect: (model: string) => void
  readonly children: ReactNode
}

/**
 * Reads the cached models on each render instead of getting them as a prop, so the known ones can
 * still be picked while a refresh runs. The message about failed loading needs both an empty cache
 * and no refresh under way.
 */
function ModelList({ provider, loadingModels, onRetry, onSelect, children }: ModelListProps) {
  const models = getCachedModels(provider)
  const chosen = getAssistantModel()
  return (
    <div className="flex flex-col gap-2">
      {loadingModels && (
        <p role="status" className="flex items-center gap-2 text-sm text-muted">
          <Spinner size={13} />
          Refreshing models...
        </p>
      )}
      {!loadingModels && models.length === 0 && (
        <div className="flex items-center gap-2 text-muted">
          Couldn't load available models for this provider. Check your API key, or try again.
          <IconButton label="Retry" icon={<RotateCcw />} onClick={onRetry} />
        </div>
      )}
      <ul className="max-h-48 overflow-y-auto">
        {models.map(({ id, label }) => (
          <li key={id}>
            <button
              type="button"
              aria-pressed={id === chosen}
              className="flex h-6 w-full items-center gap-2 rounded-sm px-1 text-left hover:bg-hover"
              onClick={() => onSelect(id)}
            >
              <span className="min-w-0 flex-1 truncate">{label}</span>
              {id === chosen && <Check size={13} aria-hidden className="shrink-0 text-accent" />}
            </button>
          </li>
        ))}
      </ul>
      {children}
    </div>
  )
}

interface ApiKeyFormProps {
  readonly provider: AssistantProviderId
  readonly loadingModels: boolean
  readonly onSave: (key: string) => void
  /**
   * Left undefined when there is no list to return to; the form then has no Cancel link.
   */
  readonly onCancel: (() => void) | undefined
  readonly children: ReactNode
}

function ApiKeyForm({ provider, loadingModels, onSave, onCancel, children }: ApiKeyFormProps) {
  const [keyInput, setKeyInput] = useState("")
  const { label, keyPage } = ASSISTANT_PROVIDERS[provider]
  return (
    <form
      noValidate
      className="flex flex-col gap-2"
      onSubmit={event => {
        // Without this the browser would submit the form itself and load the page anew.
        event.preventDefault()
        // The same condition that disables the button, tested again so that no blank key and no
        // second try during a running one reaches onSave. The text is passed on untrimmed.
        if (keyInput.trim() && !loadingModels) onSave(keyInput)
      }}
    >
      {onCancel && (
        <TextButton className="self-start text-sm" onClick={onCancel}>
          ← Cancel
        </TextButton>
      )}
      <TextInput
        type="password"
        autoFocus
        aria-label={`${label} API key`}
        placeholder={`Paste your ${label} API key`}
        value={keyInput}
        onChange={event => setKeyInput(event.target.value)}
      />
      <div className="flex items-center justify-between gap-2">
        <a
          href={keyPage}
          target="_blank"
          rel="noopener noreferrer"
          className="text-sm text-accent underline underline-offset-2"
        >
          Get a key →
        </a>
        <Button look="primary" type="submit" disabled={!keyInput.trim() || loadingModels}>
          {loadingModels ? "Checking..." : "Save key"}
        </Button>
      </div>
      {children}
      <p className="text-sm text-faint">Stored only in your browser, never sent to Kelvarin servers.</p>
    </form>
  )
}
