import type { StateCreator } from "zustand/vanilla"
import type { AuthUser } from "./AuthUser.ts"
import type { ChoosingWorkspace } from "./choosingWorkspace.ts"
import type { SessionLife } from "./sessionLife.ts"
import type { SigningIn } from "./signingIn.ts"

interface SessionFields {
  readonly user: AuthUser | null
  /** Whose session ended by itself: their work waits behind the sign-in form. */
  readonly suspendedUser: AuthUser | null
  /** Until it is known whether somebody is signed in. */
  readonly loading: boolean
  readonly needsWorkspaceSelection: boolean
  readonly maintenanceActive: boolean
  readonly maintenanceMessage: string
  readonly sessionExpiredMessage: string | null
  /** Set while the host may still hand over the token of the workspace that was just left. */
  readonly workspaceResetPending: boolean
  /** Whether somebody has come through a form of this page, whatever its host may still answer. */
  readonly hasSignedIn: boolean
  /** Counts the sign-outs, so that answers to the former user's requests can be told. */
  readonly signOuts: number
}

export interface SessionModel extends SessionFields, SigningIn, ChoosingWorkspace, SessionLife {}

/** A file's share of the session's operations: given `set` and `get`, it returns them. */
export type SessionOperations<Operations> = StateCreator<SessionModel, [], [], Operations>
