import { mkdtemp, rm } from "node:fs/promises"
import { tmpdir } from "node:os"
import { join } from "node:path"
import { test as base, expect, type Locator, type Page } from "@playwright/test"
import { launchDesktop, type RunningDesktop } from "../chromium-shell/testInterface.ts"
import { putFile } from "../scripts/askServer.ts"
import { type Server, startServer } from "./startServer.ts"

export type { Server }
export { expect }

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
    const desktop = startDesktop(folder, server, desktopArguments)
    await use(desktop)
    await desktop.end()
  },
  window: async ({ desktop }, use) => {
    const window = await desktop.page(pageAddress())
    await window.setViewportSize({ width: 1280, height: 800 })
    await use(window)
  },
})

/** Starts the application, or starts it again with all that it had kept. */
export function startDesktop(
  folder: string,
  server: Server,
  desktopArguments: readonly string[],
): RunningDesktop {
  return launchDesktop({
    userData: join(folder, "desktop"),
    arguments: desktopArguments,
    environment: {
      DESKTOP_IS_DEV: "1",
      DESKTOP_DEV_API_URL: server.address,
      DESKTOP_DEV_UI_URL: pageAddress(),
    },
  })
}

/** Presses Enter on a button, as soon as it takes the focus: what still loads or is being saved takes none. */
export async function pressEnter(button: Locator): Promise<void> {
  await focusOn(button)
  await button.press("Enter")
}

export async function focusOn(target: Locator): Promise<void> {
  await expect(async () => {
    await target.focus()
    await expect(target).toBeFocused({ timeout: 300 })
  }).toPass()
}

/** Writes a word with an input method: the Enter that accepts it is the method's own. */
export async function compose(page: Page, word: string): Promise<void> {
  const device = await page.context().newCDPSession(page)
  const { length } = word
  await device.send("Input.imeSetComposition", { text: word, selectionStart: length, selectionEnd: length })
  const enter = { key: "Enter", code: "Enter", windowsVirtualKeyCode: 229 }
  await device.send("Input.dispatchKeyEvent", { type: "rawKeyDown", ...enter })
  await device.send("Input.insertText", { text: word })
}

/** Opens a text as the file of a new project. */
export async function openNewFile(
  page: Page,
  server: Server,
  projectName: string,
  fileName: string,
  content: string,
): ReturnType<typeof storeFile> {
  const stored = await storeFile(server, projectName, fileName, content)
  await page.reload()
  for (const name of [projectName, fileName]) await page.getByRole("button", { name, exact: true }).click()
  return stored
}

/** Puts a text as a file into a new project. */
export async function storeFile(
  server: Server,
  projectName: string,
  fileName: string,
  content: string,
): Promise<{ readonly projectId: string; readonly fileId: string }> {
  const { project } = await server.request<{ project: { projectId: string } }>("/api/projects", {
    workspaceId: "desktop-workspace-local",
    name: projectName,
    description: "",
    shareWith: null,
  })
  const { projectId } = project
  return { projectId, fileId: await putFile(server.request, projectId, fileName, content) }
}

/** The ontology in functional syntax, line by line. */
export async function exportOf(server: Server, ontologyId: string): Promise<readonly string[]> {
  const answer = await fetch(`${server.address}/api/ontology/export/${ontologyId}?format=functional`)
  return (await answer.text()).split("\n").filter(Boolean).sort()
}

export function pageAddress(): string {
  const address = process.env.KELVARIN_PAGE
  if (!address) throw new Error("The page is not served")
  return address
}
