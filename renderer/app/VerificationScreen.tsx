/*
 * Shows one of three pages for the state of an e-mail verification: confirmed, failed or still
 * running. It does no verifying itself but follows the status it is given. Only the failed page
 * has state of its own, a small form that requests another link through the session.
 */
import { CircleCheck, CircleX } from "lucide-react"
import { useState } from "react"
import { BackButton, EntryPage } from "../accounts/signIn/EntryPage.tsx"
import { useRequest } from "../accounts/signIn/useRequest.ts"
import { useAuth } from "../core/AuthContext.tsx"
import type { AppState } from "../core/appState.ts"
import { Button } from "../ui/Button.tsx"
import { Field } from "../ui/Field.tsx"
import { Spinner } from "../ui/Spinner.tsx"
import { TextInput } from "../ui/TextInput.tsx"

interface VerificationScreenProps {
  readonly status: AppState["verifyStatus"]
  /**
   * May be empty: the success page then leaves the line out, and the resend form starts blank.
   */
  readonly email: string
  readonly error: string
  /**
   * Serves both ways out, the login button after success and the way back after a failure.
   */
  readonly onContinue: () => void
}

/** What became of the link that confirms an e-mail address. */
export function VerificationScreen({ status, email, error, onContinue }: VerificationScreenProps) {
  if (status === "success") {
    return (
      <EntryPage
        icon={<CircleCheck size={32} className="text-success" />}
        title="Email Verified!"
        text="Your account has been verified successfully."
      >
        {email && <p className="text-center font-medium wrap-break-word">{email}</p>}
        <Button look="primary" size="large" autoFocus onClick={onContinue}>
          Login to Kelvarin Studio
        </Button>
      </EntryPage>
    )
  }
  // The alert role has the reason for the failure read out as soon as it appears.
  if (status === "error") {
    return (
      <EntryPage
        icon={<CircleX size={32} className="text-error" />}
        title="Verification Failed"
        text={<span role="alert">{error}</span>}
      >
        <ResendLink email={email} />
        <BackButton onClick={onContinue}>Back to Sign In</BackButton>
      </EntryPage>
    )
  }
  // Every status other than "success" and "error" ends here, so the page waits for as long as
  // neither has arrived.
  return (
    <EntryPage
      icon={<Spinner size={32} />}
      title="Verifying your email..."
      text={<span role="status">Please wait while we verify your account.</span>}
    />
  )
}

/**
 * Mounted only on the failed page, so its input and messages are gone once the status changes.
 */
function ResendLink({ email }: { readonly email: string }) {
  const { resendVerification } = useAuth()
  // The prop is just the starting value; a later change of it does not overwrite what the user
  // typed.
  const [resendEmail, setResendEmail] = useState(email)
  const { isRunning, success, error, show, run } = useRequest("Failed to resend verification email")

  // Blanks around the address are cut off, and an input of blanks alone counts as empty. It then
  // shows a message and sends no request.
  const resendVerificationLink = () => {
    const address = resendEmail.trim()
    if (address) void run(() => resendVerification(address))
    else show({ error: "Enter your email address to resend the verification link." })
  }

  return (
    <form
      noValidate
      className="flex flex-col gap-3 rounded border border-line bg-sunken px-3 py-3"
      onSubmit={event => {
        // Without this the browser would submit the form itself and load the page anew. As
        // noValidate turns off the browser's own checks, an empty input reaches the function above
        // and its message appears at the field.
        event.preventDefault()
        resendVerificationLink()
      }}
    >
      <Field label="Resend verification link" error={error || undefined}>
        {field => (
          <TextInput
            {...field}
            type="email"
            autoComplete="email"
            placeholder="Enter your email address"
            value={resendEmail}
            onChange={event => setResendEmail(event.target.value)}
          />
        )}
      </Field>
      {success && (
        <p role="status" className="text-success">
          {success}
        </p>
      )}
      <Button type="submit" busy={isRunning} disabled={isRunning}>
        {isRunning ? "Sending..." : "Resend Verification Link"}
      </Button>
    </form>
  )
}
