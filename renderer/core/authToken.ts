import { readTokenClaims } from "./hostEnvironment.ts"

/** What a session token says about its user; the server alone checks that it is true. */
export interface AuthTokenClaims {
  readonly userId?: string | undefined
  readonly username: string
  readonly email?: string | undefined
  readonly roles: readonly string[]
  readonly isAdmin: boolean
  readonly workspaceId?: string | undefined
  readonly workspaceName?: string | undefined
  readonly workspaceRole?: string | undefined
}

export function decodeAuthToken(token: string): AuthTokenClaims {
  const claims = readTokenClaims(token) ?? {}
  return {
    userId: text(claims.userId) ?? text(claims.id),
    username: text(claims.sub) ?? "unknown",
    email: text(claims.email),
    roles: texts(claims.roles) ?? [],
    isAdmin: claims.isAdmin === true,
    workspaceId: text(claims.workspaceId),
    workspaceName: text(claims.workspaceName),
    workspaceRole: text(claims.workspaceRole),
  }
}

/** An unreadable token counts as expired, one without an end never expires. */
export function isTokenExpired(token: string): boolean {
  const claims = readTokenClaims(token)
  if (!claims) return true
  return typeof claims.exp === "number" && Date.now() >= claims.exp * 1000
}

export function text(value: unknown): string | undefined {
  return typeof value === "string" && value !== "" ? value : undefined
}

export function texts(value: unknown): readonly string[] | undefined {
  return Array.isArray(value) ? value.filter(entry => typeof entry === "string") : undefined
}
