/*
 * Starts the whole application as a process of its own, with a test backend whose behaviour is
 * chosen by words in an environment variable, and checks start, quit, crash and update from the
 * outside. The backend prints its steps, and their order in the output is what most assertions
 * compare. A test calls start(), waits for a window or a dialog, acts through the control channel
 * or the page, and then awaits the exit. The current instance and its data folder are shared
 * module state, which the clean-up hook reads.
 */
import { existsSync, mkdtempSync, readFileSync, readlinkSync, rmSync, writeFileSync } from "node:fs"
import { tmpdir } from "node:os"
import { join } from "node:path"
import type { Page } from "@playwright/test"
import { afterEach, expect, test } from "vitest"
import { launchDesktop, type RunningDesktop } from "../../chromium-shell/testInterface.ts"

/**
 * Holds the instance that start() launched last; an earlier one in the same test must have ended
 * by itself.
 */
let running: RunningDesktop | undefined
let userData = ""
afterEach(async () => {
  // The process has to be gone before its data folder is removed, or it could still write there.
  await running?.end()
  rmSync(userData, { recursive: true, force: true, maxRetries: 5 })
})

/** Starts the application in production mode on a backend that says what is asked of it. */
function start(behaviour = ""): RunningDesktop {
  userData = mkdtempSync(join(tmpdir(), "desktop-"))
  running = launchDesktop({
    userData,
    program: import.meta.resolve("./testProgram.ts"),
    environment: { DESKTOP_IS_DEV: "0", TEST_BACKEND: behaviour },
  })
  return running
}

/**
 * Reads userData when called, so the marker file reaches the instance started last.
 */
const letStop = () => writeFileSync(join(userData, "may-stop"), "")
/**
 * Output of "backend: secrets" and "backend: start" on two lines gives ["secrets", "start"]; the
 * lookbehind leaves the prefix out, and no match gives an empty list.
 */
const said = ({ output }: RunningDesktop) => output().match(/(?<=backend: ).*/g) ?? []
/**
 * The array has to match in length too, so a second window in the list keeps the poll waiting.
 */
const untilWindow = (desktop: RunningDesktop) =>
  expect.poll(() => desktop.control.windows()).toMatchObject([{ title: "Kelvarin Studio", visible: true }])

test("backend and proxy start before the window; a proxy that won't stop does not cut the backend short", async () => {
  const desktop = start("refused stop")
  await untilWindow(desktop)
  expect(said(desktop)).toEqual(["secrets", "start", "proxy"])

  const page = await desktop.page("http://kelvarin.app.localhost")
  // The page must get its globals on a reload as well, not just on the first load.
  await page.reload()
  const globals = () =>
    page.evaluate(() => [
      window.__DESKTOP_API_URL__,
      window.__DESKTOP_LAUNCH_KEY__,
      window.__DESKTOP_MODE__,
      Reflect.get(window, "__IS_DEV__"),
      window.API_BASE_URL,
    ])
  const address = "http://127.0.0.1:1"
  await expect.poll(globals).toEqual([address, "launch-key", true, false, address])

  // A refused update leaves everything running.
  expect(await page.evaluate(() => window.desktopBridge?.updateInstall())).toMatchObject({ ok: false })
  // Four addresses with two targets make eight clicks; the file and smb links must open nothing.
  await followLinks(page, "file:///etc/passwd", "smb://host/x", "mailto:a@b.example", "http://away.example/")
  const opened = ["mailto:a@b.example", "http://away.example/"]
  // The pair appears twice in this order because followLinks goes through all addresses for one
  // target before it takes the next.
  await expect.poll(() => desktop.control.openedOutside()).toEqual([...opened, ...opened])
  // The page is still the application's own, so no "_self" click has navigated it away.
  expect(page.url()).toMatch(/^http:\/\/kelvarin\.app\.localhost/)
  expect(said(desktop)).toHaveLength(3)

  await desktop.control.pressTrayItem("Quit")
  expect(await desktop.exited).toBe(0)
  expect(said(desktop).at(-1)).toBe("stopped")
})

/** Presses each link twice: once as it is, once for a new window. */
async function followLinks(page: Page, ...addresses: readonly string[]): Promise<void> {
  for (const target of ["_self", "_blank"]) {
    for (const href of addresses) {
      await page.evaluate(
        properties => {
          const link = Object.assign(document.createElement("a"), properties)
          document.body.append(link)
          link.click()
        },
        { href, target },
      )
      // A link that opens nothing gives no sign of it.
      await new Promise(resolve => setTimeout(resolve, 200))
    }
  }
}

test("a failed start is in the crash log before the user has seen the reason", async () => {
  const desktop = start("failing start")
  await expect
    .poll(() => desktop.control.dialog())
    .toMatchObject({
      title: "Startup failed",
      message: expect.stringContaining("No free port"),
    })
  // The dialog is still unanswered here, which proves that the log is written first.
  expect(readFileSync(join(userData, "crash.log"), "utf8")).toContain("startupFailed: Error: No free port")
  await desktop.control.answerDialog("OK")
  expect(await desktop.exited).toBe(0)
})

