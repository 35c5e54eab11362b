import { clear, createStore } from "idb-keyval"
import type { HostToPageMessage } from "../../../protocol/hostMessages.ts"
import { apiClient, maintenanceText } from "../apiClient.ts"
import { localStore } from "../browserStorage.ts"
import { isDesktopApp, isHostBridged, onHostMessage } from "../hostEnvironment.ts"
import { readField, readText } from "../readField.ts"
import { forgetUnsavedTexts } from "../unsavedTexts.ts"
import {
  computeNeedsWorkspaceSelection,
  isAdminRole,
  makeDesktopLocalUser,
  userOf,
  withoutWorkspace,
} from "./AuthUser.ts"
import { adoptToken } from "./adoptToken.ts"
import { requestMaintenanceStatus, requestWorkspace } from "./authRequests.ts"
import { decodeAuthToken, isOlderToken, isTokenExpired } from "./authToken.ts"
import type { SessionOperations } from "./SessionModel.ts"
import {
  clearLastOpenedState,
  clearSessionCache,
  hasLeftWorkspace,
  isSkipWorkspaceMode,
  readStoredDeploymentType,
} from "./sessionCleanup.ts"

export interface SessionLife {
  refreshPermissions(): Promise<void>
  logout(): void
  /** Ends the maintenance screen when the server works again. */
  resumeAfterMaintenance(): Promise<void>
  /** Turns the maintenance screen on when that is why a request failed; says whether it is. */
  showMaintenance(error: unknown): boolean
  /** Signs in whoever this browser remembers. */
  restoreSession(): void
  /** Follows the server and the host until the returned function is called. */
  followServerAndHost(): () => void
}

const sessionCheckInterval = 60_000
/** A host that has not told by then who is signed in may never do. */
const hostPatience = 10_000
const expiredText = "Session expired. Please login again."

