/*
 * Shows one of three screens from what useInvitation reports: a spinner while loading, an error
 * screen, or the invitation with the buttons that answer it. The page keeps no state of its own
 * and passes its props whole to the hook. A signed-in user gets a single accept button. Otherwise
 * login is offered, and sign-up beside it unless otherUser is set; sign-up runs the same handler
 * as accepting.
 */
import { CircleX, UserPlus } from "lucide-react"
import type { ReactNode } from "react"
import { Button } from "../../ui/Button.tsx"
import { Notice } from "../../ui/Notice.tsx"
import { Spinner } from "../../ui/Spinner.tsx"
import { EntryPage } from "../signIn/EntryPage.tsx"
import { type InvitationCallbacks, useInvitation } from "./useInvitation.ts"

interface InviteAcceptPageProps extends InvitationCallbacks {
  /** The user has read why the invitation cannot be accepted. */
  readonly onError: () => void
}

/** Shows who invites whom to which workspace, and takes the answer. */
export function InviteAcceptPage(props: InviteAcceptPageProps) {
  const { invitation, loading, error, accepting, isSignedIn, otherUser, handleAcceptInvitation } =
    useInvitation(props)

  // Must come before the next test, which would take an invitation that has not arrived yet for an
  // invalid one.
  if (loading)
    return <EntryPage icon={<Spinner size={32} label="Please wait" />} title="Loading invitation..." />
  // An error wins even if an invitation is there. Past this point the invitation is known to
  // exist.
  if (error || !invitation)
    return (
      <EntryPage
        icon={<CircleX size={32} className="text-error" />}
        title="Invalid Invitation"
        text={<span role="alert">{error}</span>}
      >
        <Button look="primary" size="large" onClick={props.onError}>
          Go to Login
        </Button>
      </EntryPage>
    )
  // Without an address the Email row stays blank, and onLoginRequired gets an empty string instead
  // of undefined.
  const { inviteeEmail = "" } = invitation
  return (
    <EntryPage icon={<UserPlus size={32} />} title="You're Invited!">
      <dl className="flex flex-col gap-3 rounded border border-line bg-sunken px-4 py-3">
        <Item name="From">
          <div className="text-lg font-medium">{invitation.invitedBy}</div>
          <div className="text-muted">{invitation.invitedByEmail}</div>
        </Item>
        <Item name="Workspace">{invitation.workspaceName}</Item>
        <Item name="Your Role">
          <span className="inline-flex rounded-full bg-accent-tint px-2.5 text-sm font-medium text-accent">
            {invitation.role}
          </span>
        </Item>
        <Item name="Email">{inviteeEmail}</Item>
      </dl>
      {isSignedIn ? (
        <Button
          look="primary"
          size="large"
          autoFocus
          busy={accepting}
          disabled={accepting}
          onClick={handleAcceptInvitation}
        >
          {accepting ? "Accepting..." : "Accept Invitation"}
        </Button>
      ) : (
        <>
          {otherUser && (
            <Notice tone="warning">
              You are signed in as {otherUser}. Sign in with the address that was invited.
            </Notice>
          )}
          <Button look="primary" size="large" onClick={() => props.onLoginRequired(inviteeEmail)}>
            Login & Accept
          </Button>
          {!otherUser && (
            <Button size="large" onClick={handleAcceptInvitation}>
              Sign Up & Accept
            </Button>
          )}
        </>
      )}
    </EntryPage>
  )
}

/**
 * One term with its value. The div keeps the pair together, so the gap of the surrounding list
 * falls between pairs and not between a term and its value.
 */
function Item({ name, children }: { readonly name: string; readonly children: ReactNode }) {
  return (
    <div>
      <dt className="text-sm text-faint">{name}</dt>
      <dd className="wrap-break-word">{children}</dd>
    </div>
  )
}
