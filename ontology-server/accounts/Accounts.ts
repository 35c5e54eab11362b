import { createHash, randomBytes } from "node:crypto"
import { sameName } from "../../protocol/ontologyFiles.ts"
import { Refusal } from "../Refusal.ts"
import { sameEmail } from "../store/Access.ts"
import { newId } from "../store/ids.ts"
import type { User } from "../store/User.ts"
import type { Account, AccountStore, LinkPurpose } from "./AccountStore.ts"
import { hashPassword } from "./passwords.ts"
import { RecordTable } from "./RecordTable.ts"

const hour = 60 * 60 * 1000
const lifetimes: Readonly<Record<LinkPurpose, number>> = { confirmAddress: 24 * hour, resetPassword: hour }
/** How many mailed links of an account work at a time, so that asking again does not spoil the one before. */
const mostLinks = 30

export type NewAccount = Pick<Account, "name" | "email" | "passwordHash" | "isAdministrator" | "isConfirmed">

/** Who may sign in. */
export class Accounts {
  readonly #table: RecordTable<"accounts">

  private constructor(table: RecordTable<"accounts">) {
    this.#table = table
  }

  static async open(store: AccountStore): Promise<Accounts> {
    return new Accounts(await RecordTable.open(store, "accounts"))
  }

  get(id: string): Account | undefined {
    return this.#table.get(id)
  }

  /** By address or by user name, which holds no "@". */
  find(nameOrEmail: string): Account | undefined {
    return this.#table
      .all()
      .find(({ name, email }) =>
        nameOrEmail.includes("@") ? sameEmail(email, nameOrEmail) : sameName(name, nameOrEmail),
      )
  }

  hasAdministrator(): boolean {
    return this.#table.all().some(({ isAdministrator }) => isAdministrator)
  }

  /**
   * Makes an account, under a similar name when somebody has that one. An address that was never confirmed can be
   * signed up with again. Undefined when somebody has the address, after as much work as otherwise.
   */
  async create(fields: NewAccount): Promise<Account | undefined> {
    let isTaken = false
    const account = await this.#table.put(() => {
      const present = this.find(fields.email)
      isTaken = present?.isConfirmed === true
      if (present && isTaken) return present
      const id = present?.id ?? newId()
      return {
        ...fields,
        id,
        name: this.#freeName(fields.name, id),
        sessionsSince: 0,
        links: present?.links ?? [],
        createdAt: new Date().toISOString(),
      }
    })
    return isTaken ? undefined : account
  }

  #freeName(wanted: string, id: string): string {
    const isFree = (name: string) => {
      const holder = this.find(name)
      return !holder || holder.id === id
    }
    let name = wanted
    for (let number = 2; !isFree(name); number++) name = `${wanted}${number}`
    return name
  }

  async change(id: string, change: Partial<Account>): Promise<void> {
    await this.#table.change(id, () => change)
  }

  /** Gives what a mailed link carries; only its hash is kept. */
  async newLink({ id, name, passwordHash }: Account, purpose: LinkPurpose): Promise<string> {
    const secret = randomBytes(32).toString("base64url")
    const link = {
      purpose,
      hash: hashOf(secret),
      until: Date.now() + lifetimes[purpose],
      ...(purpose === "confirmAddress" && { chosen: { name, passwordHash } }),
    }
    await this.#table.change(id, ({ links }) => ({ links: [...links, link].slice(-mostLinks) }))
    return secret
  }

  /** The account with what a link brings it, or a refusal. */
  behindLink(secret: string, purpose: LinkPurpose): Account {
    const hash = hashOf(secret)
    for (const account of this.#table.all()) {
      const link = account.links.find(link => link.hash === hash && link.purpose === purpose)
      if (link && link.until > Date.now())
        return link.chosen
          ? { ...account, ...link.chosen, name: this.#freeName(link.chosen.name, account.id) }
          : account
      if (link)
        throw new Refusal("invalid", "This link has expired. Please ask for a new one.", {
          email: account.email,
        })
    }
    throw new Refusal("invalid", "This link is not valid, or has been used already.")
  }

  /** Uses a mailed link up, which also proves that the address is the user's own. */
  redeemLink(secret: string, purpose: LinkPurpose, change: Partial<Account> = {}): Promise<Account> {
    return this.#table.put(() => ({
      ...this.behindLink(secret, purpose),
      ...change,
      isConfirmed: true,
      links: [],
    }))
  }

  remove(id: string): Promise<void> {
    return this.#table.remove(id)
  }

  finished(): Promise<void> {
    return this.#table.finished()
  }
}

/** A new password ends every session that was begun with the old one. */
export async function newPassword(
  password: string,
): Promise<Pick<Account, "passwordHash" | "sessionsSince">> {
  return { passwordHash: await hashPassword(password), sessionsSince: Date.now() }
}

export function userOf({ id, name, email, isAdministrator }: Account): User {
  return { id, name, email, isAdministrator }
}

function hashOf(secret: string): string {
  return createHash("sha256").update(secret).digest("base64url")
}
