import { createHmac, timingSafeEqual } from "node:crypto"

/** What a session's token says; when it was made (`iat`) and ends (`exp`) are in seconds since 1970. */
export interface TokenClaims {
  readonly userId: string
  /** The user's name. */
  readonly sub: string
  readonly email: string
  readonly roles: readonly string[]
  readonly isAdmin: boolean
  readonly workspaceId?: string
  readonly workspaceName?: string
  readonly workspaceRole?: string
  /** The signing in with which it began, kept by every new token for it. */
  readonly session?: string
  readonly since?: number
  readonly iat: number
  readonly exp: number
}

const header = { alg: "HS256", typ: "JWT" }

/** A JSON Web Token, signed with HMAC-SHA-256. */
export function signToken(claims: TokenClaims, secret: string): string {
  const content = `${encode(header)}.${encode(claims)}`
  return `${content}.${signature(content, secret)}`
}

/** Undefined for a token that is malformed, forged or too old. */
export function readToken(token: string, secret: string, now = Date.now()): TokenClaims | undefined {
  const [head, body, signed, ...rest] = token.split(".")
  if (!head || !body || !signed || rest.length > 0) return undefined
  const expected = Buffer.from(signature(`${head}.${body}`, secret))
  const given = Buffer.from(signed)
  if (given.length !== expected.length || !timingSafeEqual(given, expected)) return undefined
  try {
    const { alg } = JSON.parse(decode(head))
    const claims: unknown = JSON.parse(decode(body))
    return alg === header.alg && isClaims(claims) && claims.exp * 1000 > now ? claims : undefined
  } catch {
    // Signed, but not by this server's own code.
    return undefined
  }
}

function isClaims(claims: unknown): claims is TokenClaims {
  const { userId, sub, email, iat, exp }: Partial<Record<keyof TokenClaims, unknown>> = Object(claims)
  const texts = [userId, sub, email]
  return (
    userId !== "" &&
    texts.every(text => typeof text === "string") &&
    Number.isFinite(iat) &&
    Number.isFinite(exp)
  )
}

function signature(content: string, secret: string): string {
  return createHmac("sha256", secret).update(content).digest("base64url")
}

function encode(record: object): string {
  return Buffer.from(JSON.stringify(record)).toString("base64url")
}

function decode(part: string): string {
  return Buffer.from(part, "base64url").toString("utf8")
}
