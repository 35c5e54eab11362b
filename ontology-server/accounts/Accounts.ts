import { createHash, randomBytes } from "node:crypto"
import { sameName } from "../../protocol/ontologyFiles.ts"
import { sameEmail } from "../projects/Access.ts"
import { newId } from "../projects/ids.ts"
import type { User } from "../projects/User.ts"
import { Refusal } from "../Refusal.ts"
import type { Account, AccountStore, LinkPurpose, MailedLink } from "./AccountStore.ts"
import { isLongAgo } from "./isLongAgo.ts"
import { hashPassword } from "./passwords.ts"
import { RecordTable } from "./RecordTable.ts"

const hour = 60 * 60 * 1000
const linkLifetimes: Readonly<Record<LinkPurpose, number>> = {
  confirmAddress: 24 * hour,
  resetPassword: hour,
}
/** How many mailed links of an account work at a time, so that asking again does not spoil the one before. */
const mostLinks = 30

type NewAccount = Pick<Account, "name" | "email" | "passwordHash" | "isAdministrator" | "isConfirmed">

/** Who may sign in. */
export class Accounts {
  readonly #table: RecordTable<"accounts">
  readonly #names: RecordTable<"names">

  private constructor(table: RecordTable<"accounts">, names: RecordTable<"names">) {
    this.#table = table
    this.#names = names
  }

  static async open(store: AccountStore): Promise<Accounts> {
    const accounts = new Accounts(
      await RecordTable.open(store, "accounts"),
      await RecordTable.open(store, "names"),
    )
    // Former servers kept none, and a kill may have been faster.
    for (const account of accounts.all())
      accounts.#keepName(account).catch(error => console.error("A name could not be kept:", error))
    return accounts
  }

