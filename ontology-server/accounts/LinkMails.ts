import type { Account, LinkPurpose, MailedLink } from "./AccountStore.ts"
import type { Accounts } from "./Accounts.ts"
import type { MailTexts } from "./mails.ts"
import { isFinal, type Mail, type Postbox } from "./Postbox.ts"

const minute = 60_000
const longestPause = 60 * minute

/**
 * Mails that carry a link. One that is postponed is tried again, first soon and then less often, for as long as such a link holds;
 * after a restart, too. Each try makes a new link, so none lies on the disk.
 */
export class LinkMails {
  readonly #accounts: Accounts
  readonly #postbox: Postbox
  readonly #mails: MailTexts
  readonly #firstPause: number
  readonly #timers = new Set<NodeJS.Timeout>()
  #isClosed = false

  constructor(accounts: Accounts, postbox: Postbox, mails: MailTexts, firstPause = 2 * minute) {
    this.#accounts = accounts
    this.#postbox = postbox
    this.#mails = mails
    this.#firstPause = firstPause
    for (const { id, links } of accounts.all())
      for (const { hash, unsentUntil } of links) if (unsentUntil) this.#tryLater(id, hash)
  }

  /** For answers that must not show, by their time or otherwise, whether anybody gets a mail. */
  sendUnnoticed(purpose: LinkPurpose, find: () => Account | undefined): void {
    this.#postbox.workUnnoticed(async () => {
      const account = find()
      if (account) await this.#send(account, purpose)
    })
  }

  close(): void {
    this.#isClosed = true
    for (const timer of this.#timers) clearTimeout(timer)
  }

  async #send(account: Account, purpose: LinkPurpose, tries = 0, former?: MailedLink): Promise<void> {
    const { secret, hash } = await this.#accounts.newLink(account, purpose, former)
    try {
      await this.#postbox.send(this.#write(account, purpose, secret))
    } catch (error) {
      if (isFinal(error)) await this.#accounts.linkIsSettled(account.id, hash)
      else this.#tryLater(account.id, hash, tries)
      throw error
    }
    await this.#accounts.linkIsSettled(account.id, hash)
  }

  #tryLater(accountId: string, hash: string, tries = 0): void {
    if (this.#isClosed) return
    const pause = Math.min(longestPause, this.#firstPause * 2 ** tries)
    const timer = setTimeout(() => {
      this.#timers.delete(timer)
      this.#postbox.workUnnoticed(async () => {
        const account = this.#accounts.get(accountId)
        // Whoever has confirmed the address or set a password by another link has none left.
        const link = account?.links.find(link => link.hash === hash)
        if (account && link?.unsentUntil && link.unsentUntil > Date.now())
          await this.#send({ ...account, ...link.chosen }, link.purpose, tries + 1, link)
      })
    }, pause).unref()
    this.#timers.add(timer)
  }

  #write(account: Account, purpose: LinkPurpose, secret: string): Mail {
    if (purpose === "resetPassword") return this.#mails.resetPassword(account, secret)
    const holder = this.#accounts.holder(account.email)
    if (holder) return this.#mails.addressInUse(holder)
    return this.#mails.confirmAddress({ ...account, name: this.#accounts.freeName(account) }, secret)
  }
}
