/*
 * Derives permission flags from the user, the team list and the workspace owner's id, without any
 * requests. The plain function works out the workspace role first and builds the other answers on
 * it; the hook memoizes that result and adds two flags for the project whose settings are open.
 */
import { useMemo } from "react"
import type { ProjectRole } from "../../../protocol/roles.ts"
import {
  checkWorkspaceOwner,
  normalizeProjectRole,
  normalizeWorkspaceRole,
  roleCanCreateProjects,
  roleCanEditProject,
  roleCanInviteMembers,
  roleCanManageProject,
} from "../../core/roles.ts"
import type { AuthUser } from "../../core/session.ts"
import { findOwnMember, type WorkspaceMemberRowData } from "../workspaces/workspaceMembers.ts"
import type { ProjectRecord } from "./projects.ts"

/** What the user may do in the workspace, in each project, and in the one whose settings are open. */
export function useDashboardPermissions(
  user: AuthUser | null,
  teamMembers: readonly WorkspaceMemberRowData[],
  workspaceOwnerId: string | undefined,
  settingsProject: ProjectRecord | null,
) {
  const workspace = useMemo(
    () => workspacePermissions(user, teamMembers, workspaceOwnerId),
    [user, teamMembers, workspaceOwnerId],
  )
  // Without an open project this role is null, but the workspace role still goes into the checks,
  // so both flags below test for the project themselves.
  const openProjectRole = workspace.projectRoleForUser(settingsProject)
  return {
    ...workspace,
    canEditOpenProject: settingsProject !== null && roleCanEditProject(openProjectRole, workspace.role),
    canManageOpenProject: settingsProject !== null && workspace.canManageProjectRow(settingsProject),
  }
}

export function workspacePermissions(
  user: AuthUser | null,
  teamMembers: readonly WorkspaceMemberRowData[],
  workspaceOwnerId: string | undefined,
) {
  const userId = user?.userId
  const tokenRole = user?.workspaceRole
  const teamRoles = findOwnMember(teamMembers, user)?.roles ?? []
  // Without the first test, a missing user id would equal an owner id that isn't known yet, and
  // nobody would count as the owner.
  const isOwnerById = Boolean(userId) && userId === workspaceOwnerId
  // Ownership by id wins, then the first team role that normalizes to a known one; the role in the
  // session counts only when the team list yields none.
  const role = isOwnerById
    ? "OWNER"
    : (teamRoles.map(normalizeWorkspaceRole).find(Boolean) ?? normalizeWorkspaceRole(tokenRole))

  const projectRoleForUser = (project: ProjectRecord | null): ProjectRole | null => {
    if (!project || !userId) return null
    // The owner's id decides before the member list, so an owner who is missing there or listed
    // with another role is still OWNER.
    if (project.ownerId === userId) return "OWNER"
    return normalizeProjectRole(project.members?.find(member => member.userId === userId)?.role)
  }

  return {
    /** The user's role in the workspace, as far as it is known. */
    role,
    isWorkspaceOwner: checkWorkspaceOwner({
      teamLoaded: teamMembers.length > 0,
      ...(workspaceOwnerId && { workspaceOwnerId }),
      ...(userId && { userId }),
      teamRoles,
      tokenRole,
    }),
    canCreateProjects: roleCanCreateProjects(role),
    canInviteMembers: roleCanInviteMembers(role),
    projectRoleForUser,
    canManageProjectRow: (project: ProjectRecord) => roleCanManageProject(projectRoleForUser(project), role),
  }
}
