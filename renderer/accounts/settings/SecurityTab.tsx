/*
 * Lets the user change the password and, below that, delete the account. A submitted form is
 * checked locally and then sent; after a success the message stays for a moment before the user is
 * signed out through onLogout. The whole sequence, wait included, runs inside keepSessionOn401, so
 * a 401 doesn't set off the client's usual handler meanwhile.
 */
import { useState } from "react"
import { apiClient } from "../../core/apiClient.ts"
import { delay } from "../../core/delay.ts"
import { readText } from "../../core/readField.ts"
import { Button } from "../../ui/Button.tsx"
import { Field } from "../../ui/Field.tsx"
import { PasswordInput } from "../../ui/PasswordInput.tsx"
import { AccountDeletion } from "./AccountDeletion.tsx"
import { keepSessionOn401, sessionFailureText } from "./keepSessionOn401.ts"
import { type SettingsActions, SettingsSection } from "./SettingsSection.tsx"

/**
 * Milliseconds in which the success message can be read before the sign-out.
 */
const logoutDelay = 2000
/**
 * Serves as the first value, as the reset after a success and as the type that refusePasswords
 * takes. Its keys must match the names in fields.
 */
const emptyForm = { currentPassword: "", newPassword: "", confirmPassword: "" }

const fields = [
  { name: "currentPassword", label: "Current Password", placeholder: "Enter current password" },
  { name: "newPassword", label: "New Password", placeholder: "Enter new password" },
  { name: "confirmPassword", label: "Confirm New Password", placeholder: "Confirm new password" },
] as const

export function SecurityTab(props: SettingsActions) {
  const { onMessage, onLogout } = props
  const [form, setForm] = useState(emptyForm)
  const [isSaving, setIsSaving] = useState(false)

  const changePassword = async () => {
    // Keeps to one change at a time, also for a submit that doesn't come from the disabled button.
    if (isSaving) return
    const refusal = refusePasswords(form)
    if (refusal) return onMessage({ type: "error", text: refusal })
    // The confirmation is compared locally and isn't sent.
    const { currentPassword, newPassword } = form
    setIsSaving(true)
    try {
      await keepSessionOn401("change-password", async () => {
        const answer = await apiClient.request("POST /api/auth/change-password", {
          body: { currentPassword, newPassword },
        })
        const text = readText(answer, "message") ?? "Password changed successfully! Signing out..."
        onMessage({ type: "success", text })
        // Reached only on success. After a failure the entries stay, so the user can correct them
        // and try again.
        setForm(emptyForm)
        // The session has ended on the server. Other requests must not call it expired before the user is signed
        // out, which happens also when the dialog is closed meanwhile.
        await delay(logoutDelay)
        onLogout()
      })
    } catch (error) {
      onMessage({ type: "error", text: sessionFailureText(error, "Failed to change password") })
    } finally {
      // Runs after the wait too, so the button stays busy from the request until the sign-out.
      setIsSaving(false)
    }
  }

  return (
    <>
      <SettingsSection title="Change Password">
        <form
          className="flex flex-col gap-3"
          onSubmit={event => {
            event.preventDefault()
            void changePassword()
          }}
        >
          {fields.map(({ name, label, placeholder }) => (
            <Field key={name} label={label}>
              {field => (
                <PasswordInput
                  {...field}
                  autoComplete={name === "currentPassword" ? "current-password" : "new-password"}
                  placeholder={placeholder}
                  value={form[name]}
                  onChange={event => setForm({ ...form, [name]: event.target.value })}
                />
              )}
            </Field>
          ))}
          <Button type="submit" className="self-start" busy={isSaving} disabled={isSaving}>
            Change Password
          </Button>
        </form>
      </SettingsSection>
      <AccountDeletion {...props} />
    </>
  )
}

/** The server knows more rules and tells them. */
function refusePasswords({ currentPassword, newPassword, confirmPassword }: typeof emptyForm) {
  // The first rule that fails gives the message: 12345 confirmed as 123456 is told as a mismatch,
  // not as too short. An empty confirmation is a mismatch as well. Six characters pass, and
  // undefined means that nothing is refused here.
  if (!currentPassword || !newPassword) return "Please fill in all password fields"
  if (newPassword !== confirmPassword) return "New passwords do not match"
  if (newPassword.length < 6) return "Password must be at least 6 characters"
}
