/*
 * Sets a new password with the token from the reset mail. The form checks the password here first
 * and then sends it with the token through `useRequest`. Once there is a success text, the form
 * gives way to a countdown that leads back to signing in, at once if its button is pressed.
 */
import { KeyRound } from "lucide-react"
import { useEffect, useEffectEvent, useState } from "react"
import { useAuth } from "../../core/AuthContext.tsx"
import { Button } from "../../ui/Button.tsx"
import { Field } from "../../ui/Field.tsx"
import { Notice } from "../../ui/Notice.tsx"
import { TextInput } from "../../ui/TextInput.tsx"
import { BackButton, EntryForm, EntryPage } from "./EntryPage.tsx"
import { NewPasswordFields, refuseNewPassword } from "./NewPasswordFields.tsx"
import { useRequest } from "./useRequest.ts"

interface ResetPasswordPageProps {
  readonly onBackToLogin: () => void
  /** From the link in the mail. */
  readonly initialToken?: string | undefined
}

export function ResetPasswordPage({ onBackToLogin, initialToken = "" }: ResetPasswordPageProps) {
  const { resetPassword } = useAuth()
  // Only the starting value: a token from the link can still be edited, and without one the field
  // takes the focus for pasting.
  const [token, setToken] = useState(initialToken)
  const [newPassword, setNewPassword] = useState({ password: "", confirmation: "" })
  const { isRunning, success, error, show, run } = useRequest("Failed to reset password")

  const submit = () => {
    const refusal = refuseNewPassword(newPassword)
    // Uses the same error notice as a failed request, but nothing is sent and the fields keep
    // their content.
    if (refusal) return show({ error: refusal })
    void run(() => resetPassword(token, newPassword.password))
  }

  return (
    <EntryPage
      icon={<KeyRound size={32} />}
      title="Reset Password"
      text="Enter the reset token from your email and choose a new password."
    >
      {error && <Notice tone="error">{error}</Notice>}
      {success ? (
        <AfterSuccess message={success} onBackToLogin={onBackToLogin} />
      ) : (
        <>
          <EntryForm action="Reset Password" isRunning={isRunning} onSubmit={submit}>
            <Field label="Reset Token">
              {field => (
                <TextInput
                  {...field}
                  mono
                  autoFocus={!initialToken}
                  required
                  placeholder="Paste your reset token here"
                  disabled={isRunning}
                  value={token}
                  onChange={event => setToken(event.target.value)}
                />
              )}
            </Field>
            <NewPasswordFields
              value={newPassword}
              onChange={setNewPassword}
              texts={{
                password: { label: "New Password", placeholder: "Enter new password" },
                confirmation: { label: "Confirm New Password", placeholder: "Confirm new password" },
              }}
              disabled={isRunning}
            />
          </EntryForm>
          <BackButton onClick={onBackToLogin}>Back to Sign In</BackButton>
        </>
      )}
    </EntryPage>
  )
}

/**
 * Mounted only when the reset has succeeded, so its countdown starts at that moment and not with
 * the page.
 */
function AfterSuccess({
  message,
  onBackToLogin,
}: {
  readonly message: string
  readonly onBackToLogin: () => void
}) {
  // Counts 3, 2, 1, 0 with one timer for each step, so the page is left after about three seconds.
  const [secondsLeft, setSecondsLeft] = useState(3)
  // Calls the latest `onBackToLogin` without being a dependency of the effect. As a dependency, a
  // new function from the parent on each render would start the current second over.
  const leave = useEffectEvent(onBackToLogin)
  useEffect(() => {
    // At zero no further timer is set, which ends the chain.
    if (secondsLeft === 0) return leave()
    const timer = setTimeout(() => setSecondsLeft(secondsLeft - 1), 1000)
    // Pressing the button may unmount this before the time is up; clearing the timer keeps the
    // countdown from going on after that.
    return () => clearTimeout(timer)
  }, [secondsLeft])
  return (
    <>
      <Notice tone="success">{message}</Notice>
      <p className="text-center text-muted">Redirecting to sign in in {secondsLeft}s…</p>
      <Button look="primary" size="large" autoFocus onClick={onBackToLogin}>
        Sign In Now
      </Button>
    </>
  )
}
