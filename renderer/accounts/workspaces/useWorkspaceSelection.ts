/*
 * Loads the user's workspaces and leads into one of them. Selecting asks for a grant and passes it
 * to `onWorkspaceSelected`; a refusal that carries an invitation becomes `pendingInvitation`
 * instead of an error. Answering that invitation goes through `answerInvitation`, after which an
 * acceptance repeats the selection and a refusal reloads the list. The steps share one `error`
 * text, which loading and selecting clear at their start.
 */
import { useCallback, useEffect, useState } from "react"
import type { InvitationRequired, WorkspaceRecord } from "../../../protocol/routes/workspaces.ts"
import { apiClient } from "../../core/apiClient.ts"
import { apiErrorText } from "../../core/apiErrorText.ts"
import { localStore } from "../../core/browserStorage.ts"
import { readField, readText } from "../../core/readField.ts"
import { requestWorkspace, type WorkspaceGrant } from "../../core/session/authRequests.ts"

export type PendingInvitation = Omit<InvitationRequired, "requiresInvitationAcceptance">

/** The user's workspaces, and the ways into one. */
export function useWorkspaceSelection(onWorkspaceSelected: (grant: WorkspaceGrant) => Promise<void> | void) {
  const [workspaces, setWorkspaces] = useState<readonly WorkspaceRecord[]>([])
  const [loading, setLoading] = useState(true)
  const [selecting, setSelecting] = useState(false)
  const [error, setError] = useState("")
  const [pendingInvitation, setPendingInvitation] = useState<PendingInvitation | null>(null)
  const [invitationAction, setInvitationAction] = useState<"accepting" | "declining" | null>(null)

  const handleLoadWorkspaces = useCallback(async () => {
    setLoading(true)
    setError("")
    try {
      const { workspaces = [] } = await apiClient.request("GET /api/workspaces")
      console.log("[WorkspaceSelection] Workspaces:", workspaces.length)
      setWorkspaces(workspaces)
    } catch (failure) {
      console.error("[WorkspaceSelection] The workspaces could not be loaded:", failure)
      setError(
        isUnreachable(failure)
          ? "Cannot connect to backend. Please ensure Docker services are running (docker-compose up -d)"
          : apiErrorText(failure, "Failed to load workspaces"),
      )
    } finally {
      setLoading(false)
    }
  }, [])

  useEffect(() => {
    // Leaving a workspace from the dashboard sets this entry; arriving at the selection ends its
    // effect.
    localStore.remove("kelvarin_suppress_workspace_auto_open")
    void handleLoadWorkspaces()
  }, [handleLoadWorkspaces])

  const handleSelectWorkspace = async (workspaceId: string) => {
    setSelecting(true)
    setError("")
    try {
      console.log("[WorkspaceSelection] Selecting", workspaceId)
      const grant = await requestWorkspace(workspaceId)
      // A grant without a token is no way in: the user stays on this screen and reads the reason.
      if (grant.jwt) await onWorkspaceSelected(grant)
      else setError("No authentication token received from server")
    } catch (failure) {
      // The refusal is looked for in the `data` of the failure first, and in the failure itself
      // when there is none.
      const invitation = invitationIn(readField(failure, "data") ?? failure, workspaceId)
      // Being only invited is an expected case, so it opens the question and leaves `error` empty.
      if (invitation) setPendingInvitation(invitation)
      else setError(apiErrorText(failure, "Failed to select workspace"))
    } finally {
      setSelecting(false)
    }
  }

  /** Answers the invitation and closes its dialog, also when that fails: the reason then stands on the screen. */
  const answerInvitation = async (
    action: "accepting" | "declining",
    answer: (invitation: PendingInvitation) => Promise<unknown>,
    next: (invitation: PendingInvitation) => Promise<void>,
    fallback: string,
  ) => {
    // A second click while an answer is under way does nothing, so the same token is not sent
    // twice.
    if (!pendingInvitation || invitationAction) return
    setInvitationAction(action)
    try {
      await answer(pendingInvitation)
      // The dialog closes before the next step starts. `pendingInvitation` still holds the
      // invitation here, because it is the value of the render that made this function.
      setPendingInvitation(null)
      // Both next steps handle their own failures, so `fallback` serves a failed answer.
      // `invitationAction` stays set until the step has ended.
      await next(pendingInvitation)
    } catch (failure) {
      setPendingInvitation(null)
      setError(apiErrorText(failure, fallback))
    } finally {
      setInvitationAction(null)
    }
  }

  return {
    workspaces,
    loading,
    selecting,
    error,
    setError,
    pendingInvitation,
    invitationAction,
    handleLoadWorkspaces,
    handleSelectWorkspace,
    // Accepting alone gives no grant to work with, so the workspace is selected again, this time
    // as a member.
    acceptPendingInvitation: () =>
      answerInvitation(
        "accepting",
        ({ invitationToken: token }) =>
          apiClient.request("POST /api/invitations/accept/{token}", { params: { token } }),
        ({ workspaceId }) => handleSelectWorkspace(workspaceId),
        "Failed to accept invitation",
      ),
    // Declining deletes the invitation by its token, the same request the dashboard uses to cancel
    // one.
    declinePendingInvitation: () =>
      answerInvitation(
        "declining",
        ({ invitationToken: token }) =>
          apiClient.request("DELETE /api/invitations/{token}", { params: { token } }),
        handleLoadWorkspaces,
        "Failed to decline invitation",
      ),
  }
}

/** What a refused selection says when the user is only invited so far. */
function invitationIn(refusal: unknown, workspaceId: string): PendingInvitation | undefined {
  // Only a literal `true` counts. Fields missing from the refusal are filled in: without a
  // `workspaceId`, the one the user clicked is taken.
  if (readField(refusal, "requiresInvitationAcceptance") !== true) return undefined
  return {
    workspaceId: readText(refusal, "workspaceId") ?? workspaceId,
    workspaceName: readText(refusal, "workspaceName") ?? "",
    invitationToken: readText(refusal, "invitationToken") ?? "",
    invitedEmail: readText(refusal, "invitedEmail") ?? "",
  }
}

function isUnreachable(failure: unknown): boolean {
  // Tells a server that cannot be reached from one that answered with an error, so that the user
  // gets advice on starting it.
  const code = readField(failure, "code")
  return (
    code === "ECONNREFUSED" ||
    code === "ERR_NETWORK" ||
    (readText(failure, "message") ?? "").includes("Network Error")
  )
}
