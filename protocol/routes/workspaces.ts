import type { WorkspaceRole } from "../roles.ts"
import type { Done } from "./answers.ts"

/** Somebody who belongs to a workspace, or an invitation that waits. */
export interface WorkspaceMember {
  /** Missing for an invitation, like `username` and `joinedAt`. */
  readonly userId?: string
  readonly username?: string
  readonly email: string
  /** A `WorkspaceRole`, in any letter case. */
  readonly role: string
  /** "ACTIVE" or "PENDING"; some servers leave it out for members. */
  readonly status?: string
  /** For those who may cancel, accept or decline the invitation. */
  readonly invitationToken?: string
  readonly joinedAt?: string
}

export interface WorkspaceRecord {
  readonly workspaceId: string
  /** The same once more. */
  readonly id: string
  readonly name: string
  readonly description: string
  readonly memberCount: number
  readonly ownerId: string
  readonly members: readonly WorkspaceMember[]
}

/** A session in a workspace. */
interface EnteredWorkspace {
  readonly jwt: string
  readonly workspaceId: string
  readonly workspaceName: string
  readonly role: WorkspaceRole
  readonly username: string
}

export interface WorkspaceRoutes {
  "GET /api/workspaces": { answer: { workspaces: readonly WorkspaceRecord[] } }
  "GET /api/workspaces/check": { query: { name: string }; answer: { exists: boolean } }
  "POST /api/workspaces": {
    body: { name: string; description?: string }
    answer: { workspace: WorkspaceRecord }
  }
  "GET /api/workspaces/{workspaceId}": { answer: WorkspaceRecord }
  "PATCH /api/workspaces/{workspaceId}": { body: { name: string }; answer: { workspace: WorkspaceRecord } }
  "DELETE /api/workspaces/{workspaceId}": { answer: Done }
  "POST /api/workspaces/{workspaceId}/select": { answer: EnteredWorkspace }
  "POST /api/workspaces/{workspaceId}/leave": { answer: Done }
  "DELETE /api/workspaces/{workspaceId}/members/{userId}": { answer: Done }
  /** Hands the workspace over. */
  "PUT /api/workspaces/{workspaceId}/members/{userId}/role": { body: { role: "OWNER" }; answer: Done }
}

/** What a refused selection says when the user is only invited so far. */
export interface InvitationRequired {
  readonly requiresInvitationAcceptance: true
  readonly workspaceId: string
  readonly workspaceName: string
  readonly invitationToken: string
  readonly invitedEmail: string
}

export type InvitedRole = "MEMBER" | "ADMIN"

export interface InvitationDetails {
  readonly inviteeEmail: string
  readonly workspaceId: string
  readonly workspaceName: string
  readonly invitedBy: string
  readonly invitedByEmail: string
  readonly role: InvitedRole
}

export interface SentInvitation {
  readonly email: string
  readonly role: InvitedRole
  readonly status: "PENDING" | "ACCEPTED" | "CANCELLED"
  readonly createdAt: string
}

export interface InvitationRoutes {
  "GET /api/invitations/details/{token}": {
    answer: {
      invitation: InvitationDetails
      alreadyAccepted: boolean
      cancelled: boolean
      message?: string
    }
  }
  "POST /api/invitations/accept/{token}": { answer: { workspaceId: string; workspaceName: string } }
  "GET /api/invitations/workspace/{workspaceId}": { answer: { invitations: readonly SentInvitation[] } }
  "POST /api/invitations/send": {
    body: { workspaceId: string; email: string; role: InvitedRole }
    /** With a `link` for the user to pass on, where the server sends no mails. */
    answer: { success: true; invitation: SentInvitation; link?: string | undefined }
  }
  /** Cancels it, or declines it. */
  "DELETE /api/invitations/{token}": { answer: Done }
}
