import { mkdir } from "node:fs/promises"
import { join } from "node:path"
import { setTimeout as wait } from "node:timers/promises"
import { createTransport } from "nodemailer"
import { writeFlushed } from "../disk/replaceFile.ts"
import { newId } from "../projects/ids.ts"
import { Refusal } from "../Refusal.ts"

export interface Mail {
  readonly to: string
  readonly subject: string
  readonly text: string
}

export interface MailServer {
  /** `smtp://user:password@host:port`, or `smtps:`. */
  readonly url: string
  readonly from: string
}

/** How long mails may still take when the server closes. */
const lastMails = 3_000
const shownFor = 60_000

/** Sends mails, or writes them into a folder when there is no mail server. */
export class Postbox {
  /** Else whoever runs the server has to pass on what lies in the folder. */
  readonly sendsMails: boolean
  readonly #deliver: (mail: Mail) => Promise<unknown>
  readonly #underWay = new Set<Promise<void>>()
  #brokenAt = 0

  constructor(dataFolder: string, server?: MailServer) {
    this.sendsMails = server !== undefined
    this.#deliver = server ? toServer(server) : toFolder(mailFolder(dataFolder))
  }

  async send(mail: Mail): Promise<void> {
    try {
      await this.#deliver(mail)
      this.#brokenAt = 0
    } catch (error) {
      // What one recipient's server says would tell something about that address.
      if (!isAboutRecipient(error)) this.#brokenAt = Date.now()
      throw error
    }
  }

  /** For people who wait for a mail: says so when none could be sent lately, whoever it was for. */
  refuseWhileBroken(): void {
    if (Date.now() - this.#brokenAt < shownFor)
      throw new Refusal("failed", "Mails cannot be sent at the moment. Please try again later.")
  }

  /** Sends mails while nobody waits for them. */
  workUnnoticed(work: () => Promise<void>, failure = "A mail could not be sent:"): void {
    const sending = work()
      .catch(error => console.error(failure, error))
      .finally(() => this.#underWay.delete(sending))
    this.#underWay.add(sending)
  }

  async close(): Promise<void> {
    const giveUp = new AbortController()
    await Promise.race([
      Promise.all(this.#underWay),
      wait(lastMails, undefined, { signal: giveUp.signal }).catch(() => {}),
    ])
    giveUp.abort()
  }
}

function isAboutRecipient(error: unknown): boolean {
  return codeOf(error) === "EENVELOPE"
}

/** A mail server that has refused this mail will do so again; one that is busy, gone or wrongly set up will not for ever. */
export function isFinal(error: unknown): boolean {
  return codeOf(error) !== "EAUTH" && Number(Object(error).responseCode) >= 500
}

function codeOf(error: unknown): unknown {
  return Object(error).code
}

function toServer({ url, from }: MailServer): (mail: Mail) => Promise<unknown> {
  const transport = createTransport(url, { from })
  // As a record, an address cannot be taken for a list of several.
  return mail => transport.sendMail({ ...mail, to: { name: "", address: mail.to } })
}

export function mailFolder(dataFolder: string): string {
  return join(dataFolder, "mail")
}

/** When a mail in the folder was written. */
export function timeInName(name: string): string {
  return name.replace(/^([\d-]+T\d\d)-(\d\d)-([\d.]+Z).*/, "$1:$2:$3")
}

function toFolder(folder: string): (mail: Mail) => Promise<unknown> {
  return async ({ to, subject, text }) => {
    await mkdir(folder, { recursive: true, mode: 0o700 })
    const name = `${new Date().toISOString().replaceAll(":", "-")}-${newId(6)}.txt`
    await writeFlushed(join(folder, name), `To: ${to}\nSubject: ${subject}\n\n${text}\n`)
  }
}
