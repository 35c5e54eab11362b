import { type ChildProcess, spawn } from "node:child_process"
import { mkdtemp, rm } from "node:fs/promises"
import { createServer } from "node:net"
import { tmpdir } from "node:os"
import { join } from "node:path"
import { fileURLToPath } from "node:url"
import { test as base, type Page } from "@playwright/test"
import { launchDesktop, type RunningDesktop } from "../chromium-shell/testInterface.ts"

export { expect } from "@playwright/test"

/** The ontology server of one journey, with a data folder of its own. */
export interface Server {
  readonly address: string
  /** Calls the server as another program on the machine would. */
  request<Answer>(path: string, body?: unknown, method?: string): Promise<Answer>
  stop(signal?: NodeJS.Signals): Promise<void>
  start(): Promise<void>
}

interface Fixtures {
  readonly folder: string
  readonly server: Server
  /** The command line of the application's first start. */
  readonly desktopArguments: readonly string[]
  readonly desktop: RunningDesktop
  /** The application's main window. */
  readonly window: Page
}

/** Each journey gets an application of its own: server, desktop process and window. */
export const test = base.extend<Fixtures>({
  // biome-ignore lint/correctness/noEmptyPattern: Playwright reads the pattern
  folder: async ({}, use) => {
    const folder = await mkdtemp(join(tmpdir(), "kelvarin-journey-"))
    await use(folder)
    await rm(folder, { recursive: true, force: true, maxRetries: 5 })
  },
  server: async ({ folder }, use) => {
    const server = await startServer(join(folder, "server"))
    await use(server)
    await server.stop()
  },
  desktopArguments: [[], { option: true }],
  desktop: async ({ folder, server, desktopArguments }, use) => {
    const desktop = launchDesktop({
      userData: join(folder, "desktop"),
      arguments: desktopArguments,
      environment: {
        DESKTOP_IS_DEV: "1",
        DESKTOP_DEV_API_URL: server.address,
        DESKTOP_DEV_UI_URL: pageAddress(),
      },
    })
    await use(desktop)
    await desktop.end()
  },
  window: async ({ desktop }, use) => {
    const window = await desktop.page(pageAddress())
    await window.setViewportSize({ width: 1280, height: 800 })
    await use(window)
  },
})

export function pageAddress(): string {
  const address = process.env.KELVARIN_PAGE
  if (!address) throw new Error("The page is not served")
  return address
}

async function startServer(dataFolder: string): Promise<Server> {
  const port = await freePort()
  const address = `http://127.0.0.1:${port}`
  let child: ChildProcess
  const server: Server = {
    address,
    async request(path, body, method = body === undefined ? "GET" : "POST") {
      const answer = await fetch(address + path, {
        method,
        headers: { "Content-Type": "application/json" },
        ...(body !== undefined && { body: JSON.stringify(body) }),
      })
      if (!answer.ok) throw new Error(`${method} ${path}: ${answer.status} ${await answer.text()}`)
      return answer.json()
    },
    async start() {
      child = spawn(
        process.execPath,
        [
          "--import",
          "tsx",
          fileURLToPath(new URL("../ontology-server/program.ts", import.meta.url)),
          `--server.port=${port}`,
          `--kelvarin.data.dir=${dataFolder}`,
          "--kelvarin.desktop.mode=true",
        ],
        { stdio: ["ignore", "ignore", "inherit"] },
      )
      while (!(await fetch(`${address}/actuator/health`).catch(() => null))?.ok) {
        if (child.exitCode !== null) throw new Error(`The ontology server ended with ${child.exitCode}`)
        await new Promise(resolve => setTimeout(resolve, 50))
      }
    },
    async stop(signal = "SIGTERM") {
      if (child.exitCode !== null || child.signalCode !== null) return
      const ended = new Promise(resolve => child.once("exit", resolve))
      child.kill(signal)
      await ended
    },
  }
  await server.start()
  return server
}

function freePort(): Promise<number> {
  return new Promise((resolve, reject) => {
    const probe = createServer()
    probe.once("error", reject).listen(0, "127.0.0.1", () => {
      const address = probe.address()
      probe.close(() =>
        address && typeof address === "object" ? resolve(address.port) : reject(new Error()),
      )
    })
  })
}
