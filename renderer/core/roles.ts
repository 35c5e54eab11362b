import { type ProjectRole, projectRoles, type WorkspaceRole, workspaceRoles } from "../../protocol/roles.ts"

/** A role as text, or none; the checks below take normalised ones. */
type Role = string | null | undefined

/** Role texts come in any case and with blanks. */
export function normalizeRole(role: Role): string {
  return role?.trim().toUpperCase() ?? ""
}

export function normalizeWorkspaceRole(role: Role): WorkspaceRole | null {
  return workspaceRoles.find(known => known === normalizeRole(role)) ?? null
}

export function normalizeProjectRole(role: Role): ProjectRole | null {
  return projectRoles.find(known => known === normalizeRole(role)) ?? null
}

const labels: Readonly<Partial<Record<string, string>>> = {
  OWNER: "Owner",
  ADMIN: "Editor",
  EDITOR: "Editor",
  DRAFT_EDITOR: "Draft editor",
  VIEWER: "Viewer",
  MEMBER: "Member",
} satisfies Record<ProjectRole | WorkspaceRole, string>

export function roleLabel(role: Role): string {
  return labels[normalizeRole(role)] ?? role ?? ""
}

/** The roles that a project can be shared with. */
export const shareRoles = [
  { role: "VIEWER", label: "Viewer" },
  { role: "DRAFT_EDITOR", label: "Draft Editor" },
  { role: "EDITOR", label: "Editor" },
] as const satisfies readonly { readonly role: ProjectRole; readonly label: string }[]

export type ShareRole = (typeof shareRoles)[number]["role"]

/** A project's administrators are shown as editors. */
export function displayProjectRole(role: Role): string {
  const normalized = normalizeRole(role)
  return normalized === "ADMIN" ? "EDITOR" : normalized
}

export function isViewerRole(role: Role): boolean {
  return role === "VIEWER"
}

export function isWorkspaceAdminRole(workspaceRole: Role): boolean {
  return workspaceRole === "OWNER" || workspaceRole === "ADMIN"
}

export function roleCanCreateProjects(workspaceRole: Role): boolean {
  return Boolean(workspaceRole) && !isViewerRole(workspaceRole)
}

export const roleCanInviteMembers = isWorkspaceAdminRole

export function roleCanManageProject(projectRole: Role, workspaceRole: Role): boolean {
  return projectRole === "OWNER" || projectRole === "ADMIN" || isWorkspaceAdminRole(workspaceRole)
}

export function roleCanEditProject(projectRole: Role, workspaceRole: Role): boolean {
  return (
    roleCanManageProject(projectRole, workspaceRole) ||
    projectRole === "EDITOR" ||
    projectRole === "DRAFT_EDITOR"
  )
}

/** Whether the user owns the workspace. The token's role counts only until the workspace itself is known. */
export function checkWorkspaceOwner(facts: {
  readonly teamLoaded: boolean
  readonly workspaceOwnerId?: string | null
  readonly userId?: string | null
  /** The user's own entries in the member list. */
  readonly teamRoles?: readonly Role[]
  readonly tokenRole?: Role
}): boolean {
  const { teamLoaded, workspaceOwnerId, userId, teamRoles = [], tokenRole } = facts
  if (!teamLoaded && !workspaceOwnerId) return normalizeRole(tokenRole) === "OWNER"
  if (userId && userId === workspaceOwnerId) return true
  return teamRoles.some(role => normalizeRole(role) === "OWNER")
}
