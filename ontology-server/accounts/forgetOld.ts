import { readdir, rm } from "node:fs/promises"
import { join } from "node:path"
import type { Accounts } from "./Accounts.ts"
import type { Invitations } from "./Invitations.ts"
import { isLongAgo } from "./isLongAgo.ts"
import { mailFolder, timeInName } from "./Postbox.ts"

/** Removes what nobody has come back for: sign-ups without a confirmed address, unanswered invitations, mails for the folder. */
export async function forgetOld(
  dataFolder: string,
  accounts: Accounts,
  invitations: Invitations,
): Promise<void> {
  await accounts.removeOld()
  await invitations.removeOld()
  const folder = mailFolder(dataFolder)
  for (const name of await readdir(folder).catch(() => []))
    if (isLongAgo(timeInName(name))) await rm(join(folder, name), { force: true })
}
