import { mkdtemp, readdir, readFile, rm } from "node:fs/promises"
import { tmpdir } from "node:os"
import { join } from "node:path"
import { type BrowserContextOptions, test as base, chromium, type Page } from "@playwright/test"
import { findChromium } from "../chromium-shell/findChromium.ts"
import { tokenFor, tokenSecret, writePeople } from "../ontology-server/testPeople.ts"
import { askServer, putFile, sendTo } from "../scripts/askServer.ts"
import { type Server, startServer } from "./startServer.ts"

export { expect } from "@playwright/test"

/** A server for many people, which also serves the page. */
export interface Team {
  readonly address: string
  /** Of the account "admin". */
  readonly administratorPassword: string
  readonly server: Server
  /** Holds the server's data. */
  readonly folder: string
  /** The page as somebody opens it in a browser of their own; one of the `people` is signed in already. */
  openPage(path?: string, person?: string, device?: BrowserContextOptions): Promise<Page>
  /** Asks the server in somebody's name. */
  ask(person: string, method: string, path: string, body?: object): Promise<Response>
  /** Puts a text as a file into a new project that all members share; gives the ontology's id. */
  shareFile(owner: string, projectName: string, fileName: string, content: string): Promise<string>
  /** The link in the newest mail to an address, as soon as there is one that is not `former`. */
  linkMailedTo(address: string, former?: string): Promise<string>
}

interface Fixtures {
  /** Who has an account from the start, with their role in the workspace "lab". */
  readonly people: Parameters<typeof writePeople>[1]
  /** Pages of other origins that may ask the server. */
  readonly allowedOrigins: readonly string[]
  readonly team: Team
}

export const test = base.extend<Fixtures>({
  people: [{}, { option: true }],
  allowedOrigins: [[], { option: true }],
  team: async ({ people, allowedOrigins }, use) => {
    const folder = await mkdtemp(join(tmpdir(), "kelvarin-team-"))
    const administratorPassword = "Correct=Horse1"
    if (Object.keys(people).length > 0) await writePeople(folder, people)
    const server = await startServer(folder, {
      switches: address => [`--app.page=${process.env.KELVARIN_PAGE_FOLDER}`, `--app.base-url=${address}`],
      environment: {
        JWT_SECRET: tokenSecret,
        APP_ADMIN_PASSWORD: administratorPassword,
        KELVARIN_ALLOWED_ORIGINS: allowedOrigins.join(),
      },
    })
    const browser = await chromium.launch({ executablePath: findChromium() })
    const ask: Team["ask"] = (person, method, path, body) =>
      sendTo(server.address, path, { method, body, token: tokenFor(person) })
    await use({
      address: server.address,
      ask,
      async shareFile(owner, name, fileName, content) {
        const askAsOwner = askServer(server.address, tokenFor(owner))
        const { project } = await askAsOwner("/api/projects", { workspaceId: "lab", name, shareWith: "all" })
        return `${project.projectId}--${await putFile(askAsOwner, project.projectId, fileName, content)}`
      },
      server,
      folder,
      administratorPassword,
      async openPage(path = "/", person, device = { viewport: { width: 1280, height: 800 } }) {
        const context = await browser.newContext(device)
        // Else a button that never comes would use up the time of the whole journey.
        context.setDefaultTimeout(120_000)
        // Nobody could answer the system's own dialog; without it the browser just downloads.
        await context.addInitScript(() => Reflect.deleteProperty(window, "showSaveFilePicker"))
        if (person)
          await context.addInitScript(
            token => localStorage.setItem("authToken", token),
            tokenFor(person, tokenSecret, 0, "lab", people[person]),
          )
        const page = await context.newPage()
        await page.goto(server.address + path)
        return page
      },
      async linkMailedTo(address, former) {
        for (;;) {
          const link = /https?:\S+/.exec(await newestMailTo(address, join(folder, "mail")))?.[0]
          if (link && link !== former) return link
          await new Promise(resolve => setTimeout(resolve, 50))
        }
      },
    })
    await browser.close()
    await server.stop()
    await rm(folder, { recursive: true, force: true, maxRetries: 5 })
  },
})

async function newestMailTo(address: string, folder: string): Promise<string> {
  const names = await readdir(folder).catch(() => [])
  for (const name of names.sort().reverse()) {
    const mail = await readFile(join(folder, name), "utf8")
    if (mail.startsWith(`To: ${address}\n`)) return mail
  }
  return ""
}
