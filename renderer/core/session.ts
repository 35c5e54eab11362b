import { createStore, type StoreApi } from "zustand/vanilla"
import type { LocalProfile } from "../../protocol/requestChannels.ts"
import { apiClient, type DeploymentType, MAINTENANCE_TEXT, unwrapData } from "./apiClient.ts"
import { apiErrorText } from "./apiErrorText.ts"
import {
  rememberLastOpened,
  requestMaintenanceStatus,
  requestMessage,
  requestRole,
  requestWorkspace,
  type SignInAnswer,
  signInAnswer,
  type WorkspaceGrant,
} from "./authRequests.ts"
import { type AuthTokenClaims, decodeAuthToken, isTokenExpired } from "./authToken.ts"
import { localStore } from "./browserStorage.ts"
import { DESKTOP_USER_ID, isDesktopApp, isHostBridged, isTrustedAuthMessage } from "./hostEnvironment.ts"
import { readField, readText } from "./readField.ts"
import {
  clearLastOpenedState,
  clearSessionCache,
  hasLeftWorkspace,
  isSkipWorkspaceMode,
  readStoredDeploymentType,
} from "./sessionCleanup.ts"

export interface AuthUser {
  /** Empty for the desktop's local user, who needs none. */
  readonly token: string
  readonly userId?: string | undefined
  readonly username: string
  readonly email: string
  readonly roles: readonly string[]
  readonly isAdmin: boolean
  /** Absent while no workspace is selected, like the two below. */
  readonly workspaceId?: string | undefined
  readonly workspaceName?: string | undefined
  readonly workspaceRole?: string | undefined
}

export type SignupResult =
  | { readonly requiresVerification: false }
  | { readonly requiresVerification: true; readonly email: string; readonly message: string }

export interface AuthContextValue {
  readonly user: AuthUser | null
  /** Until it is known whether somebody is signed in. */
  readonly loading: boolean
  readonly needsWorkspaceSelection: boolean
  readonly maintenanceActive: boolean
  readonly maintenanceMessage: string
  login(usernameOrEmail: string, password: string): Promise<void>
  signup(username: string, email: string, password: string): Promise<SignupResult>
  forgotPassword(email: string): Promise<string>
  resetPassword(resetToken: string, password: string): Promise<string>
  resendVerification(emailOrUsername: string): Promise<string>
  /** Gives the user's e-mail address. */
  verifyEmailAndLogin(verificationToken: string): Promise<string>
  selectWorkspace(choice: WorkspaceGrant | { readonly skipWorkspace: true }): Promise<void>
  switchWorkspace(): void
  updateUserRole(deploymentType: DeploymentType): Promise<void>
  refreshPermissions(): Promise<void>
  logout(): void
  readonly sessionExpiredMessage: string | null
  /** Ends the maintenance screen when the server works again. */
  resumeAfterMaintenance(): Promise<void>
}

export interface Session extends StoreApi<AuthContextValue> {
  /** Follows the server and the host until the returned function is called. */
  start(): () => void
}

const SESSION_CHECK_INTERVAL = 60_000
/** Stands where the local user has told no address; nobody can be reached there. */
const DESKTOP_PLACEHOLDER_EMAIL = "desktop-user@localhost"
const EXPIRED_TEXT = "Session expired. Please login again."

/** Whether a user without a workspace must choose one before anything else. */
export function computeNeedsWorkspaceSelection(
  deploymentType: DeploymentType | undefined,
  isAdministrator: boolean,
  workspaceId: string | undefined,
): boolean {
  return (deploymentType !== undefined || isAdministrator) && !workspaceId
}

/** The desktop application's one user, who is signed in from the start. */
export function makeDesktopLocalUser(profile?: LocalProfile | null): AuthUser {
  return {
    token: "",
    userId: DESKTOP_USER_ID,
    username: readText(profile, "name") ?? "Desktop User",
    email: readText(profile, "email") ?? DESKTOP_PLACEHOLDER_EMAIL,
    roles: ["ROLE_USER"],
    isAdmin: false,
    workspaceId: "desktop-workspace-local",
    workspaceName: "My projects",
    workspaceRole: "OWNER",
  }
}

