/*
 * Provides the actions behind the member list: leaving, removing, cancelling an invitation and
 * handing over ownership. Apart from leaving, they run through `askAndDo`, which puts a question
 * to the user and does the work only in its `onConfirm`. `handleRemoveMember` is the junction:
 * depending on the row it leaves the workspace, refuses, cancels an invitation or removes a
 * member. The server is asked to change something only after a confirmation, and the outcome
 * appears as a toast.
 */
import { apiClient } from "../../core/apiClient.ts"
import { apiErrorText } from "../../core/apiErrorText.ts"
import type { AuthUser } from "../../core/session.ts"
import type { ConfirmRequest, useDashboardNotices } from "../useDashboardNotices.ts"
import type { WorkspaceMemberRowData } from "./workspaceMembers.ts"

/** What can be done with the people of the workspace and with invitations that wait. */
export function useWorkspaceMemberActions({
  user,
  switchWorkspace,
  showToast,
  showConfirm,
  showConfirmDialog,
  loadData,
}: {
  readonly user: AuthUser | null
  /**
   * Called after the server has accepted the leave, not when the leave fails.
   */
  readonly switchWorkspace: () => void
  readonly loadData: () => Promise<void>
} & Pick<ReturnType<typeof useDashboardNotices>, "showToast" | "showConfirm" | "showConfirmDialog">) {
  const workspaceId = user?.workspaceId

  /** Asks, acts, tells how it went and shows the workspace as it is then. */
  const askAndDo = (
    question: Omit<ConfirmRequest, "onConfirm">,
    action: () => Promise<unknown>,
    done: string,
    failureText: (error: unknown) => string,
  ) =>
    showConfirm({
      ...question,
      // Runs after this function has returned, so failures must be handled inside; a `try` around
      // `askAndDo` would not see them.
      onConfirm: async () => {
        try {
          await action()
          showToast(done, "success")
          // Follows the action because it has to fetch the state which that action changed. A
          // failed action skips it and leaves the list as it was.
          await loadData()
        } catch (error) {
          console.error(`[ProjectDashboard] ${question.title}:`, error)
          showToast(failureText(error), "error")
        }
      },
    })

  const leaveWorkspace = async () => {
    // Uses the dialog that can be awaited, since the steps after it depend on the answer.
    const isSure = await showConfirmDialog(
      "Leave workspace?",
      "You will lose access to this workspace and its projects. You can rejoin if invited again.",
      "Leave workspace",
    )
    if (!isSure || !workspaceId) return
    try {
      await apiClient.request("POST /api/workspaces/{workspaceId}/leave", { params: { workspaceId } })
      showToast("You have left the workspace", "success")
      // Comes last, as the workspace may be left on screen only once the server has confirmed;
      // after an error the user stays where they are.
      switchWorkspace()
    } catch (error) {
      showToast(apiErrorText(error, "Failed to leave workspace"), "error")
    }
  }

  const handleCancelInvitation = ({ email, invitationToken: token }: WorkspaceMemberRowData) => {
    // The token is the only key the cancelling request takes, so a row without one cannot be
    // cancelled and no question is asked.
    if (!token) return showToast("Cannot cancel invitation: Token not found", "error")
    askAndDo(
      {
        title: "Cancel Invitation",
        message: `Are you sure you want to cancel the invitation for ${email}? The invitation link will no longer work.`,
        type: "warning",
        confirmText: "Cancel Invitation",
      },
      () => apiClient.request("DELETE /api/invitations/{token}", { params: { token } }),
      `Invitation for ${email} has been cancelled successfully.`,
      error => `Failed to cancel invitation: ${apiErrorText(error, "Failed to cancel invitation")}`,
    )
  }

  const handleRemoveMember = (row: WorkspaceMemberRowData) => {
    const isOwner = isOwnerRow(row)
    // The user's own row is decided first, because "remove" means "leave" there. An owner gets a
    // warning instead, so that the workspace is not left without one.
    if (row.email === user?.email) {
      if (!isOwner) return void leaveWorkspace()
      return showToast(
        "Workspace owners cannot leave. Transfer ownership or delete the workspace.",
        "warning",
      )
    }
    // Reached only for rows of other people; an owner's row never gets as far as the removal
    // request.
    if (isOwner) {
      return showToast(
        "Cannot remove workspace owner. Please transfer ownership or delete the workspace.",
        "error",
      )
    }
    // Must come before the removal: the id of an invited person's row can be made up from the
    // e-mail address, as in `pending-…`, and is then no user id the member route could use.
    if (row.status === "PENDING") return handleCancelInvitation(row)
    askAndDo(
      {
        title: "Remove Workspace Member",
        message: `Are you sure you want to remove ${row.username} (${row.email}) from this workspace? This action cannot be undone.`,
        type: "danger",
        confirmText: "Remove",
      },
      () =>
        apiClient.request("DELETE /api/workspaces/{workspaceId}/members/{userId}", {
          params: { workspaceId: workspaceId ?? "", userId: row.id },
        }),
      `${row.username} has been removed from the workspace successfully.`,
      error => `Failed to remove member: ${apiErrorText(error, "Failed to remove member")}`,
    )
  }

  // Sets the role "OWNER" on the chosen member with a single request; the question warns that the
  // present owner gives up the role by it.
  const handleTransferWorkspaceOwnership = ({ id: userId, username, email }: WorkspaceMemberRowData) => {
    if (!workspaceId) return
    askAndDo(
      {
        title: "Transfer Ownership",
        message: `Make ${username} (${email}) the owner of this workspace? You will no longer be the owner and will not be able to delete this workspace or transfer its ownership.`,
        type: "warning",
        confirmText: "Transfer Ownership",
      },
      () =>
        apiClient.request("PUT /api/workspaces/{workspaceId}/members/{userId}/role", {
          params: { workspaceId, userId },
          body: { role: "OWNER" },
        }),
      `${username} is now the owner of this workspace`,
      error => apiErrorText(error, "Failed to transfer ownership"),
    )
  }

  return { handleRemoveMember, handleTransferWorkspaceOwnership, handleCancelInvitation }
}

export function isOwnerRow({ roles }: WorkspaceMemberRowData): boolean {
  // Compares without regard to case, so "owner" and "OWNER" both protect the row.
  return roles.some(role => role.toUpperCase() === "OWNER")
}
