import { readTokenClaims } from "../hostEnvironment.ts"
import { readText, readTexts } from "../readField.ts"

/** What a session token says about its user; the server alone checks that it is true. */
export interface AuthTokenClaims {
  readonly userId?: string | undefined
  readonly username: string
  readonly email?: string | undefined
  readonly roles: readonly string[]
  readonly isAdmin: boolean
  /** Absent while no workspace is selected, like the two below. */
  readonly workspaceId?: string | undefined
  readonly workspaceName?: string | undefined
  readonly workspaceRole?: string | undefined
}

export function decodeAuthToken(token: string): AuthTokenClaims {
  const claims = readTokenClaims(token) ?? {}
  return {
    userId: readText(claims, "userId") ?? readText(claims, "id"),
    username: readText(claims, "sub") ?? "unknown",
    email: readText(claims, "email"),
    roles: readTexts(claims, "roles") ?? [],
    isAdmin: claims.isAdmin === true,
    workspaceId: readText(claims, "workspaceId"),
    workspaceName: readText(claims, "workspaceName"),
    workspaceRole: readText(claims, "workspaceRole"),
  }
}

/** Whether a token was issued before another one; false when one of them does not tell. */
export function isOlderToken(token: string, other: string): boolean {
  return Number(readTokenClaims(token)?.iat) < Number(readTokenClaims(other)?.iat)
}

/** An unreadable token counts as expired, one without an end never expires. */
export function isTokenExpired(token: string): boolean {
  const claims = readTokenClaims(token)
  if (!claims) return true
  return typeof claims.exp === "number" && Date.now() >= claims.exp * 1000
}
