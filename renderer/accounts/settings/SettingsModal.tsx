/*
 * Shows the settings dialog: tabs at the side, the panel of the selected one, and a footer for the
 * latest message and the workspace tab's buttons. The outer component keeps only the selected tab,
 * while the other state belongs to an inner component that is mounted anew at each opening. Panels
 * report through one shared message, which disappears after a while. Saving the workspace name or
 * the AI settings closes the dialog after a short delay, whereas a new password or a deleted
 * account leads to onLogout.
 */
import { Building2, CircleCheck, CircleX, Info, Settings, Shield, Sparkles, User } from "lucide-react"
import { useEffect, useState } from "react"
import { apiClient } from "../../core/apiClient.ts"
import { apiErrorText } from "../../core/apiErrorText.ts"
import { isDesktopApp } from "../../core/hostEnvironment.ts"
import { Button } from "../../ui/Button.tsx"
import { DialogFrame } from "../../ui/DialogFrame.tsx"
import { Field } from "../../ui/Field.tsx"
import { Tabs } from "../../ui/Tabs.tsx"
import { TextInput } from "../../ui/TextInput.tsx"
import { AboutTab } from "./AboutTab.tsx"
import { LlmSettingsPanel } from "./LlmSettingsPanel.tsx"
import { SecurityTab } from "./SecurityTab.tsx"
import { type SettingsMessage, SettingsSection } from "./SettingsSection.tsx"

interface SettingsModalProps {
  readonly isOpen: boolean
  readonly onClose: () => void
  readonly onLogout: () => void
  readonly user: {
    readonly username: string
    readonly email: string
    readonly workspaceName: string
    /**
     * Undefined means that there is no workspace to rename; saving then ends in a message, without
     * a request.
     */
    readonly workspaceId: string | undefined
  }
  /**
   * A missing value counts as false, so the name can't be edited unless ownership is stated.
   */
  readonly isWorkspaceOwner?: boolean
  /**
   * Gets the name from the server's answer, or the trimmed name that was sent if the answer holds
   * none.
   */
  readonly onWorkspaceRenamed: (name: string) => void
}

/**
 * The order here is the order on screen, also on the desktop, where filtering keeps it. The
 * literal ids give TabId its members.
 */
const tabs = [
  { id: "profile", label: "Profile", icon: <User size={15} /> },
  { id: "workspace", label: "Workspace", icon: <Building2 size={15} /> },
  { id: "security", label: "Security", icon: <Shield size={15} /> },
  { id: "ai", label: "AI & Integrations", icon: <Sparkles size={15} /> },
  { id: "about", label: "About", icon: <Info size={15} /> },
] as const

type TabId = (typeof tabs)[number]["id"]

/**
 * A tab added to the list above stays hidden on the desktop until its id is added here too.
 */
const inDesktop: readonly TabId[] = ["profile", "ai", "about"]
/** Ties the footer's button to the one tab that it saves. */
const workspaceForm = "workspace-settings"
/**
 * Milliseconds, like the delay below. After a rename the dialog closes first: its message is seen
 * for 1500, half the time that a message gets while the dialog stays open.
 */
const messageDuration = 3000
const closeDelay = 1500

/** The user's own settings. */
export function SettingsModal({ isOpen, ...props }: SettingsModalProps) {
  // Held here and not in OpenSettings, so a reopened dialog shows the tab that the user left.
  const [tab, setTab] = useState<TabId>("profile")
  // Closing forgets typed passwords and ends what still waits.
  return isOpen ? <OpenSettings {...props} tab={tab} onTab={setTab} /> : null
}

