/*
 * Shows the system-wide settings, either in a dialog or as a page of its own, with the same
 * content in both. That content loads the maintenance settings when it appears, locks the form
 * until they are there, and sends each change on its own; there is no common save button. Saving
 * runs through one function from `useMaintenanceSettings`, which takes a function from the current
 * settings to the changed fields, and the outcome comes back as a notice that disappears by
 * itself.
 */
import { LogOut, ShieldCheck, User } from "lucide-react"
import { useCallback, useEffect, useState } from "react"
import { useAuth } from "../../core/AuthContext.tsx"
import { Button } from "../../ui/Button.tsx"
import { DialogFrame } from "../../ui/DialogFrame.tsx"
import { Notice } from "../../ui/Notice.tsx"
import { Spinner } from "../../ui/Spinner.tsx"
import { ScreenHeader } from "../ScreenHeader.tsx"
import { SettingsModal } from "../settings/SettingsModal.tsx"
import { ActiveUsers } from "./ActiveUsers.tsx"
import { AllowedList } from "./AllowedList.tsx"
import { MaintenanceSchedule } from "./MaintenanceSchedule.tsx"
import { SavedField } from "./SavedField.tsx"
import { useMaintenanceSettings } from "./useMaintenanceSettings.ts"

interface AdminSettingsPanelProps {
  readonly isOpen: boolean
  readonly onClose?: () => void
  /** Fills the window instead of lying over a page. */
  readonly pageMode?: boolean
  /**
   * Used in page mode only, where it also decides whether the account and sign-out buttons appear.
   */
  readonly onLogout?: () => void
}

const title = "Admin Settings"
const subtitle = "System-wide configuration"
/**
 * In milliseconds, as `setTimeout` takes it.
 */
const noticeDuration = 3500

export function AdminSettingsPanel({
  isOpen,
  onClose = () => {},
  pageMode = false,
  onLogout,
}: AdminSettingsPanelProps) {
  // While closed nothing is mounted, so each opening starts `SystemSettings` anew and loads the
  // settings again.
  if (!isOpen) return null
  if (!pageMode) {
    return (
      <DialogFrame title={title} subtitle={subtitle} icon={<ShieldCheck size={18} />} onClose={onClose}>
        <SystemSettings />
      </DialogFrame>
    )
  }
  return (
    <main className="flex h-full flex-col">
      <ScreenHeader
        leading={<ShieldCheck size={22} aria-hidden className="text-accent" />}
        title={title}
        subtitle={subtitle}
      >
        {onLogout && (
          <>
            <OwnAccount onLogout={onLogout} />
            <Button icon={<LogOut size={14} />} onClick={onLogout}>
              Sign out
            </Button>
          </>
        )}
      </ScreenHeader>
      <div className="min-h-0 flex-1 overflow-y-auto p-5">
        <div className="mx-auto max-w-[640px]">
          <SystemSettings />
        </div>
      </div>
    </main>
  )
}

/** The first password of an administrator stands in a file, so it has to be changed. */
function OwnAccount({ onLogout }: { readonly onLogout: () => void }) {
  const { user } = useAuth()
  const [isOpen, setIsOpen] = useState(false)
  // The user can be absent, and the dialog then gets empty texts. No workspace is passed along,
  // and for the same reason the rename callback does nothing.
  const own = { username: user?.username ?? "", email: user?.email ?? "" }
  return (
    <>
      <Button icon={<User size={14} />} onClick={() => setIsOpen(true)}>
        My Account
      </Button>
      <SettingsModal
        isOpen={isOpen}
        user={{ ...own, workspaceName: "", workspaceId: undefined }}
        onClose={() => setIsOpen(false)}
        onLogout={onLogout}
        onWorkspaceRenamed={() => {}}
      />
    </>
  )
}

/**
 * The content shared by the dialog and the page. It owns the notice, while the settings themselves
 * live in the hook.
 */
