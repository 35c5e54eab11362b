import { createStore, type StoreApi } from "zustand/vanilla"
import { choosingWorkspace } from "./session/choosingWorkspace.ts"
import type { SessionModel } from "./session/SessionModel.ts"
import { sessionLife } from "./session/sessionLife.ts"
import { signingIn } from "./session/signingIn.ts"

export { type AuthUser, computeNeedsWorkspaceSelection, makeDesktopLocalUser } from "./session/AuthUser.ts"
export type { SessionModel as AuthContextValue } from "./session/SessionModel.ts"
export type { SignupResult } from "./session/signingIn.ts"

export interface Session extends StoreApi<SessionModel> {
  /** Follows the server and the host until the returned function is called. */
  start(): () => void
}

/** Who is signed in and what they can do about it; outlives every screen. */
export function createSession(): Session {
  const store = createStore<SessionModel>()((...model) => ({
    user: null,
    suspendedUser: null,
    loading: true,
    needsWorkspaceSelection: false,
    maintenanceActive: false,
    maintenanceMessage: "",
    sessionExpiredMessage: null,
    workspaceResetPending: false,
    hasSignedIn: false,
    signOuts: 0,
    ...signingIn(...model),
    ...choosingWorkspace(...model),
    ...sessionLife(...model),
  }))
  // Before anything is drawn, so that no sign-in form flashes up for somebody who is signed in.
  store.getState().restoreSession()
  return Object.assign(store, { start: store.getState().followServerAndHost })
}
