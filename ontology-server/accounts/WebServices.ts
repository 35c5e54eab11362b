import { Accounts, newPassword } from "./Accounts.ts"
import { Brakes } from "./Brakes.ts"
import { forgetOld } from "./forgetOld.ts"
import { Invitations } from "./Invitations.ts"
import { LinkMails } from "./LinkMails.ts"
import { Maintenance } from "./Maintenance.ts"
import { type MailTexts, mailTexts } from "./mails.ts"
import { openAccountFiles } from "./openAccountFiles.ts"
import { type MailServer, Postbox } from "./Postbox.ts"
import { Sessions } from "./Sessions.ts"
import { Workspaces } from "./Workspaces.ts"

const day = 24 * 60 * 60 * 1000

export interface WebSettings {
  /** Signs the sessions. */
  readonly tokenSecret: string
  /** Makes the account "admin" when there is no administrator yet. */
  readonly administratorPassword?: string
  /** The address under which people open the page, for links in mails; the server's own without it. */
  readonly site?: string
  /** Holds the built page, served from the same address. */
  readonly pageFolder?: string
  /** False: whoever signs up is signed in at once, with whatever address. */
  readonly confirmAddresses?: boolean
  /** Without one, mails are written into the data folder. */
  readonly mailServer?: MailServer
  /** Of the first administrator. */
  readonly administratorEmail?: string
  /** How many bytes the files in all workspaces of one account may take. */
  readonly storageLimit?: number
}

/** What only the web settings have, where many people work instead of one. */
export interface WebServices {
  readonly accounts: Accounts
  readonly workspaces: Workspaces
  readonly invitations: Invitations
  readonly sessions: Sessions
  readonly brakes: Brakes
  readonly maintenance: Maintenance
  readonly postbox: Postbox
  readonly linkMails: LinkMails
  readonly mails: MailTexts
  readonly confirmAddresses: boolean
  readonly storageLimit?: number
  close(): Promise<void>
}

export async function openWebServices(
  dataFolder: string,
  ownAddress: () => string,
  {
    tokenSecret,
    site,
    administratorPassword,
    administratorEmail = "admin@localhost",
    confirmAddresses = true,
    mailServer,
    storageLimit,
  }: WebSettings,
): Promise<WebServices> {
  const store = openAccountFiles(dataFolder)
  const accounts = await Accounts.open(store)
  const workspaces = await Workspaces.open(store, accounts)
  const invitations = await Invitations.open(store, workspaces)
  const maintenance = await Maintenance.open(store)
  const postbox = new Postbox(dataFolder, mailServer)
  const mails = mailTexts(() => site ?? ownAddress())
  const linkMails = new LinkMails(accounts, postbox, mails)
  if (administratorPassword && !accounts.hasAdministrator())
    await accounts.create({
      name: "admin",
      email: administratorEmail,
      isAdministrator: true,
      isConfirmed: true,
      ...(await newPassword(administratorPassword)),
    })
  const tidyUp = () =>
    postbox.workUnnoticed(
      () => forgetOld(dataFolder, accounts, invitations),
      "Old sign-ups, invitations and mails could not be removed:",
    )
  tidyUp()
  const tidying = setInterval(tidyUp, day).unref()
  return {
    accounts,
    workspaces,
    invitations,
    sessions: new Sessions(tokenSecret, accounts, workspaces),
    brakes: new Brakes(),
    maintenance,
    postbox,
    linkMails,
    mails,
    confirmAddresses,
    ...(storageLimit !== undefined && { storageLimit }),
    async close() {
      clearInterval(tidying)
      linkMails.close()
      await postbox.close()
      for (const table of [accounts, workspaces, invitations, maintenance]) await table.finished()
    },
  }
}
