import type { User } from "../store/User.ts"
import type { Account } from "./AccountStore.ts"
import { type Accounts, userOf } from "./Accounts.ts"
import { readToken, signToken, type TokenClaims } from "./token.ts"
import type { Workspaces } from "./Workspaces.ts"

/** In seconds. */
const lifetime = 24 * 60 * 60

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

  /** A new token, in the workspace if the user still belongs to it. */
  begin({ id, name, email, isAdministrator }: Account, workspaceId = ""): string {
    const now = Date.now() / 1000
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
        iat: now,
        exp: now + lifetime,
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

  #holder({ userId, iat, workspaceId }: TokenClaims): User | undefined {
    const account = this.#accounts.get(userId)
    if (!account || Math.round(iat * 1000) < account.sessionsSince) return undefined
    return { ...userOf(account), workspaceId }
  }
}

export function rolesOf(isAdministrator: boolean): readonly string[] {
  return isAdministrator ? ["ROLE_USER", "ROLE_ADMIN"] : ["ROLE_USER"]
}
