/*
 * Carries an invitation link from its token to an opened workspace. A change of token loads the
 * details, and what they say decides the next step: show the invitation, ask for a login, enter at
 * once, or report a cancellation. Accepting posts the token and then takes the same way in,
 * `enter`, which fetches a workspace grant and hands everything to `onAccepted`. Both paths report
 * failures through the one `error` text, while `loading` and `accepting` tell which of them is
 * running.
 */
import { useEffect, useEffectEvent, useState } from "react"
import { nameKey } from "../../../protocol/ontologyFiles.ts"
import type { InvitationDetails } from "../../../protocol/routes/workspaces.ts"
import { useAuth } from "../../core/AuthContext.tsx"
import { apiClient, unwrapData } from "../../core/apiClient.ts"
import { apiErrorText } from "../../core/apiErrorText.ts"
import { readField, readText } from "../../core/readField.ts"
import { requestWorkspace, type WorkspaceGrant } from "../../core/session/authRequests.ts"

export interface InvitationCallbacks {
  /** Without one, that of the page's address. */
  readonly token?: string | undefined
  /**
   * Awaited by `enter`, so a rejection from it is reported like a failed request.
   */
  readonly onAccepted: (joined: JoinedWorkspace) => Promise<void> | void
  readonly onLoginRequired: (email: string) => void
  /**
   * When left out, a signed-out user who accepts is sent to `onLoginRequired` instead.
   */
  readonly onSignupRequired?: (email: string) => void
}

type JoinedWorkspace = WorkspaceGrant & { readonly message?: string }

/** What the page knows of an invitation; some servers leave fields out. */
type ShownInvitation = Partial<InvitationDetails>

/** The invitation behind a link, from its details to the workspace. */
export function useInvitation({
  token: givenToken,
  onAccepted,
  onLoginRequired,
  onSignupRequired,
}: InvitationCallbacks) {
  const { user } = useAuth()
  const token = givenToken || tokenInAddress()
  const [invitation, setInvitation] = useState<ShownInvitation | null>(null)
  const [loading, setLoading] = useState(true)
  const [error, setError] = useState("")
  const [accepting, setAccepting] = useState(false)

  /** Takes somebody who belongs to the workspace into it. */
  const enter = async (
    { workspaceId = "", workspaceName }: ShownInvitation,
    accepted: object = {},
    message?: string,
  ) => {
    const grant = await requestWorkspace(workspaceId)
    console.log("[InviteAcceptPage] Workspace token received:", Boolean(grant.jwt))
    // Later spreads win: fields of the grant replace those of the accepted answer, which replace
    // the invitation's.
    await onAccepted({ workspaceId, workspaceName, ...accepted, ...(message && { message }), ...grant })
  }

  // As an effect event it sees the user and callbacks of the latest render, so a parent that
  // passes new functions does not start another load.
  const loadInvitationDetails = useEffectEvent(async (isShown: () => boolean) => {
    setLoading(true)
    setError("")
    try {
      // Thrown inside the `try` so that a missing token also ends in the error text and stops
      // `loading`.
      if (!token) throw new InvitationProblem("Invalid invitation link - no token provided")
      const answer = await apiClient.request("GET /api/invitations/details/{token}", { params: { token } })
      // An answer for a token that has changed since, or for a page that is gone, must neither
      // overwrite the state nor call back.
      if (!isShown()) return
      const details = invitationIn(answer)
      setInvitation(details)
      // Acceptance is looked at before cancellation: with both flags set, a signed-in user still
      // enters the workspace.
      if (answer.alreadyAccepted && !user) onLoginRequired(details.inviteeEmail ?? "")
      else if (answer.alreadyAccepted) await enter(details, {}, "You have already joined this workspace")
      else if (answer.cancelled) setError(answer.message || "This invitation has been cancelled.")
    } catch (failure) {
      console.error("[InviteAcceptPage] The invitation could not be loaded:", failure)
      if (isShown()) setError(loadFailureText(failure))
    } finally {
      if (isShown()) setLoading(false)
    }
  })

  // biome-ignore lint/correctness/useExhaustiveDependencies: a new token asks for a new load
  useEffect(() => {
    // Every run has a flag of its own, so the cleanup silences just the load of the old token.
    let isShown = true
    void loadInvitationDetails(() => isShown)
    return () => {
      isShown = false
    }
  }, [token])

  const acceptInvitation = async () => {
    if (!invitation || accepting) return
    const email = invitation.inviteeEmail ?? ""
    if (!user) return (onSignupRequired ?? onLoginRequired)(email)
    setAccepting(true)
    try {
      const accepted = await apiClient.request("POST /api/invitations/accept/{token}", { params: { token } })
      await enter({ ...invitation, ...accepted }, accepted)
    } catch (failure) {
      const reason = apiErrorText(failure, "Failed to accept invitation")
      // Existing membership counts as success: "You are ALREADY a Member here" matches, and the
      // workspace is opened from the details loaded before.
      if (!/already a member/i.test(reason)) return setError(reason)
      // Needs its own `catch`, because a rejection in this block would leave `acceptInvitation`
      // and nobody awaits that.
      await enter(invitation, {}, "You are already a member of this workspace").catch(() =>
        setError("Already a member but failed to load workspace"),
      )
    } finally {
      setAccepting(false)
    }
  }

  const invited = invitation?.inviteeEmail
  // A mismatch is claimed only when both addresses are known; both go through `nameKey` before
  // they are compared.
  const isForSomebodyElse = Boolean(invited && user?.email && nameKey(invited) !== nameKey(user.email))
  return {
    invitation,
    loading,
    error,
    accepting,
    isSignedIn: user !== null && !isForSomebodyElse,
    /** Who is signed in, when the invitation is for another address. */
    otherUser: isForSomebodyElse ? user?.email : undefined,
    handleAcceptInvitation: () => void acceptInvitation(),
  }
}

/** A reason in the page's own words. */
class InvitationProblem extends Error {}

function tokenInAddress(): string {
  const query = new URLSearchParams(window.location.search)
  return query.get("token") ?? query.get("invite") ?? ""
}

/** Servers answer with the invitation itself or with a record around it. */
function invitationIn(answer: unknown): ShownInvitation {
  // Checked before the fields are read, so that an empty answer gets a message different from that
  // of an incomplete one.
  if (Object.keys(unwrapData(answer)).length === 0) throw new InvitationProblem("No response from server")
  const details = unwrapData<ShownInvitation>(readField(answer, "invitation") ?? answer)
  if (!readText(details, "inviteeEmail")) throw new InvitationProblem("Invalid invitation data")
  return details
}

function loadFailureText(failure: unknown): string {
  const code = readField(failure, "code")
  const message = readText(failure, "message") ?? ""
  // The status decides before the connection and timeout checks; whatever matches none of them
  // goes to `apiErrorText`.
  if (readField(failure, "status") === 404)
    return "This invitation link is invalid or has been removed. Please contact the workspace owner to request a new invitation."
  if (code === "ECONNREFUSED" || code === "ERR_NETWORK" || /Network Error|Failed to fetch/.test(message))
    return "Unable to connect to the server. Please make sure the Kelvarin Studio services are running and try again."
  if (code === "TIMEOUT" || code === "ECONNABORTED" || message.includes("timeout"))
    return "Connection timed out. Please check your network connection and try again."
  return apiErrorText(failure, "Failed to load invitation details")
}
