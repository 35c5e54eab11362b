import { newId } from "../projects/ids.ts"
import type { User } from "../projects/User.ts"
import { Refusal } from "../Refusal.ts"
import type { Account } from "./AccountStore.ts"
import { type Accounts, userOf } from "./Accounts.ts"
import { readToken, signToken, type TokenClaims } from "./token.ts"
import type { Workspaces } from "./Workspaces.ts"

/** It stands beside what was confirmed, also after signing in again. */
export const sessionEnded = "Your session has ended, so this was not done. Sign in and try again."

/** In seconds. */
const lifetime = 24 * 60 * 60
/** However often its token is renewed. */
const longestSession = 60 * 24 * 60 * 60

/** Who is signed in. A token only says who somebody is: what they may do is looked up at each request. */
export class Sessions {
  readonly #secret: string
  readonly #accounts: Accounts
  readonly #workspaces: Workspaces

  constructor(secret: string, accounts: Accounts, workspaces: Workspaces) {
    this.#secret = secret
    this.#accounts = accounts
    this.#workspaces = workspaces
  }

  /** A token for somebody who has just signed in, or a new one for the session of `user`. */
  begin(
    { id, name, email, isAdministrator }: Account,
    { session = { id: newId(), since: Date.now() / 1000 }, workspaceId = "" }: Partial<User> = {},
  ): string {
    const now = Date.now() / 1000
    if (now > session.since + longestSession) throw new Refusal("signedOut", sessionEnded)
    const workspace = this.#workspaces.get(workspaceId)
    const role = this.#workspaces.roleIn(workspaceId, id)
    return signToken(
      {
        userId: id,
        sub: name,
        email,
        roles: rolesOf(isAdministrator),
        isAdmin: isAdministrator,
        ...(workspace && role && { workspaceId, workspaceName: workspace.name, workspaceRole: role }),
        session: session.id,
        since: session.since,
        iat: now,
        exp: Math.min(now + lifetime, session.since + longestSession),
      },
      this.#secret,
    )
  }

  /** Undefined for a token that is no good, or whose account is gone or has a new password. */
  userOf(token: string): User | undefined {
    const claims = readToken(token, this.#secret)
    return claims && this.#holder(claims)
  }

  /**
   * For connections, which may outlive their token: what it gives says whose session it is, until the account is gone or has a
   * new password. Undefined for a token that was never any good.
   */
  follow(token: string): (() => User | undefined) | undefined {
    const claims = readToken(token, this.#secret, 0)
    return claims && (() => this.#holder(claims))
  }

  /** From now on no token of this session is good for anything, wherever it is kept. */
  async end({ id, session }: User): Promise<void> {
    if (!session) return
    const now = Date.now()
    const ended = { id: session.id, until: now + lifetime * 1000 }
    await this.#accounts.change(id, ({ endedSessions = [] }) => ({
      endedSessions: [...endedSessions.filter(({ until }) => until > now), ended],
    }))
  }

  #holder({ userId, iat, workspaceId, session: id, since = iat }: TokenClaims): User | undefined {
    const account = this.#accounts.get(userId)
    if (!account || Math.round(iat * 1000) < account.sessionsSince) return undefined
    if (account.endedSessions?.some(ended => ended.id === id)) return undefined
    return { ...userOf(account), workspaceId, ...(id && { session: { id, since } }) }
  }
}

export function rolesOf(isAdministrator: boolean): readonly string[] {
  return isAdministrator ? ["ROLE_USER", "ROLE_ADMIN"] : ["ROLE_USER"]
}
