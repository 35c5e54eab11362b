/*
 * Sends an invitation to a workspace after checking against fresh server data that it is needed.
 * `findObstacle` first asks for the members, then for the invitations already sent, and gives a
 * sentence if either rules the address out. `handleInviteMember` shows that sentence as a warning
 * and stops, or sends the invitation and refreshes the member list.
 */
import type { InvitedRole, SentInvitation } from "../../../protocol/routes/workspaces.ts"
import { apiClient } from "../../core/apiClient.ts"
import { apiErrorText } from "../../core/apiErrorText.ts"
import { localDate } from "../../core/localDate.ts"
import type { AuthUser } from "../../core/session.ts"
import type { ShowToast } from "../useDashboardNotices.ts"
import { fetchWorkspace } from "./useWorkspaceMembersPolling.ts"

/** Inviting somebody, after a look at who belongs to the workspace by now. */
export function useMemberInvitation(user: AuthUser | null, showToast: ShowToast, refreshMembers: () => void) {
  const workspaceId = user?.workspaceId ?? "default"

  /** Why nobody has to be invited, or cannot be. */
  const findObstacle = async (email: string): Promise<string | undefined> => {
    const isSame = (other: { readonly email: string }) => other.email.toLowerCase() === email.toLowerCase()
    // Not caught here: when the members cannot be read, `handleInviteMember` throws, and nothing
    // is sent.
    const { members = [] } = await fetchWorkspace(workspaceId)
    // Somebody listed without a user id, or with a status such as "PENDING", is no member yet and
    // is left to the invitation check below.
    if (members.some(member => isSame(member) && member.userId && isActive(member.status)))
      return `User "${email}" is already a member of this workspace.`
    try {
      const invitation = (await fetchInvitations(workspaceId)).find(
        sent => isSame(sent) && sent.status.toUpperCase() === "PENDING",
      )
      return (
        invitation &&
        `An invitation was already sent to "${email}" on ${localDate(invitation.createdAt)}. Please wait for them to accept.`
      )
    } catch (error) {
      console.error("Could not check pending invitations:", error)
      // A list that cannot be read is an obstacle too; going on could send a second invitation to
      // the same address.
      return "Could not verify pending invitations. Please try again."
    }
  }

  /** Gives nothing when nothing was sent; the user has read why. */
  const handleInviteMember = async (email: string, role: InvitedRole) => {
    try {
      const obstacle = await findObstacle(email)
      if (obstacle) {
        showToast(obstacle, "warning")
        return undefined
      }
      const body = { workspaceId, email, role }
      const sent = await apiClient.request("POST /api/invitations/send", { body })
      // Not awaited, so the caller gets its answer without waiting for the new list.
      refreshMembers()
      return sent
    } catch (error) {
      console.error("Error inviting member:", error)
      // Thrown on for the caller to show, with the first error kept as `cause`.
      throw new Error(apiErrorText(error, "Failed to send invitation"), { cause: error })
    }
  }
  return { handleInviteMember }
}

function isActive(status: string | undefined): boolean {
  // A member without a status counts as active.
  return !status || status.toUpperCase() === "ACTIVE"
}

async function fetchInvitations(workspaceId: string): Promise<readonly SentInvitation[]> {
  const answer = await apiClient.request("GET /api/invitations/workspace/{workspaceId}", {
    params: { workspaceId },
  })
  // Some servers answer with the list itself.
  return Array.isArray(answer) ? answer : (answer.invitations ?? [])
}
