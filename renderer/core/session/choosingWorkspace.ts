/*
 * Moves the signed-in user into a workspace, out of it, or back into the last one. The server
 * grants a workspace with a new token, which is adopted and from which the user in the store is
 * rebuilt. Flags in local storage remember that the user works without a workspace or is about to
 * pick another. Leaving one keeps the session.
 */
import { localStore } from "../browserStorage.ts"
import { isDesktopApp } from "../hostEnvironment.ts"
import { type AuthUser, isAdminRole, userOf, withoutWorkspace } from "./AuthUser.ts"
import { adoptToken } from "./adoptToken.ts"
import { rememberLastOpened, requestWorkspace, type WorkspaceGrant } from "./authRequests.ts"
import type { SessionOperations } from "./SessionModel.ts"
import { clearLastOpenedState, isSkipWorkspaceMode, readStoredDeploymentType } from "./sessionCleanup.ts"

export interface ChoosingWorkspace {
  /** `skipWorkspace` is for a screen that may come, of people who work without one. */
  selectWorkspace(choice: WorkspaceGrant | { readonly skipWorkspace: true }): Promise<void>
  switchWorkspace(): void
  /** At a sign-in, the workspace that the user worked in last; false when that is not due or fails. */
  enterLastWorkspace(user: AuthUser): Promise<boolean>
}

/** In which workspace the user works, if in any. */
export const choosingWorkspace: SessionOperations<ChoosingWorkspace> = (set, get) => {
  function applyWorkspaceToken(grant: WorkspaceGrant): void {
    if (!grant.jwt) throw new Error("No token received from workspace selection")
    const { user } = get()
    // The answer may come after the user has signed out, or even after somebody else has signed in.
    if (!user) return
    const granted = userOf(grant.jwt, withoutWorkspace(user), toldBy(grant))
    // The checks all come before the first write, so a grant for somebody else leaves storage and
    // session as they were. A user without an id cannot be compared and passes.
    if (user.userId && granted.userId !== user.userId) return

    if (grant.workspaceId) localStore.set("lastWorkspaceId", grant.workspaceId)
    // Left in place, `skipWorkspaceMode` would strip the workspace again when the session is next
    // restored from storage.
    localStore.remove("skipWorkspaceMode", "kelvarin_suppress_workspace_auto_open")
    adoptToken(grant.jwt)
    set({
      user: { ...granted, isAdmin: granted.isAdmin || isAdminRole(granted.roles) },
      needsWorkspaceSelection: false,
    })
  }

  /** Leaves the workspace, here and on the server. */
  function leaveWorkspace(needsWorkspaceSelection: boolean): void {
    const { user } = get()
    clearLastOpenedState()
    rememberLastOpened()
    // No new token is adopted here. While the reset is pending, the next token from the host is
    // stored without signing in from it, which could bring the workspace back.
    set({ user: user && withoutWorkspace(user), needsWorkspaceSelection, workspaceResetPending: true })
  }

  return {
    async selectWorkspace(choice) {
      if (!("skipWorkspace" in choice)) return applyWorkspaceToken(choice)
      leaveWorkspace(false)
      localStore.set("skipWorkspaceMode", "true")
      localStore.remove("kelvarin_suppress_workspace_auto_open", "lastWorkspaceId")
    },

    switchWorkspace() {
      if (isDesktopApp()) return
      if (!get().user) {
        console.log("[AuthContext] No user to switch workspace for")
        return
      }
      leaveWorkspace(true)
      localStore.remove("skipWorkspaceMode")
      // `hasLeftWorkspace` reads this, so that a refresh of permissions does not restore the
      // workspace that the token still names.
      localStore.set("kelvarin_suppress_workspace_auto_open", "true")
      window.vscode?.postMessage({ type: "clearLastProjectState" })
    },

    async enterLastWorkspace(user) {
      const { suspendedUser } = get()
      // Counts only for the same user id and goes before the stored workspace: with "w1" suspended
      // and "w2" stored, "w1" is requested.
      const suspended = suspendedUser?.userId === user.userId ? suspendedUser?.workspaceId : undefined
      const workspaceId = suspended ?? localStore.get("lastWorkspaceId")
      // A suspended workspace is reason enough; a merely stored one also needs a cloud deployment
      // or an admin. Skip mode, or a token that already names a workspace, rules out both.
      const isDue =
        !isSkipWorkspaceMode() &&
        !user.workspaceId &&
        (suspended !== undefined || readStoredDeploymentType() === "cloud" || user.isAdmin)
      if (!workspaceId || !isDue) return false
      try {
        const grant = await requestWorkspace(workspaceId)
        if (!grant.jwt) return false
        adoptToken(grant.jwt)
        set({
          user: userOf(grant.jwt, user, toldBy(grant)),
          needsWorkspaceSelection: false,
          sessionExpiredMessage: null,
        })
        return true
      } catch (error) {
        // Callers go on with a plain sign-in on false, so a failure here must not throw.
        console.error("[AuthContext] ❌ Failed to auto-select workspace:", error)
        return false
      }
    },
  }
}

function toldBy({ username, workspaceId, workspaceName, role }: WorkspaceGrant) {
  return { username, workspaceId, workspaceName, workspaceRole: role }
}
