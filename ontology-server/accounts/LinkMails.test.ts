/*
 * Runs `LinkMails` with account files in a temporary folder against a small SMTP server on this
 * machine, to show which failures lead to another try. The server counts the tries and reads the
 * secrets out of the mails it takes, while the accounts show whether a link still waits for its
 * mail. `ask` returns before anything is sent, so the tests poll for these signs.
 */
import { createServer } from "node:net"
import { createInterface } from "node:readline"
import { beforeEach, expect, onTestFinished, test, vi } from "vitest"
import { writePeople } from "../testPeople.ts"
import { temporaryFolder } from "../testServer.ts"
import { Accounts } from "./Accounts.ts"
import { LinkMails } from "./LinkMails.ts"
import { mailTexts } from "./mails.ts"
import { openAccountFiles } from "./openAccountFiles.ts"
import { Postbox } from "./Postbox.ts"

// `void` keeps the spy from being returned: Vitest would take a function returned here for a
// cleanup and call it.
beforeEach(() => void vi.spyOn(console, "error").mockImplementation(() => {}))

/** Answers each try to name a recipient as told, the last answer for good; `secrets` are those of the links that it took. */
async function mailServer(...answers: string[]) {
  const secrets: string[] = []
  let tries = 0
  const server = createServer(socket => {
    let isMail = false
    socket.on("error", () => {}).write("220 ready\r\n")
    createInterface({ input: socket }).on("line", line => {
      if (line.startsWith("RCPT")) {
        tries++
        const answer = answers.length > 1 ? answers.shift() : answers[0]
        return answer ? socket.write(`${answer}\r\n`) : socket.destroy()
      }
      // DATA is answered with 354 and the closing dot with 250; the lines of the mail between them
      // get no answer.
      if (line === ".") isMail = false
      else if (line === "DATA") isMail = true
      else if (isMail) return secrets.push(...(/token=3D(\S+)/.exec(line)?.slice(1) ?? []))
      return socket.write(isMail ? "354 go on\r\n" : "250 done\r\n")
    })
  })
  await new Promise<void>(resolve => server.listen(0, "127.0.0.1", resolve))
  onTestFinished(() => void server.close())
  const bound = server.address()
  const url = `smtp://127.0.0.1:${typeof bound === "object" && bound?.port}`
  return { secrets, url, tries: () => tries }
}

/**
 * The pause doubles with each failure: 20, 40, then 80 milliseconds here, where the default starts
 * at two minutes.
 */
async function open(folder: string, url: string, firstPause = 20) {
  const accounts = await Accounts.open(openAccountFiles(folder))
  const postbox = new Postbox(folder, { url, from: "studio@x.org" })
  const mails = new LinkMails(
    accounts,
    postbox,
    mailTexts(() => "http://x.org"),
    firstPause,
  )
  const close = async () => {
    // Comes before the postbox, so that a send that fails meanwhile sets no new timer.
    mails.close()
    await postbox.close()
  }
  onTestFinished(close)
  return {
    accounts,
    mails,
    close,
    ask: () => mails.sendUnnoticed("resetPassword", () => accounts.get("ann")),
  }
}

test("a mail that is postponed or breaks off comes later, also after a restart, with a link that works", async () => {
  const folder = await temporaryFolder()
  await writePeople(folder, { ann: null })
  const server = await mailServer("451 try again later", "", "451 try again later", "250 done")
  const first = await open(folder, server.url)
  first.ask()
  // Three tries use up three answers, which leaves `250 done` for the second start.
  await expect.poll(server.tries).toBe(3)
  await first.close()

  const { accounts } = await open(folder, server.url)
  await expect.poll(() => server.secrets.length).toBe(1)
  // Each try puts its link in the place of the unsent one before, so a single entry is left.
  const isUnsent = () => accounts.get("ann")?.links.map(({ unsentUntil }) => unsentUntil !== undefined)
  await expect.poll(isUnsent).toEqual([false])
  expect(accounts.behindLink(server.secrets[0]!, "resetPassword").id).toBe("ann")
})

test("a mail that is refused for good is not tried again", async () => {
  const folder = await temporaryFolder()
  await writePeople(folder, { ann: null })
  const server = await mailServer("550 no such user")
  const { accounts, ask } = await open(folder, server.url)
  ask()
  // An empty list does not match, so this waits until the link is there and settled.
  await expect
    .poll(() => accounts.get("ann")?.links.map(({ unsentUntil }) => unsentUntil))
    .toEqual([undefined])
  expect(server.tries()).toBe(1)
})
