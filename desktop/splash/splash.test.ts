import { type Browser, chromium, type Page } from "@playwright/test"
import { afterAll, beforeAll, expect, test } from "vitest"
import { findChromium } from "../../chromium-shell/findChromium.ts"
import { buildWindows } from "../scripts/buildWindows.ts"

let browser: Browser
beforeAll(async () => {
  await buildWindows()
  browser = await chromium.launch({ executablePath: findChromium() })
})
afterAll(() => browser.close())

/** The splash page with a bridge that notes the quit; `say` plays the desktop process. */
async function openSplash(): Promise<{ page: Page; say: (...lines: string[]) => Promise<void> }> {
  const page = await browser.newPage()
  // Installed before the page loads, so that its timers and its measure of elapsed time follow
  // runFor instead of real time.
  await page.clock.install()
  // Runs before the page's own scripts, which look for the bridge as they load.
  await page.addInitScript(() => {
    const bridge = {
      // Keeps the page's own callback on its window, where the function below finds it.
      onLog: (callback: unknown) => Object.assign(window, { say: callback }),
      quit: async () => Object.assign(window, { hasQuit: true }),
    }
    Object.assign(window, { splashBridge: bridge })
  })
  await page.goto(new URL("../dist/splash.html", import.meta.url).href)
  const say = (...lines: string[]) =>
    page.evaluate(texts => {
      for (const text of texts) Reflect.get(window, "say")("info", text)
    }, lines)
  return { page, say }
}

test("progress lines move the bar, and show as text in the details", async () => {
  const { page, say } = await openSplash()
  // The second line is markup on purpose: it must appear as characters, not become an element.
  await say("Dev mode — connecting…", "<img src=x onerror=alert(1)>")
  expect(await page.getByRole("progressbar").getAttribute("aria-valuenow")).toBe("100")
  await page.getByRole("button", { name: "Show details" }).click()
  expect(await page.getByRole("log").innerText()).toContain("<img src=x onerror=alert(1)>")
  await page.getByRole("button", { name: "Hide details" }).click()
  expect(await page.getByRole("log").isVisible()).toBe(false)
})

test("only two quick clicks quit", async () => {
  const { page } = await openSplash()
  const hasQuit = () => page.evaluate(() => Boolean(Reflect.get(window, "hasQuit")))
  // Without the exact match, "Click again to quit" would fit this name as well.
  await page.getByRole("button", { name: "Quit", exact: true }).click()
  // Just past the 3000 ms in which a second click counts, so the next click is a first one again.
  await page.clock.runFor(3100)
  await page.getByRole("button", { name: "Quit", exact: true }).click()
  expect(await hasQuit()).toBe(false)
  await page.getByRole("button", { name: "Click again to quit" }).click()
  expect(await hasQuit()).toBe(true)
  expect(await page.getByRole("button", { name: "Quitting…" }).isDisabled()).toBe(true)
})

test("a start that takes long says so", async () => {
  const { page } = await openSplash()
  // One second short of the 150 at which the note appears; two more seconds make 151, shown as
  // 2:31.
  await page.clock.runFor(149_000)
  expect(await page.getByText("taking longer than usual").isVisible()).toBe(false)
  await page.clock.runFor(2000)
  expect(await page.getByText("taking longer than usual").isVisible()).toBe(true)
  expect(await page.getByText("Elapsed 2:31").isVisible()).toBe(true)
})
