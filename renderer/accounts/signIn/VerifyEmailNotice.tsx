/*
 * Tells a new user which address the verification link went to and lets them ask for another. The
 * button hands `resendVerification` to `run`, whose result comes back as either the success or the
 * error notice.
 */
import { MailCheck, RefreshCw } from "lucide-react"
import { useAuth } from "../../core/AuthContext.tsx"
import { Button } from "../../ui/Button.tsx"
import { Notice } from "../../ui/Notice.tsx"
import { BackButton, EntryPage } from "./EntryPage.tsx"
import { useRequest } from "./useRequest.ts"

/** After signing up: the account waits for the link in a mail to be opened. */
export function VerifyEmailNotice({
  email,
  onBackToLogin,
}: {
  /**
   * Both shown in the text and used for the resend, so the user sees exactly where another mail
   * will go.
   */
  readonly email: string
  readonly onBackToLogin: () => void
}) {
  const { resendVerification } = useAuth()
  // The text given here appears only when a failure brings no message of its own. Each run clears
  // the previous notice first, and the button stays disabled until the run has ended, so requests
  // don't overlap.
  const { isRunning, success, error, run } = useRequest("Failed to resend verification email")
  return (
    <EntryPage
      icon={<MailCheck size={32} />}
      title="Check Your Email"
      text={
        <>
          We've sent a verification link to <strong className="text-ink">{email}</strong>. Please click the
          link to verify your account.
        </>
      }
    >
      <div className="rounded border border-line bg-sunken px-3 py-2">
        <h2 className="font-medium">Didn't receive the email?</h2>
        <div className="text-muted">
          <p>• Check your spam or junk folder</p>
          <p>• Make sure you entered the correct email</p>
          <p>• The link expires in 24 hours</p>
        </div>
      </div>
      {success && <Notice tone="success">{success}</Notice>}
      {error && <Notice tone="error">{error}</Notice>}
      <Button
        size="large"
        icon={<RefreshCw size={14} />}
        busy={isRunning}
        disabled={isRunning}
        onClick={() => void run(() => resendVerification(email))}
      >
        Resend Verification Email
      </Button>
      <BackButton onClick={onBackToLogin}>Back to Sign In</BackButton>
    </EntryPage>
  )
}
