import {
  rememberLastOpened,
  requestWorkspace,
  type SignInAnswer,
  type WorkspaceGrant,
} from "../authRequests.ts"
import { type AuthTokenClaims, decodeAuthToken } from "../authToken.ts"
import { localStore } from "../browserStorage.ts"
import { isDesktopApp } from "../hostEnvironment.ts"
import { clearLastOpenedState, isSkipWorkspaceMode, readStoredDeploymentType } from "../sessionCleanup.ts"
import { isAdminRole, withoutWorkspace, workspaceOf } from "./AuthUser.ts"
import { adoptToken } from "./adoptToken.ts"
import type { SessionOperations } from "./SessionModel.ts"

export interface ChoosingWorkspace {
  selectWorkspace(choice: WorkspaceGrant | { readonly skipWorkspace: true }): Promise<void>
  switchWorkspace(): void
  /** At a sign-in, the workspace that the user worked in last; false when that is not due or fails. */
  enterLastWorkspace(answer: SignInAnswer, claims: AuthTokenClaims): Promise<boolean>
}

/** In which workspace the user works, if in any. */
export const choosingWorkspace: SessionOperations<ChoosingWorkspace> = (set, get) => {
  function adoptGrant(grant: WorkspaceGrant): void {
    if (!grant.jwt) throw new Error("No token received from workspace selection")
    const { user } = get()
    const claims = decodeAuthToken(grant.jwt)
    // The answer may come after the user has signed out, or even after somebody else has signed in.
    if (!user || (claims.userId && user.userId && claims.userId !== user.userId)) return

    if (grant.workspaceId) localStore.set("lastWorkspaceId", grant.workspaceId)
    localStore.remove("skipWorkspaceMode", "kelvarin_suppress_workspace_auto_open")
    adoptToken(grant.jwt)
    set({
      user: {
        token: grant.jwt,
        userId: claims.userId ?? user.userId,
        username: grant.username ?? claims.username,
        email: claims.email ?? user.email,
        roles: claims.roles,
        isAdmin: claims.isAdmin || user.isAdmin || isAdminRole(claims.roles),
        ...workspaceOf(grant, claims),
      },
      needsWorkspaceSelection: false,
    })
  }

  /** Leaves the workspace, here and on the server. */
  function leaveWorkspace(needsWorkspaceSelection: boolean): void {
    const { user } = get()
    clearLastOpenedState()
    rememberLastOpened()
    set({ user: user && withoutWorkspace(user), needsWorkspaceSelection, workspaceResetPending: true })
  }

  return {
    async selectWorkspace(choice) {
      if (!("skipWorkspace" in choice)) return adoptGrant(choice)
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
      localStore.set("kelvarin_suppress_workspace_auto_open", "true")
      window.vscode?.postMessage({ type: "clearLastProjectState" })
    },

    async enterLastWorkspace(answer, claims) {
      const { suspendedUser } = get()
      const suspended = suspendedUser?.userId === claims.userId ? suspendedUser?.workspaceId : undefined
      const workspaceId = suspended ?? localStore.get("lastWorkspaceId")
      const isDue =
        !isSkipWorkspaceMode() &&
        !claims.workspaceId &&
        (suspended !== undefined || readStoredDeploymentType() === "cloud" || answer.isAdmin === true)
      if (!workspaceId || !isDue) return false
      try {
        const grant = await requestWorkspace(workspaceId)
        if (!grant.jwt) return false
        const granted = adoptToken(grant.jwt)
        set({
          user: {
            token: grant.jwt,
            userId: granted.userId ?? claims.userId,
            username: granted.username,
            email: granted.email ?? answer.email ?? "",
            roles: granted.roles,
            isAdmin: granted.isAdmin || answer.isAdmin === true,
            ...workspaceOf(grant, granted),
          },
          needsWorkspaceSelection: false,
          sessionExpiredMessage: null,
        })
        return true
      } catch (error) {
        console.error("[AuthContext] ❌ Failed to auto-select workspace:", error)
        return false
      }
    },
  }
}