  async #keepName({ id, name, email, isConfirmed }: Account): Promise<void> {
    const known = this.#names.get(id)
    if (!isConfirmed || (known?.name === name && known.email === email)) return
    await this.#names.put(() => ({ id, name, email }))
  }

  /** Whether a name or address belongs to an account whose record is damaged. */
  isUnreadable(nameOrEmail: string): boolean {
    return named(this.#names.all(), nameOrEmail).some(({ id }) => this.#table.unreadable.includes(id))
  }

  get(id: string): Account | undefined {
    return this.#table.get(id)
  }

  all(): readonly Account[] {
    return this.#table.all()
  }

  /** By address or by user name, which holds no "@". */
  find(nameOrEmail: string): Account | undefined {
    return this.holder(nameOrEmail) ?? this.newcomer(nameOrEmail)
  }

  /** Whose name or address it is. */
  holder(nameOrEmail: string): Account | undefined {
    return this.#named(nameOrEmail).find(({ isConfirmed }) => isConfirmed)
  }

  /** Who signed up last with a name or an address, which may be somebody else's, and has not confirmed it. */
  newcomer(nameOrEmail: string): Account | undefined {
    return this.#named(nameOrEmail).findLast(({ isConfirmed }) => !isConfirmed)
  }

  #named(nameOrEmail: string): Account[] {
    return named(this.#table.all(), nameOrEmail)
  }

  hasAdministrator(): boolean {
    return this.#table.all().some(({ isAdministrator }) => isAdministrator)
  }

  /** Makes an account. Until its address is confirmed, another sign-up with that address takes its place. */
  async create(fields: NewAccount): Promise<Account> {
    const account = await this.#table.put(() => {
      if (fields.isConfirmed && this.holder(fields.email))
        throw new Refusal("conflict", "This e-mail address is in use already.")
      const present = this.newcomer(fields.email)
      const id = present?.id ?? newId()
      return {
        ...fields,
        id,
        name: fields.isConfirmed ? this.freeName({ ...fields, id }) : fields.name,
        sessionsSince: 0,
        // Whoever signs up again may have chosen another password. Somebody else's sign-up spoils no link.
        links: present && !sameName(present.name, fields.name) ? present.links : [],
        createdAt: new Date().toISOString(),
      }
    })
    await this.#keepName(account)
    return account
  }

  /** The name that an account has once it is confirmed: a similar one when somebody else has the chosen one. */
  freeName({ id, name }: Pick<Account, "id" | "name">): string {
    const isFree = (name: string) => (this.holder(name)?.id ?? id) === id && !this.isUnreadable(name)
    let free = name
    for (let number = 2; !isFree(free); number++) free = `${name}${number}`
    return free
  }

  async change(id: string, change: (account: Account) => Partial<Account>): Promise<void> {
    await this.#table.change(id, change)
  }

  /** Gives what a mailed link carries; only its hash is kept. It takes the place of a former one that was never mailed. */
  async newLink(
    { id, name, passwordHash }: Account,
    purpose: LinkPurpose,
    former: Pick<MailedLink, "hash" | "unsentUntil"> = { hash: "" },
  ): Promise<{ readonly secret: string; readonly hash: string }> {
    const secret = randomBytes(32).toString("base64url")
    const until = Date.now() + linkLifetimes[purpose]
    const link: MailedLink = {
      purpose,
      hash: hashOf(secret),
      until,
      unsentUntil: former.unsentUntil ?? until,
      ...(purpose === "confirmAddress" && { chosen: { name, passwordHash } }),
    }
    await this.#table.change(id, ({ links }) => ({
      links: [...links.filter(({ hash }) => hash !== former.hash), link].slice(-mostLinks),
    }))
    return { secret, hash: link.hash }
  }

  /** The link's mail has gone out, or never will. */
  async linkIsSettled(id: string, hash: string): Promise<void> {
    if (!this.get(id)) return
    await this.#table.change(id, ({ links }) => ({
      links: links.map(({ unsentUntil, ...link }) =>
        link.hash === hash || !unsentUntil ? link : { ...link, unsentUntil },
      ),
    }))
  }

  /** The account with what a link brings it, or a refusal. */
  behindLink(secret: string, purpose: LinkPurpose): Account {
    const hash = hashOf(secret)
    for (const account of this.#table.all()) {
      const link = account.links.find(link => link.hash === hash && link.purpose === purpose)
      if (link && link.until > Date.now()) {
        const chosen = { ...account, ...link.chosen }
        return { ...chosen, name: this.freeName(chosen) }
      }
      if (link)
        throw new Refusal("invalid", "This link has expired. Please ask for a new one.", {
          email: account.email,
        })
    }
    throw new Refusal("invalid", "This link is not valid, or has been used already.")
  }

  /** Uses a mailed link up, which also proves that the address is the user's own. */
  async redeemLink(secret: string, purpose: LinkPurpose, change: Partial<Account> = {}): Promise<Account> {
    const account = await this.#table.put(() => ({
      ...this.behindLink(secret, purpose),
      ...change,
      isConfirmed: true,
      links: [],
    }))
    await this.#keepName(account)
    return account
  }

  async remove(id: string): Promise<void> {
    await this.#table.remove(id)
    await this.#names.remove(id)
  }

  /** Those who have signed up and never confirmed their address. */
  async removeOld(): Promise<void> {
    const isOver = ({ isConfirmed, createdAt, links }: Account) =>
      !isConfirmed && isLongAgo(createdAt) && !links.some(({ until }) => until > Date.now())
    for (const account of this.#table.all()) if (isOver(account)) await this.#table.remove(account.id, isOver)
  }

  async finished(): Promise<void> {
    await this.#table.finished()
    await this.#names.finished()
  }
}

function named<Named extends Pick<Account, "name" | "email">>(
  records: readonly Named[],
  nameOrEmail: string,
): Named[] {
  return records.filter(({ name, email }) =>
    nameOrEmail.includes("@") ? sameEmail(email, nameOrEmail) : sameName(name, nameOrEmail),
  )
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
