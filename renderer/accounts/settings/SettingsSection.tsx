/*
 * Gives the settings panels a common heading with optional text and spacing, and defines the
 * message and the callbacks through which they report to the dialog.
 */
import type { ReactNode } from "react"

/** What came of an action, for the dialog's footer. */
export interface SettingsMessage {
  readonly type: "success" | "error"
  readonly text: string
}

export interface SettingsActions {
  readonly onMessage: (message: SettingsMessage) => void
  /**
   * Called once the password has been changed or the account deleted.
   */
  readonly onLogout: () => void
}

export function SettingsSection({
  title,
  text,
  children,
}: {
  readonly title: string
  readonly text?: string
  readonly children: ReactNode
}) {
  return (
    <section className="flex flex-col gap-3">
      <div>
        <h3 className="text-lg font-semibold">{title}</h3>
        {text && <p className="text-muted">{text}</p>}
      </div>
      {children}
    </section>
  )
}
