/*
 * Edits the Zotero credentials, either in a dialog or embedded in the page, with the same fields
 * and buttons in both. Settings are loaded from the VS Code host when running in its webview and
 * from zoteroService otherwise. Saving and testing both go through one wrapper that allows a
 * single job at a time, demands a key and turns exceptions into a message. Each of them obtains
 * the user ID from the key, then passes the settings to the host as well, so the service and the
 * host hold the same configuration.
 */
import { useEffect, useState } from "react"
import type { ZoteroConfig } from "../../protocol/records.ts"
import { isVSCodeWebview, onHostMessage } from "../core/hostEnvironment.ts"
import { readText } from "../core/readField.ts"
import { Button } from "../ui/Button.tsx"
import { DialogFrame } from "../ui/DialogFrame.tsx"
import { Field } from "../ui/Field.tsx"
import { Notice } from "../ui/Notice.tsx"
import { PasswordInput } from "../ui/PasswordInput.tsx"
import { Select } from "../ui/Select.tsx"
import { TextInput } from "../ui/TextInput.tsx"
import { whileOpen } from "../ui/whileOpen.tsx"
import { clearCachedLibrary } from "./libraryCache.ts"
import { newZoteroKey, zoteroService } from "./zoteroService.ts"

interface ZoteroSettingsDialogProps {
  readonly onClose: () => void
  /** Drawn in its place instead of over the page. */
  readonly embedded?: boolean
}

/**
 * Spread beneath a loaded configuration, it fills in the fields that are left out, so the inputs
 * keep a text value from the first render on.
 */
const nothing = { apiKey: "", userId: "", libraryType: "user", groupId: "" } as const
/**
 * The stored configuration may lack fields; here each is required and non-null, so the code below
 * needs no checks for absence.
 */
type Settings = { readonly [Name in keyof ZoteroConfig]-?: NonNullable<ZoteroConfig[Name]> }

export const ZoteroSettingsDialog = whileOpen(ZoteroSettings)