test("closing the window during the shut-down changes nothing; a second quit ends at once", async () => {
  const desktop = start("held stop")
  await untilWindow(desktop)
  await desktop.control.quit()
  // The backend is still held, so this close meets #shutDown at "stopping" and must not end the
  // process early.
  await desktop.control.closeWindow("Kelvarin Studio")
  letStop()
  expect(await desktop.exited).toBe(0)
  expect(said(desktop).at(-1)).toBe("stopped")

  const impatient = start("held stop")
  await untilWindow(impatient)
  await impatient.control.quit()
  // The process may be gone before it can answer this request, so a rejection is expected and
  // dropped.
  void impatient.control.quit().catch(() => {})
  expect(await impatient.exited).toBe(0)
  // The second quit passes while the first still waits for the backend, so the last line is
  // missing.
  expect(said(impatient)).not.toContain("stopped")
})

test("a start that comes during the shut-down follows it, with its file", async () => {
  const desktop = start("held stop")
  const file = join(userData, "wine.ttl")
  writeFileSync(file, "")
  await untilWindow(desktop)
  await desktop.control.quit()
  const second = launchDesktop({
    userData,
    arguments: ["wine.ttl"],
    workingFolder: userData,
    program: import.meta.resolve("./testProgram.ts"),
    environment: { DESKTOP_IS_DEV: "0" },
  })
  // The second process has to hand over its command line while the first is still held; letStop()
  // before this would let the first one go too soon.
  expect(await second.exited).toBe(0)
  letStop()
  expect(await desktop.exited).toBe(0)
  // The new process is nobody's child.
  const holder = () => {
    try {
      return Number(readlinkSync(join(userData, "instance", "lock")))
    } catch {
      return undefined
    }
  }
  await expect.poll(holder).toBeDefined()
  const next = holder() ?? 0
  expect(next).not.toBe(desktop.process.pid)
  // The arguments in cmdline are separated by NUL. The second start was given the bare name, yet
  // the full path must be there, as the relaunch need not share its working folder.
  expect(readFileSync(`/proc/${next}/cmdline`, "utf8").split("\0")).toContain(file)
  // The clean-up hook knows nothing of this process, so the test ends it and waits for its lock to
  // go before the folder is removed.
  process.kill(next)
  await expect.poll(holder).toBeUndefined()
})

test("when Chromium crashes, the backend stops in order and the application ends", async () => {
  const desktop = start()
  await untilWindow(desktop)
  // The link's target ends in a hyphen and the process id: "host-4711" gives "4711".
  const [, chromium] = /-(\d+)$/.exec(readlinkSync(join(userData, "chromium", "SingletonLock"))) ?? []
  process.kill(Number(chromium), "SIGKILL")
  expect(await desktop.exited).toBe(0)
  expect(said(desktop).at(-1)).toBe("stopped")
})

test("a quit during the start is no failure", async () => {
  const early = start()
  // Chromium is on its way by then, and no window is there.
  await expect.poll(() => existsSync(join(userData, "chromium"))).toBe(true)
  await early.control.quit()
  expect(await early.exited, early.output()).toBe(0)
  // The next start() replaces userData, and the hook would then remove just the second folder.
  rmSync(userData, { recursive: true, force: true, maxRetries: 5 })

  const desktop = start("slow start")
  await expect.poll(() => said(desktop)).toContain("start")
  await desktop.control.quit()
  expect(await desktop.exited).toBe(0)
  expect(said(desktop).at(-1)).toBe("stopped")
  expect(() => readFileSync(join(userData, "crash.log"))).toThrow()
})

test("typing into a source text holds back an update and a quit, until the user has answered once", async () => {
  const desktop = start()
  await untilWindow(desktop)
  const page = await desktop.page("http://kelvarin.app.localhost")
  const type = () => page.evaluate(() => window.desktopBridge?.setUnsavedSource(true))
  await type()
  const question = () =>
    expect
      .poll(() => desktop.control.dialog())
      .toMatchObject({ message: "Something that you have typed is not saved" })

  // Not awaited yet: the promise settles once the question below has been answered.
  const update = page.evaluate(() => window.desktopBridge?.updateInstall())
  await question()
  await desktop.control.answerDialog("Go Back")
  expect(await update).toEqual({ ok: false, cancelled: true })

  // The answer has cleared the mark, so the text must be reported as unsaved again for the quit to
  // ask.
  await type()
  await desktop.control.quit()
  await question()
  await desktop.control.answerDialog("Go Back")
  expect(said(desktop)).not.toContain("stopped")
  // Nothing was typed since the last answer, so this quit goes through without a question.
  await desktop.control.quit()
  expect(await desktop.exited).toBe(0)
  expect(said(desktop).at(-1)).toBe("stopped")
})

test("two clicks on the splash's Quit stop the start and end the application without a word", async () => {
  const desktop = start("slow start")
  const splash = await desktop.page("file:")
  await splash.getByRole("button", { name: "Quit" }).dblclick()
  expect(await desktop.exited).toBe(0)
  expect(said(desktop)).toEqual(["secrets", "start", "stopped"])
  expect(() => readFileSync(join(userData, "crash.log"))).toThrow()
})

test("without a Java runtime nothing starts, and the download page opens on request", async () => {
  const desktop = start("no java")
  await expect.poll(() => desktop.control.dialog()).toMatchObject({ title: "Java not found" })
  await desktop.control.answerDialog("Open Download Page")
  expect(await desktop.exited).toBe(0)
  // The Java check comes before the backend's start, so not even its first step is printed.
  expect(said(desktop)).toEqual([])
})