function SystemSettings() {
  // Holds one notice at a time; a newer one replaces the one on show.
  const [notice, setNotice] = useState<{ type: "success" | "error"; message: string } | null>(null)
  const [isToggling, setIsToggling] = useState(false)
  // Handed to the hook, so it keeps one identity. If it were new at each drawing, functions in the
  // hook that depend on it could change too, and the effect that calls `load` would run again.
  const showNotice = useCallback(
    (type: "success" | "error", message: string) => setNotice({ type, message }),
    [],
  )
  const { settings, loading, load, saveMaintenanceSettings: save } = useMaintenanceSettings(showNotice)

  useEffect(() => void load(), [load])
  // Each notice is a new object, so even a repeated message starts the time afresh: one shown at 0
  // ms and followed by another at 2000 ms leaves the screen at 5500 ms. The cleanup stops the old
  // timer, which would otherwise remove the newer notice early, and it also runs when the panel
  // closes.
  useEffect(() => {
    if (!notice) return
    const timer = setTimeout(() => setNotice(null), noticeDuration)
    return () => clearTimeout(timer)
  }, [notice])

  const toggle = async () => {
    setIsToggling(true)
    // The new value is the opposite of the `current` that the hook passes in, not of the value
    // drawn on the button.
    await save(
      current => ({ maintenanceModeEnabled: !current.maintenanceModeEnabled }),
      `Maintenance mode ${settings?.maintenanceModeEnabled ? "DISABLED" : "ENABLED"}`,
    )
    setIsToggling(false)
  }

  // Loading takes over the view only while there are no settings. Once they are there the form
  // stays mounted, so text being typed is not lost.
  if (loading && !settings) return <Spinner size={24} label="Loading" className="mx-auto my-10" />
  // Without settings the form shows OFF and empty lists. These are not the server's values, which
  // is why the fieldset and the switch are disabled in that state. The defaults apply to undefined
  // fields only, not to null.
  const {
    maintenanceModeEnabled: isOn = false,
    maintenanceAllowedEmails: emails = [],
    maintenanceAllowedDomains: domains = [],
    updatedBy,
    updatedAt,
  } = settings ?? {}
  // A disabled fieldset disables the form controls inside it, so one condition covers all the
  // settings. `ActiveUsers` stands outside, and connections can be looked up even when the
  // settings could not be read. Both lists follow one pattern: `read` turns the typed text into an
  // entry or rejects it, and the callbacks rebuild the whole array from the current one. An email
  // must contain "@", while a domain loses a leading "@", which `prefix` puts back for display
  // only.
  return (
    <div className="flex flex-col gap-6">
      {/* It takes no room, so that nothing moves away from under the pointer. */}
      <div className="sticky top-0 z-10 -mb-6 h-0">
        {notice && (
          <Notice tone={notice.type} className="bg-raised">
            {notice.message}
          </Notice>
        )}
      </div>
      {!settings && (
        <Notice
          tone="warning"
          actions={
            <Button size="small" busy={loading} onClick={() => void load()}>
              Retry
            </Button>
          }
        >
          The settings could not be read, so they cannot be changed now.
        </Notice>
      )}
      {/* Nothing may be saved that does not build on what the server has. */}
      <fieldset disabled={!settings} className="flex min-w-0 flex-col gap-5">
        <header>
          <h2 className="text-lg font-semibold">Maintenance Mode</h2>
          <p className="text-muted">
            When ON, only allowed users can log in. Everyone else sees the maintenance page.
          </p>
        </header>
        <div className="flex flex-wrap items-center justify-between gap-3 rounded border border-line px-3 py-2.5">
          <div>
            <div className="font-medium">Maintenance mode is {isOn ? "ON" : "OFF"}</div>
            <div className="text-muted">
              {isOn ? "Non-allowed users will see the maintenance page" : "All users can log in normally"}
            </div>
          </div>
          <Button
            role="switch"
            aria-checked={isOn}
            aria-label="Maintenance mode"
            look={isOn ? "warning" : "secondary"}
            busy={isToggling}
            disabled={!settings}
            onClick={() => void toggle()}
          >
            {isOn ? "Turn off" : "Turn on"}
          </Button>
        </div>
        <SavedField
          label="Custom message (shown to blocked users)"
          placeholder="We're performing scheduled maintenance. Back shortly."
          value={settings?.maintenanceMessage ?? ""}
          onSave={message => save(() => ({ maintenanceMessage: message }))}
        />
        <MaintenanceSchedule settings={settings ?? {}} save={save} />
        <AllowedList
          label="Individual emails allowed during maintenance"
          entries={emails}
          emptyText="No emails added yet"
          placeholder="colleague@example.org"
          addLabel="Add email"
          disabled={!settings}
          read={text => (text.includes("@") ? text : undefined)}
          onAdd={email =>
            save(
              ({ maintenanceAllowedEmails: present = [] }) => ({
                maintenanceAllowedEmails: [...present, email],
              }),
              "Allowed emails updated",
            )
          }
          onRemove={email =>
            void save(
              ({ maintenanceAllowedEmails: present = [] }) => ({
                maintenanceAllowedEmails: present.filter(entry => entry !== email),
              }),
              "Allowed emails updated",
            )
          }
        />
        <AllowedList
          label="Domains that can still access during maintenance"
          prefix="@"
          entries={domains}
          emptyText="No domains added yet"
          placeholder="example.org"
          addLabel="Add domain"
          disabled={!settings}
          read={text => text.replace(/^@/, "")}
          onAdd={domain =>
            save(
              ({ maintenanceAllowedDomains: present = [] }) => ({
                maintenanceAllowedDomains: [...present, domain],
              }),
              "Allowed domains updated",
            )
          }
          onRemove={domain =>
            void save(
              ({ maintenanceAllowedDomains: present = [] }) => ({
                maintenanceAllowedDomains: present.filter(entry => entry !== domain),
              }),
              "Allowed domains updated",
            )
          }
        />
      </fieldset>
      <ActiveUsers />
      {updatedAt && (
        <p className="text-sm text-faint">
          Last updated by {updatedBy} at {new Date(updatedAt).toLocaleString()}
        </p>
      )}
    </div>
  )
}
