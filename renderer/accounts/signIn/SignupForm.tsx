/*
 * Collects a new account's name, address, password and consent, and signs the person up through
 * the auth context. A submit first goes through local checks, then through `run` of `useRequest`,
 * which keeps the running flag and the one text to show. The outcome takes one of three ways:
 * nothing to tell, a message that replaces the form, or a hand-over of the address to
 * `onVerificationRequired`. The legal texts open over the form, so what has been typed stays.
 */
import { useState } from "react"
import { useAuth } from "../../core/AuthContext.tsx"
import { readField, readText } from "../../core/readField.ts"
import { Field } from "../../ui/Field.tsx"
import { Notice } from "../../ui/Notice.tsx"
import { TextButton } from "../../ui/TextButton.tsx"
import { TextInput } from "../../ui/TextInput.tsx"
import { BackButton, EntryForm, EntryPage } from "./EntryPage.tsx"
import { PrivacyPolicyModal, TermsModal } from "./LegalDialog.tsx"
import { NewPasswordFields, refuseNewPassword } from "./NewPasswordFields.tsx"
import { ProductBanner, type ServerChoice } from "./ProductBanner.tsx"
import { useRequest } from "./useRequest.ts"

/**
 * The fields of `ServerChoice` aren't used here: the component gathers them with a rest pattern
 * and passes them on to the banner as they are.
 */
interface SignupFormProps extends ServerChoice {
  readonly onToggleForm: () => void
  /**
   * Read once, as the starting value of the address field. A later change of this prop doesn't
   * alter what the field holds, and the user can overwrite it.
   */
  readonly prefillEmail?: string | undefined
  /**
   * The button that leads back is drawn only when this is given.
   */
  readonly onBackToInvitation?: (() => void) | undefined
  /** Takes the address that waits to be confirmed. */
  readonly onVerificationRequired?: (email: string) => void
}

export function SignupForm({
  onToggleForm,
  prefillEmail = "",
  onBackToInvitation,
  onVerificationRequired,
  ...server
}: SignupFormProps) {
  const { signup } = useAuth()
  const [username, setUsername] = useState("")
  const [email, setEmail] = useState(prefillEmail)
  // Both entries live in one object because `refuseNewPassword` judges them together; only
  // `password` is sent.
  const [newPassword, setNewPassword] = useState({ password: "", confirmation: "" })
  const [hasConsented, setHasConsented] = useState(false)
  // One value for both dialogs, so at most one of them can be open; null means neither.
  const [openText, setOpenText] = useState<"terms" | "privacy" | null>(null)
  const { isRunning, success, error, show, run } = useRequest("An unknown error occurred.")

  const handleSignupSubmit = () => {
    // The password is judged before the consent, and the first reason found is the only one told.
    // `show` also clears an earlier success text, and since `run` isn't reached, no request goes
    // out.
    const refusal =
      refuseNewPassword(newPassword) ??
      (hasConsented ? undefined : "Please accept the Terms and Conditions and Privacy Policy to continue.")
    if (refusal) return show({ error: refusal })
    void run(async () => {
      // Signing up can ask for verification by resolving or by rejecting. A rejection that carries
      // `requiresVerification: true` is turned into an ordinary outcome here, so the lines below
      // handle both alike; any other failure is thrown on and becomes the error text in `run`.
      const outcome: unknown = await signup(username, email, newPassword.password).catch(failure => {
        if (readField(failure, "requiresVerification") !== true) throw failure
        return failure
      })
      // Returning undefined leaves the success text empty, so the form isn't replaced by a
      // message.
      if (readField(outcome, "requiresVerification") !== true) return undefined
      // Only an explicit false counts as not mailed: with `isMailed` absent the callback is still
      // used. Without a callback, or with `isMailed: false`, the text returned here becomes
      // `success`, which hides the form and changes the title to "Almost Done".
      if (!onVerificationRequired || readField(outcome, "isMailed") === false)
        return readText(outcome, "message") ?? "Please check your email to verify your account."
      // The address in the outcome goes before the typed one, which serves only when the outcome
      // has none.
      onVerificationRequired(readText(outcome, "email") ?? email)
      return undefined
    })
  }

  return (
    <EntryPage
      banner={<ProductBanner {...server} />}
      title={success ? "Almost Done" : "Create Your Account"}
      text={success ? undefined : "Get started with Kelvarin Studio"}
    >
      {error && <Notice tone="error">{error}</Notice>}
      {success && <Notice tone="success">{success}</Notice>}
      {!success && (
        <EntryForm
          action="Sign Up"
          isRunning={isRunning}
          isReady={hasConsented}
          onSubmit={handleSignupSubmit}
        >
          <Field label="Username" hidesLabel>
            {field => (
              <TextInput
                {...field}
                autoFocus
                required
                autoComplete="username"
                autoCapitalize="none"
                placeholder="Username"
                disabled={isRunning}
                value={username}
                onChange={event => setUsername(event.target.value)}
              />
            )}
          </Field>
          <Field label="Email Address" hidesLabel>
            {field => (
              <TextInput
                {...field}
                type="email"
                required
                autoComplete="email"
                placeholder="Email Address"
                disabled={isRunning}
                value={email}
                onChange={event => setEmail(event.target.value)}
              />
            )}
          </Field>
          <NewPasswordFields
            value={newPassword}
            onChange={setNewPassword}
            texts={{ password: { label: "Password" }, confirmation: { label: "Confirm Password" } }}
            disabled={isRunning}
          />
          <div className="flex items-start gap-2">
            <input
              type="checkbox"
              id="sign-up-consent"
              className="mt-[3px] size-3.5 shrink-0 accent-accent"
              disabled={isRunning}
              checked={hasConsented}
              onChange={event => setHasConsented(event.target.checked)}
            />
            <span>
              <label htmlFor="sign-up-consent">I have read and agree to the</label>{" "}
              <TextButton onClick={() => setOpenText("terms")}>Terms and Conditions</TextButton> and{" "}
              <TextButton onClick={() => setOpenText("privacy")}>Privacy Policy</TextButton>
            </span>
          </div>
        </EntryForm>
      )}
      <p className="text-center text-muted">
        Already have an account? <TextButton onClick={onToggleForm}>Sign in</TextButton>
      </p>
      {onBackToInvitation && <BackButton onClick={onBackToInvitation}>Back to Invitation</BackButton>}
      <TermsModal isOpen={openText === "terms"} onClose={() => setOpenText(null)} />
      <PrivacyPolicyModal isOpen={openText === "privacy"} onClose={() => setOpenText(null)} />
    </EntryPage>
  )
}
