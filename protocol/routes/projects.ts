import type { ProjectRole } from "../roles.ts"
import type { Done } from "./answers.ts"

export interface ProjectMember {
  readonly userId: string
  readonly username: string
  readonly email: string
  readonly role: ProjectRole
  /** In the project because of the role in its workspace. */
  readonly workspaceEditorLink?: "WORKSPACE_OWNER" | "WORKSPACE_ADMIN"
}

/** A project as the page knows it. */
export interface ProjectRecord {
  readonly projectId: string
  readonly name: string
  readonly description?: string
  readonly createdAt: string
  readonly updatedAt: string
  readonly fileCount: number
  readonly memberCount: number
  readonly ownerId: string
  /** For everybody in the workspace, for chosen members, or not shared. */
  readonly visibility?: "WORKSPACE" | "SPECIFIC" | "PRIVATE"
  readonly members?: readonly ProjectMember[]
  /** The user may rename or delete the project, but not open it. */
  readonly isPrivateRestricted?: boolean
}

/** Somebody who is to get access. */
export interface InvitedMember {
  readonly email: string
  readonly role: ProjectRole
}

export interface ProjectRoutes {
  "GET /api/projects/my": {
    query: { workspaceId?: string | undefined }
    /** `unreadable` are projects of the user whose records are damaged. */
    answer: { projects: readonly ProjectRecord[]; unreadable?: number }
  }
  "GET /api/projects/check": {
    query: { name: string; workspaceId?: string | undefined }
    answer: { exists: boolean }
  }
  "POST /api/projects": {
    body: {
      workspaceId?: string | undefined
      name: string
      description?: string
      shareWith?: "all" | "specific" | null
      memberAccess?: readonly InvitedMember[]
    }
    answer: { project: ProjectRecord }
  }
  /** Some servers give the record itself. */
  "GET /api/projects/{projectId}": { answer: { project: ProjectRecord } | ProjectRecord }
  "PATCH /api/projects/{projectId}": { body: { description: string }; answer: { project: ProjectRecord } }
  "PATCH /api/projects/{projectId}/rename": { body: { name: string }; answer: { project: ProjectRecord } }
  "DELETE /api/projects/{projectId}": { answer: Done }
  "POST /api/projects/{projectId}/members": { body: InvitedMember; answer: Done }
  "DELETE /api/projects/{projectId}/members/{userId}": { answer: Done }
  "PATCH /api/projects/{projectId}/members/{userId}/role": {
    body: { role: ProjectRole }
    answer: Done
  }

  /** With whom a project is shared by e-mail; an ontology's id stands for its project. */
  "GET /api/shares/project/{projectId}": { answer: ProjectShare }
  "POST /api/shares/create": { body: { projectId: string; permission?: "view" }; answer: ProjectShare }
  "POST /api/shares/add-email": {
    body: { projectId: string; email: string; permission?: "view" | "edit" }
    answer: ProjectShare
  }
  "POST /api/shares/remove-email": { body: { projectId: string; email: string }; answer: ProjectShare }
}

export interface ProjectShare {
  readonly share: { readonly projectId: string; readonly sharedWithEmails: readonly string[] }
}
