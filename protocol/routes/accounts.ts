import type { Done } from "./answers.ts"

/** A session: its token, and what the page shows of its user. */
export interface SignedIn {
  readonly jwt: string
  readonly email: string
  readonly roles: readonly string[]
  readonly isAdmin: boolean
}

/** An answer that only has something to tell. */
export interface Told {
  readonly message: string
}

export interface OtherMember {
  readonly userId: string
  readonly username: string
  readonly email: string
}

interface OwnedItem {
  readonly name: string
  readonly hasOtherMembers: boolean
  readonly otherMembers: readonly OtherMember[]
  readonly ofOthers?: ThingsOfOthers
}

/** What others have in a workspace or project, and lose with it. */
export interface ThingsOfOthers {
  /** By name. */
  readonly projects: readonly string[]
  /** How many private drafts: nobody else sees these. */
  readonly drafts: number
}

/** What goes with an account, unless somebody else takes it over. */
export interface DeletionImpact {
  readonly workspaces: readonly (OwnedItem & { readonly workspaceId: string })[]
  readonly projects: readonly (OwnedItem & { readonly projectId: string })[]
}

export interface DeletionResolution {
  readonly type: "workspace" | "project"
  readonly id: string
  readonly action: "TRANSFER"
  readonly transferToUserId: string
}

/** Signing in and everything around the own account; servers of the desktop application know none of it. */
export interface AccountRoutes {
  /** `username` may also be the e-mail address. */
  "POST /api/auth/login": { body: { username: string; password: string }; answer: SignedIn }
  /** Without a session when the address has to be confirmed first; some servers send no mail for that. */
  "POST /api/auth/signup": {
    body: { username: string; email: string; password: string }
    answer: SignedIn | (Told & { readonly email: string; readonly isMailed?: boolean })
  }
  "GET /api/auth/verify-email": {
    query: { token: string }
    answer: SignedIn & { readonly username: string }
  }
  /** `email` may also be the user name. */
  "POST /api/auth/resend-verification": { body: { email: string }; answer: Told }
  "POST /api/auth/forgot-password": { body: { email: string }; answer: Told }
  "POST /api/auth/reset-password": { body: { token: string; password: string }; answer: Told }
  "PUT /api/auth/update-role": {
    body: { username: string; deploymentType: string }
    answer: Omit<SignedIn, "email">
  }
  "GET /api/auth/refresh": { answer: { jwt: string } }
  /** Ends the session everywhere, not only in this browser. */
  "POST /api/auth/logout": { answer: Done }
  "POST /api/auth/change-password": {
    body: { currentPassword: string; newPassword: string }
    answer: Told
  }
  "GET /api/auth/account/deletion-impact": { answer: DeletionImpact }
  "POST /api/auth/account/delete": { body: { resolutions: readonly DeletionResolution[] }; answer: Done }
}
