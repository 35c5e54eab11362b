/*
 * Collects an address and a role, sends the invitation through onInvite and shows how it went. The
 * form goes from open to sending, then to sent, or back to open with an error. After sending
 * without a link, the dialog closes itself following a short delay. When a link comes back, a
 * second dialog takes the form's place and stays until the user closes it.
 */
import { useEffect, useState } from "react"
import type { InvitedRole } from "../../../protocol/routes/workspaces.ts"
import { validateEmail, validateRole } from "../../core/inputValidation.ts"
import { readText } from "../../core/readField.ts"
import { Button } from "../../ui/Button.tsx"
import { DialogFrame } from "../../ui/DialogFrame.tsx"
import { Field } from "../../ui/Field.tsx"
import { Notice } from "../../ui/Notice.tsx"
import { Select } from "../../ui/Select.tsx"
import { TextInput } from "../../ui/TextInput.tsx"

interface InviteWorkspaceMemberModalProps {
  readonly isOpen: boolean
  readonly onClose: () => void
  readonly workspaceName: string
  /**
   * Checked before sending. Capitals are ignored, so addresses that differ just in case count as
   * the same member.
   */
  readonly existingMemberEmails: readonly string[]
  /** Gives nothing when nothing was sent, and a link where the user has to pass it on. */
  readonly onInvite: (email: string, role: InvitedRole) => Promise<{ readonly link?: string } | undefined>
}

/**
 * In milliseconds: the success notice stands for 1.5 seconds before the dialog closes.
 */
const closeDelay = 1500

/**
 * Returning null unmounts InvitationForm, which drops its state and clears a waiting close timer.
 * A reopened dialog therefore begins with an empty address and the MEMBER role.
 */
export function InviteWorkspaceMemberModal({ isOpen, ...props }: InviteWorkspaceMemberModalProps) {
  // Each opening starts anew, and closing ends what still runs.
  return isOpen ? <InvitationForm {...props} /> : null
}

function InvitationForm({
  onClose,
  workspaceName,
  existingMemberEmails,
  onInvite,
}: Omit<InviteWorkspaceMemberModalProps, "isOpen">) {
  const [email, setEmail] = useState("")
  const [role, setRole] = useState<InvitedRole>("MEMBER")
  // A submit is accepted in "open" alone. "sent" is final: nothing leads back from it, so one
  // opening of the dialog sends at most one invitation successfully.
  const [state, setState] = useState<"open" | "sending" | "sent">("open")
  const [link, setLink] = useState("")
  const [error, setError] = useState("")
  const isSending = state === "sending"

  useEffect(() => {
    // With a link the dialog must not close by itself, as the user still has to copy it.
    if (state !== "sent" || link) return
    const timer = setTimeout(onClose, closeDelay)
    // Runs on unmount, so closing by hand does not call onClose a second time. It also runs when
    // onClose changes identity, which starts the full delay again.
    return () => clearTimeout(timer)
  }, [state, link, onClose])

  const submitInvitation = async () => {
    if (state !== "open") return
    const address = email.trim()
    // The address is checked before the role, and the first refusal found is the one shown. The
    // state is still "open" here, so the user can correct and resubmit at once.
    const refused = [validateEmail(address), validateRole(role)].find(check => !check.isValid)
    if (refused) return setError(refused.error ?? "")
    if (existingMemberEmails.some(existing => existing.toLowerCase() === address.toLowerCase()))
      return setError("This user is already a member of the workspace")
    setState("sending")
    setError("")
    try {
      const sent = await onInvite(address, role)
      // Set ahead of the state, so that the effect above cannot see "sent" without its link and
      // start the close timer.
      setLink(sent?.link ?? "")
      // Returning here skips the reset at the end. An undefined result and a failure both fall
      // through to it, which makes the form usable again.
      if (sent) return setState("sent")
      setError("No invitation was sent.")
    } catch (failure) {
      // The failure's own message is preferred; the general sentence stands in when none can be
      // read.
      setError(readText(failure, "message") ?? "Failed to send invitation. Please try again.")
    }
    setState("open")
  }

  // The typed address is still in state and was locked while sending, so trimming it again gives
  // exactly the address that was invited.
  if (link)
    return (
      <DialogFrame
        title="Pass This Invitation On"
        subtitle={workspaceName}
        width="small"
        closesOnBackdrop={false}
        onClose={onClose}
        footer={
          <Button look="primary" onClick={onClose}>
            Done
          </Button>
        }
      >
        <p className="wrap-break-word">
          This server sends no mails. Please send this link to <strong>{email.trim()}</strong> yourself. It
          holds for seven days.
        </p>
        <Field label="Invitation link">
          {field => (
            <TextInput
              {...field}
              autoFocus
              readOnly
              value={link}
              onFocus={({ currentTarget }) => currentTarget.select()}
            />
          )}
        </Field>
      </DialogFrame>
    )

  return (
    <DialogFrame
      title="Invite Workspace Member"
      subtitle={workspaceName}
      width="small"
      closesOnBackdrop={false}
      onClose={onClose}
      onSubmit={() => void submitInvitation()}
      footer={
        <>
          <Button disabled={isSending} onClick={onClose}>
            Cancel
          </Button>
          <Button look="primary" type="submit" busy={isSending} disabled={state !== "open"}>
            {{ open: "Send Invitation", sending: "Sending...", sent: "Sent" }[state]}
          </Button>
        </>
      }
    >
      {error && (
        <Notice tone="error" title="Invitation Failed">
          {error}
        </Notice>
      )}
      {state === "sent" && (
        <Notice tone="success" title="Invitation sent successfully!">
          An email has been sent to {email}.
        </Notice>
      )}
      <Field label="Email Address" required>
        {field => (
          <TextInput
            {...field}
            autoFocus
            type="email"
            required
            placeholder="colleague@example.org"
            disabled={isSending}
            value={email}
            onChange={event => setEmail(event.target.value)}
          />
        )}
      </Field>
      <Field
        label="Workspace role"
        hint="This controls access across the whole workspace (not a single project). Project roles are set per project in Project settings."
      >
        {field => (
          <Select
            {...field}
            disabled={isSending}
            value={role}
            onChange={event => setRole(event.target.value === "ADMIN" ? "ADMIN" : "MEMBER")}
          >
            <option value="MEMBER">Member</option>
            <option value="ADMIN">Admin</option>
          </Select>
        )}
      </Field>
      <div className="flex flex-col gap-1 text-sm text-muted">
        <p>
          <strong className="text-ink">Member:</strong> sees workspace resources. Added to projects manually
          via Project Settings.
        </p>
        <p>
          <strong className="text-ink">Admin:</strong> full access to workspace. Auto-added as Editor to all
          non-private projects on join.
        </p>
      </div>
    </DialogFrame>
  )
}
