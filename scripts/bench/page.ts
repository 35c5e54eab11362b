/*
 * Measures the waiting times and memory of the page inside the real desktop window, driven by
 * Playwright against a local server and a fake model. Small watcher functions are put into the
 * page before a key is pressed; they time it there with the browser's own clock, so the way
 * between test and browser is not counted. The measurements share one page and run one after
 * another, each relying on the view that the previous one left.
 */
import { mkdtemp, readFile, rm } from "node:fs/promises"
import { tmpdir } from "node:os"
import { join } from "node:path"
import type { Page } from "@playwright/test"
import { launchDesktop } from "../../chromium-shell/testInterface.ts"
import servePage from "../../e2e/servePage.ts"
import { startServer } from "../../e2e/startServer.ts"
import { putFile } from "../askServer.ts"
import type { Measurement } from "../bench.ts"
import { startFakeModel } from "../fakeModel/startFakeModel.ts"
import { largeOntologyFile } from "../largeOntology.ts"

/** What a user of an ontology of 84,000 classes waits for, in the window of the desktop application. */
export async function measure(): Promise<Measurement[]> {
  const folder = await mkdtemp(join(tmpdir(), "kelvarin-page-bench-"))
  const stopPage = await servePage()
  const server = await startServer(join(folder, "server"))
  const model = await startFakeModel({ pause: 4 })
  const address = process.env.KELVARIN_PAGE ?? ""
  const desktop = launchDesktop({
    userData: join(folder, "desktop"),
    environment: { DESKTOP_IS_DEV: "1", DESKTOP_DEV_API_URL: server.address, DESKTOP_DEV_UI_URL: address },
  })
  try {
    const { project } = await server.request<{ project: { projectId: string } }>("/api/projects", {
      workspaceId: "desktop-workspace-local",
      name: "Bench",
      description: "",
      shareWith: null,
    })
    const content = await readFile(await largeOntologyFile())
    const fileId = await putFile(server.request, project.projectId, "large.ttl", content)
    const pid = `${project.projectId}--${fileId}`
    // The server loads the ontology now, so that the click below times the page and not the
    // loading.
    await server.request(`/api/ontology/warm/${pid}?timeoutMs=300000`, {})

    const page = await desktop.page(address)
    await page.setViewportSize({ width: 1280, height: 800 })
    // Applies from the next load on, before the page's own scripts, which is why the reload below
    // is needed. The stored chat is picked up by the same reload.
    await page.addInitScript(
      settings => Object.assign(window, { __KELVARIN_CONFIG__: settings }),
      model.settings,
    )
    await page.evaluate(keepLongChat, pid)
    await page.reload()
    await page.getByText("Bench", { exact: true }).click()
    await page.getByText("large.ttl").waitFor()

    const startTime = performance.now()
    await page.getByText("large.ttl").click()
    // The second row is awaited, as one row alone would not show that classes have arrived.
    await page.getByRole("treeitem").nth(1).waitFor()
    const opened = performance.now() - startTime
    // Lets the remaining requests finish, so that they don't disturb the next measurement.
    await page.waitForLoadState("networkidle")
    // The elements are awaited in the order they stand. Memory is therefore read before the source
    // view and the chat open, and the expression is typed after the assistant has switched back to
    // the Entities tab.
    return [
      { name: "class tree, once the server has it", value: opened, unit: "ms", aim: "under 1000 ms" },
      { name: "expanding a class", ...(await expandClasses(page)), aim: "under 100 ms" },
      { name: "a key in the search box, the slowest", ...(await typeSearches(page)), aim: "under 50 ms" },
      { name: "memory of the page", ...(await measureMemory(page)), aim: "under 500 MB" },
      ...(await talkToAssistant(page)),
      {
        name: "how an expression can go on, after a key",
        ...(await typeExpression(page)),
        aim: "under 50 ms",
      },
    ]
  } finally {
    // The window closes before the servers it talks to, and the folder that holds the data of both
    // goes last.
    await desktop.end()
    await model.close()
    await server.stop()
    await stopPage()
    await rm(folder, { recursive: true, force: true, maxRetries: 5 })
  }
}

interface Figure {
  readonly value: number
  readonly unit: string
}

/**
 * Must be even, because half of it is the index of the median: 20 of 0 to 39. An odd number would
 * give a fractional index and so NaN.
 */
const classes = 40

/** From the key until the subclasses are drawn; the median of classes from all over the tree. */
async function expandClasses(page: Page): Promise<Figure> {
  const times: number[] = []
  await page.getByRole("tree").focus()
  await page.keyboard.press("Home")
  while (times.length < classes) {
    await page.keyboard.press("ArrowDown")
    const isCollapsed = await page.evaluate(() => {
      // Focus stays on the tree itself, which names its current row by id in this attribute.
      const id = document.activeElement?.getAttribute("aria-activedescendant") ?? ""
      return document.getElementById(id)?.ariaExpanded === "false"
    })
    // Leaves and rows that are already open are passed over. After an expansion the next ArrowDown
    // enters the new subclasses, so the walk goes down into the tree.
    if (!isCollapsed) continue
    // The watcher has to be in place before the key. The handle refers to the object in the page,
    // whose `time` stays 0 until the rows are drawn.
    const expansion = await page.evaluateHandle(watchExpansion)
    await page.keyboard.press("ArrowRight")
    await page.waitForFunction(({ time }) => time > 0, expansion)
    times.push(await expansion.evaluate(({ time }) => time))
  }
  times.sort((one, other) => one - other)
  return { value: times[classes / 2] ?? Number.NaN, unit: "ms" }
}

