import type { LocalProfile } from "../../../protocol/requestChannels.ts"
import type { DeploymentType } from "../apiClient.ts"
import type { WorkspaceGrant } from "../authRequests.ts"
import type { AuthTokenClaims } from "../authToken.ts"
import { DESKTOP_USER_ID } from "../hostEnvironment.ts"
import { readText } from "../readField.ts"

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

/** Stands where the local user has told no address; nobody can be reached there. */
const DESKTOP_PLACEHOLDER_EMAIL = "desktop-user@localhost"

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

export function userOf(token: string, claims: AuthTokenClaims): AuthUser {
  return { ...claims, token, email: claims.email ?? "" }
}

export function withoutWorkspace({ workspaceId, workspaceName, workspaceRole, ...user }: AuthUser): AuthUser {
  return user
}

/** A grant for an accepted invitation names no role, but its token does. */
export function workspaceOf(grant: WorkspaceGrant, claims: AuthTokenClaims) {
  return {
    workspaceId: grant.workspaceId ?? claims.workspaceId,
    workspaceName: grant.workspaceName ?? claims.workspaceName,
    workspaceRole: grant.role ?? claims.workspaceRole,
  }
}

export function isAdminRole(roles: readonly string[] | undefined): boolean {
  return roles?.includes("ROLE_ADMIN") ?? false
}

/** Whether a user without a workspace must choose one before anything else. */
export function computeNeedsWorkspaceSelection(
  deploymentType: DeploymentType | undefined,
  isAdministrator: boolean,
  workspaceId: string | undefined,
): boolean {
  return (deploymentType !== undefined || isAdministrator) && !workspaceId
}