function OpenSettings({
  onClose,
  onLogout,
  user,
  isWorkspaceOwner = false,
  onWorkspaceRenamed,
  tab,
  onTab,
}: Omit<SettingsModalProps, "isOpen"> & { readonly tab: TabId; readonly onTab: (tab: TabId) => void }) {
  // Takes the name as it was at opening. A later change from outside shows in the subtitle but
  // doesn't replace what is being typed.
  const [workspaceName, setWorkspaceName] = useState(user.workspaceName)
  const [isSaving, setIsSaving] = useState(false)
  // Stays true until the dialog is unmounted; the next opening starts with false.
  const [isSaved, setIsSaved] = useState(false)
  const [message, setMessage] = useState<SettingsMessage | null>(null)

  // Each message gets its full time, because a new one first clears the timer of the one before.
  // With messages at 0 and 2000, the second goes at 5000 and isn't cut off at 3000. The same text
  // told again is a new object and starts the time anew.
  useEffect(() => {
    if (!message) return
    const timer = setTimeout(() => setMessage(null), messageDuration)
    return () => clearTimeout(timer)
  }, [message])

  // If the user closes the dialog during the wait, the cleanup drops the timer, so it doesn't call
  // onClose a second time. A changed onClose starts the wait again.
  useEffect(() => {
    if (!isSaved) return
    const timer = setTimeout(onClose, closeDelay)
    return () => clearTimeout(timer)
  }, [isSaved, onClose])

  const renameWorkspace = async () => {
    // Repeats the conditions of the Save button, since the form's submit handler calls this
    // whatever caused the submit.
    if (isSaving || !isWorkspaceOwner) return
    // Trimmed before the check below, so a name of blanks counts as empty, and " Lab " is sent as
    // "Lab".
    const name = workspaceName.trim()
    const { workspaceId } = user
    if (!workspaceId) return setMessage({ type: "error", text: "No workspace selected" })
    if (!name) return setMessage({ type: "error", text: "Workspace name is required" })
    setIsSaving(true)
    try {
      const { workspace } = await apiClient.request("PATCH /api/workspaces/{workspaceId}", {
        params: { workspaceId },
        body: { name },
      })
      onWorkspaceRenamed(workspace?.name ?? name)
      setMessage({ type: "success", text: "Workspace name updated successfully!" })
      // Only a success starts the delayed close. After an error the dialog stays open with the
      // typed name.
      setIsSaved(true)
    } catch (error) {
      setMessage({ type: "error", text: apiErrorText(error, "Failed to save settings") })
    } finally {
      setIsSaving(false)
    }
  }

  const isWorkspaceTab = tab === "workspace"
  return (
    <DialogFrame
      flush
      title="Settings"
      subtitle={user.workspaceName || "Workspace Settings"}
      icon={<Settings size={18} />}
      width="large"
      className="sm:h-[560px]"
      onClose={onClose}
      footer={
        (message || isWorkspaceTab) && (
          <>
            {message && <Message {...message} />}
            {isWorkspaceTab && (
              <>
                <Button disabled={isSaving} onClick={onClose}>
                  Cancel
                </Button>
                <Button
                  look="primary"
                  type="submit"
                  form={workspaceForm}
                  busy={isSaving}
                  disabled={isSaving || !isWorkspaceOwner}
                >
                  Save Changes
                </Button>
              </>
            )}
          </>
        )
      }
    >
      <div className="flex min-h-0 flex-1 flex-col border-y border-line sm:flex-row">
        <Tabs
          look="side"
          label="Settings"
          tabs={isDesktopApp() ? tabs.filter(({ id }) => inDesktop.includes(id)) : tabs}
          selected={tab}
          onSelect={onTab}
        />
        <div role="tabpanel" className="flex min-h-0 min-w-0 flex-1 flex-col gap-6 overflow-y-auto p-5">
          {tab === "profile" && (
            <SettingsSection title="Profile Information">
              <Field label="Display Name" hint="Username cannot be changed">
                {field => <TextInput {...field} disabled value={user.username} />}
              </Field>
              <Field label="Email Address" hint="Email address cannot be changed">
                {field => <TextInput {...field} disabled value={user.email} />}
              </Field>
            </SettingsSection>
          )}
          {isWorkspaceTab && (
            <SettingsSection title="Workspace Settings">
              <form
                noValidate
                id={workspaceForm}
                onSubmit={event => {
                  // The Save Changes button lies outside this form, in the footer, and reaches it
                  // by the form's id. A click there and Enter in the field both end here.
                  event.preventDefault()
                  void renameWorkspace()
                }}
              >
                <Field
                  label="Workspace Name"
                  hint={
                    isWorkspaceOwner
                      ? "This name is shown across the project dashboard and workspace switcher."
                      : "Only the workspace owner can change the workspace name."
                  }
                >
                  {field => (
                    <TextInput
                      {...field}
                      placeholder="Workspace name"
                      disabled={!isWorkspaceOwner}
                      value={workspaceName}
                      onChange={event => setWorkspaceName(event.target.value)}
                    />
                  )}
                </Field>
              </form>
            </SettingsSection>
          )}
          {tab === "security" && <SecurityTab onMessage={setMessage} onLogout={onLogout} />}
          {tab === "ai" && (
            <SettingsSection
              title="AI & Integrations"
              text="Choose the language model that answers in Ask AI."
            >
              <LlmSettingsPanel onMessage={setMessage} onSaved={() => setIsSaved(true)} />
            </SettingsSection>
          )}
          {tab === "about" && <AboutTab />}
        </div>
      </div>
    </DialogFrame>
  )
}

/**
 * An error has the role alert, which screen readers announce at once, while a success is a status
 * and waits its turn. The icon repeats what the role already tells, so it is hidden from them.
 */
function Message({ type, text }: SettingsMessage) {
  const isError = type === "error"
  const Icon = isError ? CircleX : CircleCheck
  return (
    <p
      role={isError ? "alert" : "status"}
      className={`mr-auto flex min-w-0 items-center gap-1.5 ${isError ? "text-error" : "text-success"}`}
    >
      <Icon size={15} aria-hidden className="shrink-0" />
      <span className="wrap-break-word">{text}</span>
    </p>
  )
}