/** Runs in the page: how long the next key takes until a row stands below the current one and is painted. */
function watchExpansion(): { time: number } {
  // Playwright sends a function like this to the page as text, so it can use only its own
  // variables and those of the browser, nothing from this module.
  const expansion = { time: 0 }
  addEventListener(
    "keydown",
    async ({ timeStamp }) => {
      // Looks once per frame. With the current row at level 2, a next row at level 3 ends the
      // loop. A missing row gives NaN, which compares as false, so the loop goes on.
      for (;;) {
        await new Promise(requestAnimationFrame)
        const rows = [...document.querySelectorAll("[role=treeitem]")]
        const activeId = document.activeElement?.getAttribute("aria-activedescendant")
        const active = rows.findIndex(({ id }) => id === activeId)
        if (Number(rows[active + 1]?.ariaLevel) > Number(rows[active]?.ariaLevel)) break
      }
      // The frame callback runs before painting, so a timer after it brings the end of the
      // measurement behind the paint. `timeStamp` and `performance.now` count from the same
      // origin.
      await new Promise(resolve => setTimeout(resolve))
      expansion.time = performance.now() - timeStamp
    },
    { once: true, capture: true },
  )
  return expansion
}

/** Runs in the page: the longest time that a key has taken since, until it was painted. */
function watchKeys(): { duration: number } {
  const found = { duration: 0 }
  // Relies on the browser's event timing, whose `duration` lasts until the next paint. Events
  // under 16 ms are not reported, so a result of 0 means that none took that long.
  new PerformanceObserver(list => {
    for (const { name, duration } of list.getEntries())
      if (/^(key|input)/.test(name)) found.duration = Math.max(found.duration, duration)
  }).observe({ type: "event", durationThreshold: 16 } as PerformanceObserverInit)
  return found
}

/** Types with pauses, so that the tree is filtered between the keys. */
async function typeSearches(page: Page): Promise<Figure> {
  // Each call makes a watcher with its own maximum, so the keys typed here and those typed to the
  // assistant are judged apart.
  const slowest = await page.evaluateHandle(watchKeys)
  const search = page.getByPlaceholder("Search classes...")
  for (const text of ["membrane", "cortex", "zz"]) {
    await search.fill("")
    await search.pressSequentially(text, { delay: 230 })
    // Lets the last key's entry reach the observer and the filtering finish before the box is
    // cleared.
    await page.waitForTimeout(500)
  }
  return { value: await slowest.evaluate(found => found.duration), unit: "ms" }
}

/** From the key until what the server offers for it is drawn; the median of an expression's keys. */
async function typeExpression(page: Page): Promise<Figure> {
  const section = page.getByRole("region", { name: "SubClass Of", exact: true })
  await section.getByRole("heading").getByRole("button").click()
  await page.getByRole("tab", { name: "Class expression editor" }).click()
  await page.getByRole("textbox", { name: "Class Expression" }).click()
  const times: number[] = []
  // Spaces count as keys too. The text has 24 characters, so the median below is at index 12; a
  // text of odd length would give NaN.
  for (const key of "part of some renal nerve") {
    const offer = await page.evaluateHandle(watchOffer)
    await page.keyboard.type(key)
    // Waits for each answer before the next key, so answers to different keys cannot overlap.
    await page.waitForFunction(({ time }) => time > 0, offer)
    times.push(await offer.evaluate(({ time }) => time))
  }
  await page.keyboard.press("Escape")
  times.sort((one, other) => one - other)
  return { value: times[times.length / 2] ?? Number.NaN, unit: "ms" }
}

/** Runs in the page: how long the next key takes until the server's answer to it is painted. */
function watchOffer(): { time: number } {
  const offer = { time: 0 }
  addEventListener(
    "keydown",
    ({ timeStamp }) => {
      // An entry for a request appears once its response is complete. The observer is made inside
      // the key handler and goes on until a matching one comes.
      new PerformanceObserver(async (list, observer) => {
        const answers = list.getEntries().filter(({ name }) => name.endsWith("/expression/complete"))
        // A request that began before this key belongs to an earlier one and is passed over.
        if (!answers.some(({ startTime }) => startTime >= timeStamp)) return
        // Disconnects before waiting for the paint, so a later request cannot overwrite the time.
        observer.disconnect()
        await new Promise(requestAnimationFrame)
        await new Promise(resolve => setTimeout(resolve))
        offer.time = performance.now() - timeStamp
      }).observe({ type: "resource" })
    },
    { once: true, capture: true },
  )
  return offer
}

