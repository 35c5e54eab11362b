/*
 * Renders the form in which the user picks an AI provider, enters its API key and sets the model
 * and two token limits. Values and actions come from useLlmSettings; the panel keeps no state of
 * its own and decides when to call the actions and what to show meanwhile. The action under way
 * drives the button texts and locks. If the configuration is managed, a notice replaces the whole
 * form.
 */
import { KeyRound } from "lucide-react"
import { ASSISTANT_PROVIDERS, providerTabs } from "../../assistant/providers/providers.ts"
import { maxResponseTokens, type NumberSetting, sessionTokenBudget } from "../../assistant/settings.ts"
import { Button } from "../../ui/Button.tsx"
import { Field } from "../../ui/Field.tsx"
import { Notice } from "../../ui/Notice.tsx"
import { PasswordInput } from "../../ui/PasswordInput.tsx"
import { Select } from "../../ui/Select.tsx"
import { Tabs } from "../../ui/Tabs.tsx"
import { TextInput } from "../../ui/TextInput.tsx"
import type { SettingsActions } from "./SettingsSection.tsx"
import { useLlmSettings } from "./useLlmSettings.ts"

/** Which language model the assistant asks, with whose key and at what cost. */
export function LlmSettingsPanel(
  actions: Pick<SettingsActions, "onMessage"> & { readonly onSaved: () => void },
) {
  // The hook receives the callbacks for messages and for a finished save; the panel calls neither
  // itself.
  const form = useLlmSettings(actions)
  // running is null when idle, otherwise it names the action: save, refresh or test. The buttons
  // block different things: refreshing waits for any action to end, while saving and testing are
  // each blocked only by themselves, and testing also by a blank key.
  const { config, provider, label, key, models, running } = form
  // Looked up by the selected provider, so the description and links change together with the tab.
  const { description, keyStep, keyPage, pricingPage } = ASSISTANT_PROVIDERS[provider]
  // config may be absent, and the form is shown then. This early return has to stay below the hook
  // call, because React needs the same hooks to run at each render.
  if (config?.managed)
    return (
      <Notice title="Managed by your organization">
        <p>
          Your organization runs the AI provider for you, so you don't need an API key and none is stored in
          this browser.
        </p>
        <p>{`${ASSISTANT_PROVIDERS[config.provider].label} · ${config.model}`}</p>
      </Notice>
    )
  return (
    <form
      noValidate
      className="flex flex-col gap-4"
      onSubmit={event => {
        // Otherwise the browser would submit the form itself and load the page anew.
        event.preventDefault()
        // Leaving the key's field has just begun to fetch its models.
        if (running !== "save") void form.save()
      }}
    >
      <Notice title="Ask AI">
        Bring your own LLM API key. Kelvarin Studio never stores or sees your credentials. Everything stays in
        your browser.
      </Notice>
      <div className="flex flex-col gap-1">
        <span className="text-sm font-medium text-muted">Choose Your LLM Provider</span>
        <Tabs
          look="segments"
          label="Choose Your LLM Provider"
          tabs={providerTabs}
          selected={provider}
          onSelect={form.setProvider}
          className="self-start"
        />
        <p className="text-muted">
          {description}. <OuterLink to={pricingPage}>View Pricing →</OuterLink>
        </p>
      </div>
      <Field label="API Key">
        {field => (
          <PasswordInput
            {...field}
            icon={<KeyRound size={13} />}
            placeholder={`Enter your ${label} API key`}
            value={key}
            onChange={event => form.setKey(event.target.value)}
            onBlur={() => {
              // A key of only blanks counts as none. A list that is already live isn't fetched
              // again, and a running action isn't joined by a second one.
              if (key.trim() && !form.isLive && !running) void form.refreshModels()
            }}
          />
        )}
      </Field>
      <Field
        label="Model"
        hint={
          form.isLive
            ? "✓ Live list from your API key"
            : "Default list — add your API key above to fetch the real one"
        }
      >
        {field => (
          <div className="flex gap-2">
            <Select {...field} value={form.model} onChange={event => form.setModel(event.target.value)}>
              {models.map(model => (
                <option key={model.id} value={model.id}>
                  {model.label}
                </option>
              ))}
            </Select>
            <Button
              title="Fetch the latest models available for your API key"
              disabled={running !== null}
              onClick={() => void form.refreshModels()}
            >
              {running === "refresh" ? "Refreshing…" : "Refresh models"}
            </Button>
          </div>
        )}
      </Field>
      <TokenField
        label="Max response length (tokens)"
        hint="Longer answers and larger propose_edit changes need more tokens; a low value risks the response being cut off mid-way."
        step={512}
        setting={maxResponseTokens}
        value={form.maxTokens}
        onChange={form.setMaxTokens}
      />
      <TokenField
        label="Session exploration budget (tokens)"
        hint="How much the assistant can spend looking things up (e.g. running SPARQL queries) before it has to answer. Raise it if a complex request keeps getting cut short; lower it to spend less."
        step={1000}
        setting={sessionTokenBudget}
        value={form.tokenBudget}
        onChange={form.setTokenBudget}
      />
      <div className="flex flex-wrap gap-2">
        <Button look="primary" type="submit" disabled={running === "save"}>
          {running === "save" ? "Checking model…" : "Save Settings"}
        </Button>
        <Button disabled={running === "test" || !key.trim()} onClick={() => void form.testConnection()}>
          {running === "test" ? "⏳ Testing..." : "Test Connection"}
        </Button>
        <Button onClick={form.clear}>Clear</Button>
      </div>
      <div className="text-muted">
        <p className="font-medium">Get Your API Key:</p>
        <p>
          <OuterLink to={keyPage}>{`1. ${keyStep} ${new URL(keyPage).host} →`}</OuterLink>
        </p>
        <p>2. Paste it above and click "Save Settings"</p>
        <p>3. Open an ontology's Code View and click "Ask AI": it uses your key</p>
      </div>
    </form>
  )
}

/**
 * Opens a new browser tab, so unsaved entries in the form survive. noopener denies the opened page
 * a handle to this window, and noreferrer keeps this page's address from it.
 */
function OuterLink({ to, children }: { readonly to: string; readonly children: string }) {
  return (
    <a
      href={to}
      target="_blank"
      rel="noopener noreferrer"
      className="text-accent underline underline-offset-2"
    >
      {children}
    </a>
  )
}

/** Takes any number; the bounds hold when it is saved. */
function TokenField({
  label,
  hint,
  step,
  setting: { min, max, usual },
  value,
  onChange,
}: {
  readonly label: string
  readonly hint: string
  readonly step: number
  /**
   * The form is noValidate, so min and max don't stop a submit; they bound the field's arrows.
   * usual is the value to fall back to.
   */
  readonly setting: NumberSetting
  readonly value: number
  /**
   * Gets a number even when the field holds no usable text, since 0 and NaN are both replaced by
   * usual.
   */
  readonly onChange: (value: number) => void
}) {
  // An emptied field gives Number("") = 0, which is falsy, so usual returns at once: clearing the
  // response length brings back 8192. A typed 100 passes unchanged, although it lies below that
  // setting's minimum of 512.
  return (
    <Field label={label} hint={hint}>
      {field => (
        <TextInput
          {...field}
          type="number"
          min={min}
          max={max}
          step={step}
          value={value}
          onChange={event => onChange(Number(event.target.value) || usual)}
        />
      )}
    </Field>
  )
}