/** How a session is found again, kept true and ended. */
export const sessionLife: SessionOperations<SessionLife> = (set, get) => {
  /** That of whoever has signed out here last. */
  let endedToken: string | null = null

  function signOut(isExpired: boolean): void {
    if (isDesktopApp()) return
    endedToken = localStore.get("authToken") ?? endedToken
    clearSessionCache()
    clearLastOpenedState()
    forgetSpreadsheetImport()
    forgetCitationLibrary()
    // Whose session has run out goes on where it ended.
    if (!isExpired) forgetUnsavedTexts()
    set(({ user, signOuts }) => ({
      user: null,
      suspendedUser: isExpired ? user : null,
      needsWorkspaceSelection: false,
      workspaceResetPending: false,
      signOuts: signOuts + 1,
      ...(isExpired ? { sessionExpiredMessage: expiredText } : {}),
    }))
    window.vscode?.postMessage({ type: "logout" })
  }

  function signInWithStoredToken(token: string): void {
    const user = userOf(token)
    const skipsWorkspace = isSkipWorkspaceMode()
    set({
      user: skipsWorkspace ? withoutWorkspace(user) : user,
      needsWorkspaceSelection:
        !skipsWorkspace &&
        computeNeedsWorkspaceSelection(readStoredDeploymentType(), user.isAdmin, user.workspaceId),
      sessionExpiredMessage: null,
    })
  }

  function signInFromBrowser(): void {
    const token = localStore.get("authToken")
    if (token && isTokenExpired(token)) localStore.remove("authToken")
    else if (token) signInWithStoredToken(token)
    set({ loading: false })
  }

  function onUnauthorized(): void {
    if (isDesktopApp() || !get().user) return
    const token = localStore.get("authToken")
    if (!token || isTokenExpired(token)) signOut(true)
    else void askWhetherSessionLives()
  }

  let isAsking = false
  /** The server may have ended a session whose token still runs, such as after a new password. */
  async function askWhetherSessionLives(): Promise<void> {
    if (isAsking) return
    isAsking = true
    const { signOuts } = get()
    try {
      await apiClient.request("GET /api/auth/refresh")
      console.log("[AuthContext] 401 received but the session lives — ignoring")
    } catch (error) {
      if (readField(error, "status") === 401 && get().signOuts === signOuts) signOut(true)
    } finally {
      isAsking = false
    }
  }

  let hasHostAnswered = false
  /**
   * The host may not have heard yet of a newer token of the same user, of who has signed in on the form while it was silent, or that
   * they have signed out again.
   */
  function isOvertaken(told: string): boolean {
    if (told === endedToken) return true
    const latest = localStore.get("authToken") ?? endedToken
    if (!latest || !isOlderToken(told, latest)) return false
    const isSameUser = decodeAuthToken(told).userId === decodeAuthToken(latest).userId
    return isSameUser || (get().hasSignedIn && !hasHostAnswered)
  }

  function takeHostMessage(message: HostToPageMessage): void {
    if (message.type === "loggedOut") set(({ signOuts }) => ({ user: null, signOuts: signOuts + 1 }))
    if (message.type !== "storedAuthToken") return
    const token = readText(message, "token")
    if (token && isOvertaken(token)) {
      if (!get().user) signInFromBrowser()
      return
    }
    hasHostAnswered = true
    if (token && isTokenExpired(token)) signOut(true)
    else if (token) {
      localStore.set("authToken", token)
      if (get().workspaceResetPending) set({ workspaceResetPending: false })
      else signInWithStoredToken(token)
    }
    set({ loading: false })
  }

  /** All tabs share one session: their requests carry its token, whoever they show. */
  function onStorage({ key, newValue }: StorageEvent): void {
    const { user, loading } = get()
    if (key !== "authToken" || loading) return
    if (!newValue) onUnauthorized()
    else if (!user) void followSignIn(newValue)
    else if (decodeAuthToken(newValue).userId !== user.userId) signInWithStoredToken(newValue)
  }

  /** Whoever signs in again in another tab goes on here too, in the workspace where this tab was. */
  async function followSignIn(token: string): Promise<void> {
    if (isTokenExpired(token) || (await get().enterLastWorkspace(userOf(token)))) return
    const current = localStore.get("authToken")
    if (current && !get().user) signInWithStoredToken(current)
  }

  async function checkMaintenance(): Promise<void> {
    const status = await requestMaintenanceStatus()
    if (!status?.active) return
    set({ maintenanceActive: true, maintenanceMessage: status.message || maintenanceText })
  }

  function checkSession(): void {
    const token = get().user?.token
    if (!token) return
    // Another tab may have renewed the session.
    if (isTokenExpired(localStore.get("authToken") ?? token)) signOut(true)
    else void checkMaintenance()
  }

  return {
    async refreshPermissions() {
      const stored = localStore.get("authToken")
      const { user, signOuts } = get()
      if (isDesktopApp() || !user || !stored || isTokenExpired(stored)) return
      try {
        if (user.workspaceId) {
          const grant = await requestWorkspace(user.workspaceId)
          // The user may have left the workspace, or even the page, meanwhile.
          if (get().signOuts !== signOuts || get().user?.workspaceId !== user.workspaceId) return
          if (grant.jwt) return get().selectWorkspace(grant)
        }
        const { jwt } = await apiClient.request("GET /api/auth/refresh")
        const current = get().user
        if (!jwt || !current || get().signOuts !== signOuts) return
        adoptToken(jwt)
        const refreshed = userOf(jwt, current)
        // The token still names the workspace that the user has left.
        if (!current.workspaceId && hasLeftWorkspace()) return set({ user: withoutWorkspace(refreshed) })
        set({
          user: refreshed,
          needsWorkspaceSelection: computeNeedsWorkspaceSelection(
            readStoredDeploymentType(),
            refreshed.isAdmin || isAdminRole(refreshed.roles),
            refreshed.workspaceId,
          ),
        })
      } catch (error) {
        console.error("[AuthContext] ❌ Failed to refresh permissions:", error)
        if (get().signOuts === signOuts) get().showMaintenance(error)
      }
    },

    logout() {
      // Sent with the token that is forgotten next. Without an answer the session ends by itself within a day.
      if (!isDesktopApp() && get().user) apiClient.request("POST /api/auth/logout").catch(() => {})
      signOut(false)
    },

    async resumeAfterMaintenance() {
      const status = await requestMaintenanceStatus()
      if (status?.active) set({ maintenanceMessage: status.message || maintenanceText })
      else if (status) set({ maintenanceActive: false })
    },

    showMaintenance(error) {
      const data = readField(error, "data")
      const isMaintenance =
        readField(error, "status") === 503 ||
        readField(data, "maintenance") === true ||
        readField(error, "maintenance") === true
      if (isMaintenance) {
        const message = readText(data, "message") ?? readText(data, "error") ?? readText(error, "message")
        set({ maintenanceActive: true, maintenanceMessage: message ?? maintenanceText })
      }
      return isMaintenance
    },

    restoreSession() {
      if (isDesktopApp()) return set({ user: makeDesktopLocalUser(), loading: false })
      if (!isHostBridged()) signInFromBrowser()
    },

    followServerAndHost() {
      apiClient.setUnauthorizedCallback(onUnauthorized)
      apiClient.setMaintenanceCallback(message =>
        set({ maintenanceActive: true, maintenanceMessage: message }),
      )
      if (isDesktopApp()) {
        void window.desktopBridge
          ?.getProfile?.()
          .catch(() => null)
          .then(profile => set({ user: makeDesktopLocalUser(profile) }))
        return () => {}
      }
      void checkMaintenance()
      const unsubscribe = onHostMessage(takeHostMessage)
      window.addEventListener("storage", onStorage)
      if (isHostBridged()) window.vscode?.postMessage({ type: "requestAuthToken" })
      const unanswered = setTimeout(() => get().loading && signInFromBrowser(), hostPatience)
      const timer = setInterval(checkSession, sessionCheckInterval)
      return () => {
        unsubscribe()
        window.removeEventListener("storage", onStorage)
        clearTimeout(unanswered)
        clearInterval(timer)
      }
    },
  }
}

/** An open picker holds the database, so that only what is in it can go. */
function forgetCitationLibrary(): void {
  try {
    void clear(createStore("kelvarinCitationStore", "zoteroLibrary")).catch(() => {})
  } catch {
    // Where the browser offers no database, nothing was kept in one.
  }
}

function forgetSpreadsheetImport(): void {
  try {
    window.indexedDB.deleteDatabase("kelvarin-spreadsheet-import")
  } catch {
    // Where the browser offers no database, nothing was kept in one.
  }
}