function ZoteroSettings({ onClose, embedded = false }: ZoteroSettingsDialogProps) {
  const [settings, setSettings] = useState<Settings>(nothing)
  const [work, setWork] = useState<"testing" | "saving" | null>(null)
  // Has three cases: null shows nothing, an object without an error shows success, and one with an
  // error shows its text.
  const [outcome, setOutcome] = useState<{ readonly error?: string } | null>(null)
  const { apiKey, userId, libraryType, groupId } = settings
  // Merges into the latest settings. The user ID arrives after an await, and what was typed in the
  // meantime must not be put back to its earlier value.
  const change = (changes: Partial<Settings>) => setSettings(before => ({ ...before, ...changes }))

  useEffect(() => {
    if (!isVSCodeWebview()) {
      // Waits for the service to be ready before reading, as an earlier read could miss the stored
      // configuration.
      void zoteroService.ready.then(() => setSettings({ ...nothing, ...zoteroService.getConfig() }))
      return
    }
    // The listener is set up before the request is posted, so the answer cannot arrive with nobody
    // listening. The host answers by message, not by a return value.
    const unsubscribe = onHostMessage(message => {
      if (message.type === "zoteroConfigData") setSettings({ ...nothing, ...message.config })
    })
    window.vscode?.postMessage({ type: "requestZoteroConfig" })
    // Ends the subscription on unmount, so that later messages do not reach a form that is gone.
    return unsubscribe
  }, [])

  // What is handed on, as opposed to what is typed. With type "group" and " 12 " the groupId is
  // "12"; after a switch to "user" it is "", though the typed text stays in the settings and is
  // back when the type is.
  const present = () => ({
    apiKey: apiKey.trim(),
    libraryType,
    groupId: libraryType === "group" ? groupId.trim() : "",
  })
  // Takes the ID as an argument because userId in this closure is still the one from the render
  // before change was called.
  const tellHost = (id: string) => {
    if (isVSCodeWebview())
      window.vscode?.postMessage({ type: "saveZoteroConfig", config: { ...present(), userId: id } })
  }
  const during = async (kind: "testing" | "saving", otherwise: string, run: () => Promise<void>) => {
    // One job blocks both kinds, so Save does nothing during a test even though only the test
    // button is disabled.
    if (work) return
    if (!apiKey.trim()) return setOutcome({ error: "API Key is required" })
    setWork(kind)
    setOutcome(null)
    try {
      await run()
    } catch (error) {
      // Prefers the message of the thrown error; the fallback text names the job that failed.
      setOutcome({ error: readText(error, "message") ?? otherwise })
    }
    // Reached after success, after a missing user and after an exception alike, so the buttons
    // become usable again.
    setWork(null)
  }
  const noUser = { error: "Invalid API key — could not retrieve your user ID." }

  const saveZoteroSettings = () =>
    during("saving", "Failed to validate API key", async () => {
      // No user ID is passed in, since this call finds it from the key. An empty answer keeps the
      // dialog open with an error, and neither the host nor the parent is told.
      const id = await zoteroService.saveConfigAutoResolve(present())
      if (!id) return setOutcome(noUser)
      change({ userId: id })
      tellHost(id)
      onClose()
    })
  const testZoteroConnection = () =>
    during("testing", "Connection failed", async () => {
      const id = await zoteroService.fetchUserIdFromApiKey(apiKey.trim())
      if (!id) return setOutcome(noUser)
      change({ userId: id })
      // Saved before the connection is tried, because testConnection takes no arguments and so
      // depends on what the service already holds. A failed test does not undo this, nor the
      // message to the host.
      zoteroService.saveConfig({ ...present(), userId: id })
      tellHost(id)
      const isReached = await zoteroService.testConnection()
      setOutcome(isReached ? {} : { error: "Connection failed. Check your credentials." })
    })
  // Clears the service, the cached library, the host's copy and the form together; a copy left out
  // would keep the old account's data or bring its settings back on the next load. The dialog
  // stays open, ready for another key.
  const clearZoteroSettings = () => {
    zoteroService.clearConfig()
    void clearCachedLibrary()
    if (isVSCodeWebview()) window.vscode?.postMessage({ type: "clearZoteroConfig" })
    setSettings(nothing)
    setOutcome(null)
  }

  const form = (
    <>
      <div className="rounded border border-line bg-sunken px-3 py-2">
        <h3 className="font-medium">How to get your API key:</h3>
        <ol className="list-decimal pl-5 text-muted">
          <li>
            Go to{" "}
            <a
              href={newZoteroKey()}
              target="_blank"
              rel="noopener noreferrer"
              className="text-accent underline"
            >
              API key settings
            </a>{" "}
            and create a new key with Read access.
          </li>
          <li>Paste the key below — your User ID will be detected automatically.</li>
        </ol>
      </div>
      <Field
        label="Configure Zotero API Key"
        required
        hint={
          userId && (
            <>
              User ID: <span className="font-mono">{userId}</span> (auto-detected)
            </>
          )
        }
      >
        {attributes => (
          <PasswordInput
            {...attributes}
            autoComplete="off"
            placeholder="Enter your Zotero API key"
            value={apiKey}
            onChange={event => change({ apiKey: event.target.value })}
          />
        )}
      </Field>
      <Field label="Library Type">
        {attributes => (
          <Select
            {...attributes}
            value={libraryType}
            onChange={event => change({ libraryType: event.target.value === "group" ? "group" : "user" })}
          >
            <option value="user">Personal Library</option>
            <option value="group">Group Library</option>
          </Select>
        )}
      </Field>
      {libraryType === "group" && (
        <Field label="Group ID">
          {attributes => (
            <TextInput
              {...attributes}
              placeholder="Enter your group ID"
              value={groupId}
              onChange={event => change({ groupId: event.target.value })}
            />
          )}
        </Field>
      )}
      {outcome &&
        (outcome.error ? (
          <Notice tone="error">{outcome.error}</Notice>
        ) : (
          <Notice tone="success">Connection successful! Your citation library is accessible.</Notice>
        ))}
    </>
  )
  // Save is a submit button without a click handler, so this group has to stand inside a form,
  // which both layouts below provide.
  const buttons = (
    <>
      <Button look="quiet" className="mr-auto" onClick={clearZoteroSettings}>
        Clear Credentials
      </Button>
      <Button
        busy={work === "testing"}
        disabled={work === "testing"}
        onClick={() => void testZoteroConnection()}
      >
        Test Connection
      </Button>
      {!embedded && <Button onClick={onClose}>Cancel</Button>}
      <Button look="primary" type="submit" busy={work === "saving"} disabled={work === "saving"}>
        Save
      </Button>
    </>
  )
  if (embedded)
    return (
      <form
        noValidate
        className="mx-auto flex w-full max-w-[520px] flex-col gap-3 py-4"
        onSubmit={event => {
          // Without this the browser would submit the form itself and load the page anew, losing
          // the save in progress.
          event.preventDefault()
          void saveZoteroSettings()
        }}
      >
        <h2 className="text-lg font-semibold">Connect Your Zotero Library</h2>
        {form}
        <div className="flex items-center gap-2">{buttons}</div>
      </form>
    )
  return (
    <DialogFrame
      title="Zotero API Key Settings"
      closesOnBackdrop={false}
      onClose={onClose}
      onSubmit={() => void saveZoteroSettings()}
      footer={buttons}
    >
      {form}
    </DialogFrame>
  )
}