/** Who is signed in and what they can do about it; outlives every screen. */
export function createSession(): Session {
  /** Set while the host may still hand over the token of the workspace that was just left. */
  let workspaceResetPending = false
  /** Counts the sign-outs, so that answers to the former user's requests can be told. */
  let signOuts = 0

  const store = createStore<AuthContextValue>()((set, get) => {
    function adoptToken(token: string): AuthTokenClaims {
      localStore.set("authToken", token)
      window.vscode?.postMessage({ type: "saveAuthToken", token })
      return decodeAuthToken(token)
    }

    /** Turns the maintenance screen on when that is why a request failed. */
    function isMaintenanceFailure(error: unknown): boolean {
      const data = readField(error, "data")
      const isMaintenance =
        readField(error, "status") === 503 ||
        readField(data, "maintenance") === true ||
        readField(error, "maintenance") === true
      if (isMaintenance) {
        const message = readText(data, "message") ?? readText(data, "error") ?? readText(error, "message")
        set({ maintenanceActive: true, maintenanceMessage: message ?? MAINTENANCE_TEXT })
      }
      return isMaintenance
    }

    /** Tells the server which deployment the user works with; the role may change with it. */
    async function settleRole(name: string, answer: SignInAnswer, claims: AuthTokenClaims): Promise<void> {
      const deploymentType = readStoredDeploymentType()
      const settledAt = signOuts
      let isAdministrator = answer.isAdmin === true || isAdminRole(answer.roles)
      if (deploymentType) {
        try {
          const role = await requestRole(name, deploymentType)
          if (signOuts !== settledAt) return
          if (!role) return
          takeRole(role)
          isAdministrator = role.isAdmin || isAdminRole(role.roles)
        } catch (error) {
          console.error("[AuthContext] Failed to update role after sign-in:", error)
          if (signOuts !== settledAt) return
        }
      }
      set({
        needsWorkspaceSelection: computeNeedsWorkspaceSelection(
          deploymentType,
          isAdministrator,
          claims.workspaceId,
        ),
      })
    }

    function takeRole(role: { token: string; roles: readonly string[]; isAdmin: boolean }): void {
      const { user } = get()
      if (!user) return
      adoptToken(role.token)
      set({ user: { ...user, ...role } })
    }

    function applyWorkspaceToken(grant: WorkspaceGrant): void {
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

    /** Selects the workspace that the user worked in last; false when that is not due or fails. */
    async function selectLastWorkspace(answer: SignInAnswer, claims: AuthTokenClaims): Promise<boolean> {
      const workspaceId = localStore.get("lastWorkspaceId")
      const isDue =
        !isSkipWorkspaceMode() &&
        !claims.workspaceId &&
        (readStoredDeploymentType() === "cloud" || answer.isAdmin === true)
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
    }

    /** Leaves the workspace, here and on the server. */
    function leaveWorkspace(needsWorkspaceSelection: boolean): void {
      const { user } = get()
      clearLastOpenedState()
      rememberLastOpened()
      workspaceResetPending = true
      set({ user: user && withoutWorkspace(user), needsWorkspaceSelection })
    }

    return {
      user: null,
      loading: true,
      needsWorkspaceSelection: false,
      maintenanceActive: false,
      maintenanceMessage: "",
      sessionExpiredMessage: null,

      async login(usernameOrEmail, password) {
        try {
          const answer = signInAnswer(
            await apiClient.post("/api/auth/login", { username: usernameOrEmail, password }),
          )
          if (!answer.token) throw new Error(answer.error ?? "No token received from server")
          const claims = adoptToken(answer.token)
          if (await selectLastWorkspace(answer, claims)) return
          set({
            user: {
              ...userOf(answer.token, claims),
              email: claims.email ?? answer.email ?? "",
              isAdmin: claims.isAdmin || answer.isAdmin === true,
            },
            sessionExpiredMessage: null,
          })
          await settleRole(usernameOrEmail, answer, claims)
        } catch (error) {
          console.error("[AuthContext]  Login failed:", error)
          if (isMaintenanceFailure(error)) return
          const reason = apiErrorText(error, "Invalid username or password")
          throw new Error(reason.includes("Login failed:") ? reason : `Login failed: ${reason}`)
        }
      },

      async signup(username, email, password) {
        try {
          const answer = signInAnswer(await apiClient.post("/api/auth/signup", { username, email, password }))
          if (answer.error) throw new Error(answer.error)
          if (!answer.token) {
            return {
              requiresVerification: true,
              email: answer.email ?? email,
              message:
                answer.message ?? "Registration successful! Please check your email to verify your account.",
            }
          }
          const claims = adoptToken(answer.token)
          set({
            user: withoutWorkspace({
              ...userOf(answer.token, claims),
              email: claims.email ?? email,
              roles: answer.roles ?? claims.roles,
              isAdmin: answer.isAdmin === true || claims.isAdmin,
            }),
            sessionExpiredMessage: null,
          })
          await settleRole(username, answer, claims)
          return { requiresVerification: false }
        } catch (error) {
          console.error("[AuthContext] Signup failed:", error)
          if (readField(error, "requiresVerification")) throw error
          if (isMaintenanceFailure(error)) return { requiresVerification: false }
          throw new Error(apiErrorText(error, "Could not create account"))
        }
      },

      forgotPassword: email =>
        requestMessage(
          "/api/auth/forgot-password",
          { email },
          {
            success: "If the email exists in our system, a password reset link has been sent.",
            failure: "Failed to process request",
          },
        ),
      resetPassword: (token, password) =>
        requestMessage(
          "/api/auth/reset-password",
          { token, password },
          {
            success: "Password reset successfully!",
            failure: "Failed to reset password",
          },
        ),
      resendVerification: email =>
        requestMessage(
          "/api/auth/resend-verification",
          { email },
          {
            success: "Verification email sent.",
            failure: "Failed to resend verification email",
          },
        ),

      async verifyEmailAndLogin(verificationToken) {
        const answer = signInAnswer(
          await apiClient.get("/api/auth/verify-email", { token: verificationToken }),
        )
        if (!answer.token) throw new Error(answer.error ?? "Verification failed - no token received")
        const claims = adoptToken(answer.token)
        const email = answer.email ?? claims.email ?? ""
        set({
          user: {
            ...userOf(answer.token, claims),
            username: answer.username ?? claims.username,
            email,
            roles: answer.roles ?? claims.roles,
            isAdmin: answer.isAdmin === true,
          },
          needsWorkspaceSelection: !claims.workspaceId,
          sessionExpiredMessage: null,
        })
        return email
      },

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
        localStore.set("kelvarin_suppress_workspace_auto_open", "true")
        window.vscode?.postMessage({ type: "clearLastProjectState" })
      },

      async updateUserRole(deploymentType) {
        const { user } = get()
        if (!user) throw new Error("No user logged in")
        const askedAt = signOuts
        try {
          const role = await requestRole(user.username, deploymentType)
          if (!role || signOuts !== askedAt) return
          takeRole(role)
          set({
            needsWorkspaceSelection: computeNeedsWorkspaceSelection(
              deploymentType,
              role.isAdmin || isAdminRole(role.roles),
              get().user?.workspaceId,
            ),
          })
        } catch (error) {
          console.error("[AuthContext] Failed to update user role:", error)
          throw error
        }
      },

      async refreshPermissions() {
        const stored = localStore.get("authToken")
        const { user } = get()
        if (isDesktopApp() || !user || !stored || isTokenExpired(stored)) return
        const askedAt = signOuts
        try {
          if (user.workspaceId) {
            const grant = await requestWorkspace(user.workspaceId)
            // The user may have left the workspace, or even the page, meanwhile.
            if (signOuts !== askedAt || get().user?.workspaceId !== user.workspaceId) return
            if (grant.jwt) return applyWorkspaceToken(grant)
          }
          const { jwt } = unwrapData<{ jwt?: string }>(await apiClient.get("/api/auth/refresh"))
          const current = get().user
          if (!jwt || !current || signOuts !== askedAt) return
          const claims = adoptToken(jwt)
          const refreshed: AuthUser = {
            token: jwt,
            userId: claims.userId ?? current.userId,
            username: claims.username,
            email: claims.email ?? current.email,
            roles: claims.roles,
            isAdmin: claims.isAdmin || current.isAdmin,
            workspaceId: claims.workspaceId ?? current.workspaceId,
            workspaceName: claims.workspaceName ?? current.workspaceName,
            workspaceRole: claims.workspaceRole ?? current.workspaceRole,
          }
          // The token still names the workspace that the user has left.
          if (!current.workspaceId && hasLeftWorkspace()) return set({ user: withoutWorkspace(refreshed) })
          set({
            user: refreshed,
            needsWorkspaceSelection: computeNeedsWorkspaceSelection(
              readStoredDeploymentType(),
              claims.isAdmin || isAdminRole(claims.roles),
              claims.workspaceId,
            ),
          })
        } catch (error) {
          console.error("[AuthContext] ❌ Failed to refresh permissions:", error)
          if (signOuts === askedAt) isMaintenanceFailure(error)
        }
      },

      logout: () => signOut(false),

      async resumeAfterMaintenance() {
        const status = await requestMaintenanceStatus()
        if (status?.active) set({ maintenanceMessage: status.message || MAINTENANCE_TEXT })
        else if (status) set({ maintenanceActive: false })
      },
    }
  })

  function signOut(isExpired: boolean): void {
    if (isDesktopApp()) return
    signOuts++
    workspaceResetPending = false
    clearSessionCache()
    clearLastOpenedState()
    forgetSpreadsheetImport()
    store.setState({
      user: null,
      needsWorkspaceSelection: false,
      ...(isExpired ? { sessionExpiredMessage: EXPIRED_TEXT } : {}),
    })
    window.vscode?.postMessage({ type: "logout" })
  }

  function signInWithStoredToken(token: string): void {
    const claims = decodeAuthToken(token)
    const user = userOf(token, claims)
    const skipsWorkspace = isSkipWorkspaceMode()
    store.setState({
      user: skipsWorkspace ? withoutWorkspace(user) : user,
      needsWorkspaceSelection:
        !skipsWorkspace &&
        computeNeedsWorkspaceSelection(readStoredDeploymentType(), claims.isAdmin, claims.workspaceId),
      sessionExpiredMessage: null,
    })
  }

  /** Done before anything is drawn, so that no sign-in form flashes up for somebody who is signed in. */
  function loadSession(): void {
    if (isDesktopApp()) {
      store.setState({ user: makeDesktopLocalUser(), loading: false })
      return
    }
    if (isHostBridged()) return
    const token = localStore.get("authToken")
    if (token && isTokenExpired(token)) localStore.remove("authToken")
    else if (token) signInWithStoredToken(token)
    store.setState({ loading: false })
  }

  function onUnauthorized(): void {
    if (isDesktopApp() || !store.getState().user) return
    const token = localStore.get("authToken")
    if (!token || isTokenExpired(token)) signOut(true)
    else console.log("[AuthContext] 401 received but token is still valid — ignoring (not a session expiry)")
  }

  function onHostMessage(event: MessageEvent): void {
    if (!isTrustedAuthMessage(event)) return
    if (event.data?.type === "loggedOut") {
      signOuts++
      store.setState({ user: null })
    }
    if (event.data?.type !== "storedAuthToken") return
    const token = readText(event.data, "token")
    if (token && isTokenExpired(token)) signOut(true)
    else if (token) {
      localStore.set("authToken", token)
      if (workspaceResetPending) workspaceResetPending = false
      else signInWithStoredToken(token)
    }
    store.setState({ loading: false })
  }

  async function checkMaintenance(): Promise<void> {
    const status = await requestMaintenanceStatus()
    if (!status?.active) return
    store.setState({ maintenanceActive: true, maintenanceMessage: status.message || MAINTENANCE_TEXT })
  }

  function checkSession(): void {
    const token = store.getState().user?.token
    if (!token) return
    if (isTokenExpired(token)) signOut(true)
    else void checkMaintenance()
  }

  loadSession()
  return Object.assign(store, {
    start() {
      apiClient.setUnauthorizedCallback(onUnauthorized)
      apiClient.setMaintenanceCallback(message =>
        store.setState({ maintenanceActive: true, maintenanceMessage: message }),
      )
      if (isDesktopApp()) {
        void readLocalProfile().then(profile => store.setState({ user: makeDesktopLocalUser(profile) }))
        return () => {}
      }
      void checkMaintenance()
      window.addEventListener("message", onHostMessage)
      if (isHostBridged()) window.vscode?.postMessage({ type: "requestAuthToken" })
      const timer = setInterval(checkSession, SESSION_CHECK_INTERVAL)
      return () => {
        window.removeEventListener("message", onHostMessage)
        clearInterval(timer)
      }
    },
  })
}

async function readLocalProfile(): Promise<LocalProfile | null> {
  return (await window.desktopBridge?.getProfile?.().catch(() => null)) ?? null
}

function forgetSpreadsheetImport(): void {
  try {
    window.indexedDB.deleteDatabase("kelvarin-spreadsheet-import")
  } catch {
    // Where the browser offers no database, nothing was kept in one.
  }
}

function userOf(token: string, claims: AuthTokenClaims): AuthUser {
  return { ...claims, token, email: claims.email ?? "" }
}

function withoutWorkspace({ workspaceId, workspaceName, workspaceRole, ...user }: AuthUser): AuthUser {
  return user
}

/** A grant for an accepted invitation names no role, but its token does. */
function workspaceOf(grant: WorkspaceGrant, claims: AuthTokenClaims) {
  return {
    workspaceId: grant.workspaceId ?? claims.workspaceId,
    workspaceName: grant.workspaceName ?? claims.workspaceName,
    workspaceRole: grant.role ?? claims.workspaceRole,
  }
}

function isAdminRole(roles: readonly string[] | undefined): boolean {
  return roles?.includes("ROLE_ADMIN") ?? false
}
