import type { LocalProfile } from "../../../protocol/requestChannels.ts"
import type { DeploymentType } from "../apiClient.ts"
import { desktopUserId } from "../hostEnvironment.ts"
import { readText } from "../readField.ts"
import { type AuthTokenClaims, decodeAuthToken } from "./authToken.ts"

export interface AuthUser extends AuthTokenClaims {
  /** Empty for the desktop's local user, who needs none. */
  readonly token: string
  readonly email: string
}

/** Stands where the local user has told no address; nobody can be reached there. */
const desktopPlaceholderEmail = "desktop-user@localhost"

/** The desktop application's one user, who is signed in from the start. */
export function makeDesktopLocalUser(profile?: LocalProfile | null): AuthUser {
  return {
    token: "",
    userId: desktopUserId,
    username: readText(profile, "name") ?? "Desktop User",
    email: readText(profile, "email") ?? desktopPlaceholderEmail,
    roles: ["ROLE_USER"],
    isAdmin: false,
    workspaceId: "desktop-workspace-local",
    workspaceName: "My projects",
    workspaceRole: "OWNER",
  }
}

/** Whether somebody could answer this user by mail. */
export function isReachable({ email }: Pick<AuthUser, "email">): boolean {
  return email !== "" && email !== desktopPlaceholderEmail
}

type Known = Partial<Omit<AuthUser, "token">>

/**
 * The user whom a token signs in. What the server told beside the token goes before the token's own word; what was
 * known before fills the gaps, and an administrator stays one.
 */
export function userOf(token: string, known: Known = {}, told: Known = {}): AuthUser {
  const claims = decodeAuthToken(token)
  return {
    token,
    userId: claims.userId ?? known.userId,
    username: told.username ?? claims.username,
    email: told.email ?? claims.email ?? known.email ?? "",
    roles: told.roles ?? claims.roles,
    isAdmin: claims.isAdmin || known.isAdmin === true,
    workspaceId: told.workspaceId ?? claims.workspaceId ?? known.workspaceId,
    workspaceName: told.workspaceName ?? claims.workspaceName ?? known.workspaceName,
    workspaceRole: told.workspaceRole ?? claims.workspaceRole ?? known.workspaceRole,
  }
}

export function withoutWorkspace({ workspaceId, workspaceName, workspaceRole, ...user }: AuthUser): AuthUser {
  return user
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
