/*
 * Starts the application as a process of its own and measures the time until its projects page
 * shows, once from the sources and once as packaged. Each variant starts twice in the same data
 * folder, and the second time counts. The page is found through the debugging port that Chromium
 * writes into its user data folder, to which Playwright then connects.
 */
import { spawn } from "node:child_process"
import { mkdtemp, readFile, rm } from "node:fs/promises"
import { tmpdir } from "node:os"
import { join } from "node:path"
import { fileURLToPath } from "node:url"
import { chromium, type Page } from "@playwright/test"
import type { Measurement } from "../bench.ts"

const commands = {
  development: { file: "start.ts", aim: "under 3000 ms" },
  installed: { file: "startPackaged.ts", aim: "under 6000 ms" },
}

/** From the command until the user's projects can be seen; the second start, since the first one builds things. */
export async function measure(): Promise<Measurement[]> {
  const measurements: Measurement[] = []
  for (const [name, { file, aim }] of Object.entries(commands)) {
    const folder = await mkdtemp(join(tmpdir(), "kelvarin-start-bench-"))
    // The same for both, since it stands in the page.
    const port = 20_000 + Math.floor(Math.random() * 20_000)
    // Its time is dropped; what it leaves in the folder is what the second start finds.
    await start(file, folder, port)
    measurements.push({ name: `start, ${name}`, value: await start(file, folder, port), unit: "ms", aim })
    await rm(folder, { recursive: true, force: true, maxRetries: 5 })
  }
  return measurements
}

async function start(file: string, folder: string, port: number): Promise<number> {
  const userData = join(folder, "desktop")
  const active = join(userData, "chromium", "DevToolsActivePort")
  // A file left by the first start would name a port that is gone, and mainPage would connect to
  // that.
  await rm(active, { force: true })
  const startTime = performance.now()
  const program = fileURLToPath(new URL(`../${file}`, import.meta.url))
  const application = spawn(process.execPath, ["--import", "tsx", program], {
    env: {
      ...process.env,
      KELVARIN_DATA_DIR: folder,
      KELVARIN_SERVER_PORT: String(port),
      KELVARIN_PAGE_PORT: String(port + 1),
      KELVARIN_PORT_OFFSET: String(port - 18_000),
      KELVARIN_SYNC_PORT: "0",
      SHELL_USER_DATA: userData,
      SHELL_HEADLESS: "1",
      SHELL_WATCHED: "1",
    },
    stdio: "ignore",
  })
  // Listens before anything can end the process, so that its exit cannot be missed below.
  const ended = new Promise(resolve => application.once("exit", resolve))
  try {
    await (await mainPage(active)).getByRole("heading", { name: "My projects" }).waitFor()
    return performance.now() - startTime
  } finally {
    // Waiting for the end lets go of ports and folder before the next start or the removal.
    application.kill("SIGTERM")
    await ended
  }
}

async function mainPage(active: string): Promise<Page> {
  for (;;) {
    const [port, path] = (await readFile(active, "utf8").catch(() => "")).split("\n")
    // Until the file is there with both lines, port and path, it is read again every 20 ms.
    if (!port || !path) {
      await new Promise(resolve => setTimeout(resolve, 20))
      continue
    }
    const browser = await chromium.connectOverCDP(`ws://127.0.0.1:${port}${path}`)
    const [context] = browser.contexts()
    for (;;) {
      // Passes over pages without a web address, such as about:blank.
      const page = context?.pages().find(open => open.url().startsWith("http"))
      if (page) return page
      await new Promise(resolve => setTimeout(resolve, 20))
    }
  }
}
