/*
 * Lets the user ask for a mail with a reset link. The form passes the typed address to
 * `forgotPassword` through `useRequest`, whose state then decides what is shown: the fields are
 * locked while it runs, and a notice tells how it ended.
 */
import { Mail } from "lucide-react"
import { useState } from "react"
import { useAuth } from "../../core/AuthContext.tsx"
import { Field } from "../../ui/Field.tsx"
import { Notice } from "../../ui/Notice.tsx"
import { TextInput } from "../../ui/TextInput.tsx"
import { BackButton, EntryForm, EntryPage } from "./EntryPage.tsx"
import { useRequest } from "./useRequest.ts"

/**
 * After a success only the introduction gives way to the notice. The form stays, with the address
 * still in it, so the request can be sent again without typing.
 */
export function ForgotPasswordPage({ onBackToLogin }: { readonly onBackToLogin: () => void }) {
  const { forgotPassword } = useAuth()
  const [email, setEmail] = useState("")
  // `success` and `error` hold the text of their notices; without a text the notice is not drawn.
  const { isRunning, success, error, run } = useRequest("An error occurred")
  return (
    <EntryPage
      icon={<Mail size={32} />}
      title="Forgot Password?"
      text={
        success ? undefined : "Enter your email address and we'll send you a link to reset your password."
      }
    >
      {error && <Notice tone="error">{error}</Notice>}
      {success && <Notice tone="success">{success}</Notice>}
      <EntryForm
        action="Send Reset Link"
        isRunning={isRunning}
        onSubmit={() => void run(() => forgotPassword(email))}
      >
        <Field label="Email Address">
          {field => (
            <TextInput
              {...field}
              autoFocus
              type="email"
              required
              autoComplete="email"
              placeholder="Enter your email address"
              disabled={isRunning}
              value={email}
              onChange={event => setEmail(event.target.value)}
            />
          )}
        </Field>
      </EntryForm>
      <BackButton onClick={onBackToLogin}>Back to Sign In</BackButton>
    </EntryPage>
  )
}
