/*
 * Signs the user in with a name and a password, and offers the ways to the other entry pages. Two
 * requests run apart from each other: one for signing in, one for sending the verification mail
 * again. The second is offered only inside the error of the first, when that error says that the
 * account is not verified. Nothing here navigates after a successful login.
 */
import { Monitor } from "lucide-react"
import { useState } from "react"
import { firePageEvent } from "../../../protocol/pageEvents.ts"
import { useAuth } from "../../core/AuthContext.tsx"
import { Button } from "../../ui/Button.tsx"
import { Field } from "../../ui/Field.tsx"
import { Notice } from "../../ui/Notice.tsx"
import { PasswordInput } from "../../ui/PasswordInput.tsx"
import { TextButton } from "../../ui/TextButton.tsx"
import { TextInput } from "../../ui/TextInput.tsx"
import { BackButton, EntryForm, EntryPage } from "./EntryPage.tsx"
import { ProductBanner, type ServerChoice } from "./ProductBanner.tsx"
import { useRequest } from "./useRequest.ts"

interface LoginFormProps extends ServerChoice {
  readonly onToggleForm: () => void
  readonly prefillEmail?: string | undefined
  /**
   * Without this callback the way back to the invitation is not drawn; the same goes for
   * `onForgotPassword` and its link.
   */
  readonly onBackToInvitation?: (() => void) | undefined
  readonly onForgotPassword?: (() => void) | undefined
}

/**
 * What is left of the props after the named ones is the server choice, which goes to the banner as
 * it is.
 */
export function LoginForm({
  onToggleForm,
  prefillEmail = "",
  onBackToInvitation,
  onForgotPassword,
  ...server
}: LoginFormProps) {
  const { login, resendVerification, sessionExpiredMessage } = useAuth()
  // The prop is only the starting value, so a later change of it does not reach the field. It also
  // decides where the cursor starts: in the password field if a name is filled in, otherwise in
  // the username field.
  const [username, setUsername] = useState(prefillEmail)
  const [password, setPassword] = useState("")
  const signIn = useRequest("An unknown error occurred.")
  // Kept apart from `signIn`, so that sending the mail does not replace the sign-in error that
  // holds its button.
  const resend = useRequest("Failed to resend verification email")

  const submit = () => {
    // The answer to an earlier resend belongs to the previous attempt; it would otherwise turn up
    // again inside the next "not verified" error.
    resend.show()
    void signIn.run(async () => {
      await login(username, password)
      // Signing in has no success notice on this page, so the request gets no text to show,
      // whatever `login` resolves to.
      return undefined
    })
  }

  const resendLink = () => {
    // The button lies outside the form, so `required` does not guard it and the name is checked
    // here. A field with only spaces trims to "" and gives the error without any request.
    const name = username.trim()
    if (name) void resend.run(() => resendVerification(name))
    else resend.show({ error: "Enter your email or username first." })
  }

  // The offer to resend hangs on the wording of the error: "Account not verified" matches in upper
  // or lower case and anywhere in the message, but another phrase for the same thing would hide
  // the button.
  return (
    <EntryPage
      banner={<ProductBanner {...server} />}
      title="Welcome to Kelvarin Studio"
      text="Sign in to access your ontology editor"
    >
      {sessionExpiredMessage && <Notice tone="warning">{sessionExpiredMessage}</Notice>}
      {signIn.error && (
        <Notice tone="error">
          {signIn.error}
          {/account not verified/i.test(signIn.error) && (
            <div className="mt-2 flex flex-col items-start gap-1.5">
              <p>Need a new verification email?</p>
              {resend.success && <p className="text-success">{resend.success}</p>}
              {resend.error && <p className="text-error">{resend.error}</p>}
              <Button size="small" busy={resend.isRunning} disabled={resend.isRunning} onClick={resendLink}>
                {resend.isRunning ? "Sending..." : "Resend verification link"}
              </Button>
            </div>
          )}
        </Notice>
      )}
      <EntryForm action="Sign In" isRunning={signIn.isRunning} onSubmit={submit}>
        <Field label="Username">
          {field => (
            <TextInput
              {...field}
              autoFocus={!username}
              required
              autoComplete="username"
              autoCapitalize="none"
              placeholder="Enter your username"
              disabled={signIn.isRunning}
              value={username}
              onChange={event => setUsername(event.target.value)}
            />
          )}
        </Field>
        <Field label="Password">
          {field => (
            <PasswordInput
              {...field}
              autoFocus={username !== "" && username === prefillEmail}
              required
              autoComplete="current-password"
              placeholder="Enter your password"
              disabled={signIn.isRunning}
              value={password}
              onChange={event => setPassword(event.target.value)}
            />
          )}
        </Field>
        {onForgotPassword && (
          <TextButton className="self-end text-sm" onClick={onForgotPassword}>
            Forgot Password?
          </TextButton>
        )}
      </EntryForm>
      <p className="text-center text-muted">
        Don't have an account? <TextButton onClick={onToggleForm}>Sign up</TextButton>
      </p>
      {onBackToInvitation && <BackButton onClick={onBackToInvitation}>Back to Invitation</BackButton>}
      <Button
        look="quiet"
        icon={<Monitor size={14} />}
        className="border-t-line pt-2 h-auto rounded-none"
        onClick={() => firePageEvent("navigate-desktop-download")}
      >
        Download Desktop App (Windows / Mac / Linux)
      </Button>
    </EntryPage>
  )
}