/** Runs in the page: a chat of a hundred entries, found again when the ontology is opened. */
function keepLongChat(pid: string): void {
  const text = Array.from({ length: 12 }, (_, index) => `Paragraph ${index}, with **weight** and \`code\`.`)
  const answer = { role: "assistant", kind: "answer", text: text.join("\n\n"), contextUsed: [], usage: [] }
  // 50 pairs of question and answer make the hundred entries; `flat` below puts them into one list
  // in turn.
  const entries = Array.from({ length: 50 }, (_, index) => [
    { id: `question-${index}`, role: "user", text: "And then?", action: "ask" },
    { id: `answer-${index}`, ...answer },
  ])
  localStorage.setItem(
    `kelvarin.u.desktop-user-local.kelvarin.askAi.chat.${pid}`,
    JSON.stringify(entries.flat()),
  )
}

/** Beside the source of the whole ontology, with a long chat. */
async function talkToAssistant(page: Page): Promise<Measurement[]> {
  await page.getByRole("tab", { name: "Code View" }).click()
  await page.getByRole("button", { name: "Turtle", exact: true }).click()
  // The whole ontology's source has to be fetched and drawn first, hence the longer limit of a
  // minute.
  await page.locator(".code-line").first().waitFor({ timeout: 60_000 })
  await page.getByRole("button", { name: "Ask AI" }).click()
  await page.getByRole("button", { name: "Add API key" }).click()
  await page.getByLabel("Google Gemini API key").fill("gemini-key")
  await page.keyboard.press("Enter")
  await page.getByRole("button", { name: "Change key" }).waitFor()
  await page.keyboard.press("Escape")
  const message = page.getByRole("combobox", { name: "Message to the assistant" })
  const slowest = await page.evaluateHandle(watchKeys)
  await message.pressSequentially("Please give me a long answer", { delay: 60 })
  await page.waitForTimeout(300)
  const typing = await slowest.evaluate(found => found.duration)

  // Watching starts before the message is sent, so the first frames of the answer count as well.
  const frames = await page.evaluateHandle(watchFrames)
  await message.press("Enter")
  // Makes sure that the answer has begun. Otherwise the next wait could find no status element yet
  // and end at once.
  await page.getByRole("button", { name: "Cancel" }).waitFor()
  // Looked at twice a second, which costs no frames.
  await page.waitForFunction(() => !document.querySelector("[role=log] [role=status]"), null, {
    polling: 500,
  })
  // Sorted by number, so that the value at 95% can be taken: of 1000 frames the one at index 950,
  // leaving out the slowest 49.
  const times = await frames.evaluate(found => found.sort((one, other) => one - other))
  // Returns to the view in which `typeExpression` expects its section.
  await page.getByRole("tab", { name: "Entities" }).click()
  return [
    {
      name: "a key in the assistant's message box, the slowest",
      value: typing,
      unit: "ms",
      aim: "under 50 ms",
    },
    {
      name: "a frame while the assistant answers, 19 of 20",
      value: times[Math.floor(times.length * 0.95)] ?? Number.NaN,
      unit: "ms",
      aim: "17 ms, 60 a second",
    },
  ]
}

/** Runs in the page: how long each frame has taken since. */
function watchFrames(): number[] {
  const times: number[] = []
  // Runs on beside the caller, which gets the array at once while it keeps filling.
  void (async () => {
    // `last` moves on by the duration just recorded, so no time is lost between frames: from 100,
    // a frame at 117 records 17 and sets `last` to 117, and one at 150 then records 33.
    for (let last = performance.now(); ; last += times.at(-1) ?? 0) {
      await new Promise(requestAnimationFrame)
      times.push(performance.now() - last)
    }
  })()
  return times
}

/** All that the window's process holds; only Linux tells, elsewhere it is what the page's scripts hold. */
async function measureMemory(page: Page): Promise<Figure> {
  const browser = await page.context().browser()?.newBrowserCDPSession()
  const { processInfo = [] } = (await browser?.send("SystemInfo.getProcessInfo")) ?? {}
  const held = await Promise.all(
    processInfo
      .filter(({ type }) => type === "renderer")
      .map(async ({ id }) => {
        const status = await readFile(`/proc/${id}/status`, "utf8").catch(() => "")
        return Number(/VmRSS:\s*(\d+)/.exec(status)?.[1]) / 1024
      }),
  )
  // Takes the largest renderer process. With no process the maximum is -Infinity, and with an
  // unreadable status it is NaN; neither is above 0, so both lead to the script heap below.
  const value = Math.max(...held)
  if (value > 0) return { value, unit: "MB" }
  const session = await page.context().newCDPSession(page)
  await session.send("Performance.enable")
  const { metrics } = await session.send("Performance.getMetrics")
  const heap = metrics.find(({ name }) => name === "JSHeapUsedSize")?.value ?? Number.NaN
  // The heap size comes in bytes, unlike the kB of `/proc`.
  return { value: heap / 2 ** 20, unit: "MB" }
}
