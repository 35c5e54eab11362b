import type { WorkspaceRole } from "../../protocol/roles.ts"
import type { ProjectMember } from "../../protocol/routes/projects.ts"
import type { User } from "./User.ts"

export interface SharedWith {
  readonly email: string
  readonly permission: "view" | "edit"
}

/** What is stored about a project, but for its files. */
export interface ProjectRecord {
  readonly id: string
  /** "" for an ontology that was uploaded without a project. */
  readonly workspaceId: string
  /** Such an ontology is kept as a project of one file, and known by this id, which may hold any characters. */
  readonly plainId?: string
  readonly name: string
  readonly description: string
  readonly ownerId: string
  readonly visibility: "PRIVATE" | "SPECIFIC" | "WORKSPACE"
  readonly members: readonly ProjectMember[]
  /** Only its owner changes what everybody sees; the members do so through private drafts. */
  readonly requiresDrafts?: boolean
  /** Undefined until somebody shares the project. */
  readonly share?: readonly SharedWith[]
  readonly createdAt: string
  readonly updatedAt: string
}

export interface FileRecord {
  readonly id: string
  readonly name: string
  readonly uploadedAt: string
  readonly uploadedBy: string
  readonly uploadedByUserId: string
  /** The upload that brought it, where that may be sent again. */
  readonly uploadKey?: string
  /** The file that it took the place of; should that still be there, it is only left over. */
  readonly replaces?: string
}

export interface Project {
  readonly record: ProjectRecord
  readonly files: ReadonlyMap<string, FileRecord>
}

export interface WorkspaceMember {
  readonly user: User
  readonly role: WorkspaceRole
}

/** Who belongs to which workspace. */
export interface Memberships {
  /** The active members; empty for a workspace that nobody has. */
  members(workspaceId: string): readonly WorkspaceMember[]
  roleIn(workspaceId: string, userId: string): WorkspaceRole | undefined
  workspacesOf(user: User): readonly string[]
}
