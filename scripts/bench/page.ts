import { mkdtemp, readFile, rm } from "node:fs/promises"
import { tmpdir } from "node:os"
import { join } from "node:path"
import type { Page } from "@playwright/test"
import { launchDesktop } from "../../chromium-shell/testInterface.ts"
import { passReleaseNotes } from "../../e2e/passReleaseNotes.ts"
import servePage from "../../e2e/servePage.ts"
import { startServer } from "../../e2e/startServer.ts"
import type { Measurement } from "../bench.ts"
import { largeOntologyFile } from "../largeOntology.ts"

/** What a user of an ontology of 84,000 classes waits for, in the window of the desktop application. */
export async function measure(): Promise<Measurement[]> {
  const folder = await mkdtemp(join(tmpdir(), "kelvarin-page-bench-"))
  const stopPage = await servePage()
  const server = await startServer(join(folder, "server"))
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
    const form = new FormData()
    form.append("file", new Blob([await readFile(await largeOntologyFile())]), "large.ttl")
    form.append("fileName", "large.ttl")
    const stored = await fetch(`${server.address}/api/projects/${project.projectId}/files`, {
      method: "POST",
      body: form,
    })
    const { fileId } = (await stored.json()) as { fileId: string }
    await server.request(`/api/ontology/warm/${project.projectId}--${fileId}?timeoutMs=300000`, {})

    const page = await desktop.page(address)
    await passReleaseNotes(page)
    await page.setViewportSize({ width: 1280, height: 800 })
    await page.reload()
    await page.getByText("Bench", { exact: true }).click()
    await page.getByText("large.ttl").waitFor()

    const startTime = performance.now()
    await page.getByText("large.ttl").click()
    await page.getByRole("treeitem").nth(1).waitFor()
    const opened = performance.now() - startTime
    await page.waitForLoadState("networkidle")
    return [
      { name: "class tree, once the server has it", value: opened, unit: "ms", aim: "under 1000 ms" },
      { name: "expanding a class", ...(await expandClasses(page)), aim: "under 100 ms" },
      { name: "a key in the search box, the slowest", ...(await typeSearches(page)), aim: "under 50 ms" },
      {
        name: "how an expression can go on, after a key",
        ...(await typeExpression(page)),
        aim: "under 50 ms",
      },
      { name: "memory of the page", ...(await measureMemory(page)), aim: "under 500 MB" },
    ]
  } finally {
    await desktop.end()
    await server.stop()
    await stopPage()
    await rm(folder, { recursive: true, force: true, maxRetries: 5 })
  }
}

interface Figure {
  readonly value: number
  readonly unit: string
}

const classes = 40

/** From the key until the subclasses are drawn; the median of classes from all over the tree. */
async function expandClasses(page: Page): Promise<Figure> {
  const times: number[] = []
  await page.getByRole("tree").focus()
  await page.keyboard.press("Home")
  while (times.length < classes) {
    await page.keyboard.press("ArrowDown")
    const isCollapsed = await page.evaluate(() => {
      const id = document.activeElement?.getAttribute("aria-activedescendant") ?? ""
      return document.getElementById(id)?.ariaExpanded === "false"
    })
    if (!isCollapsed) continue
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
  const expansion = { time: 0 }
  addEventListener(
    "keydown",
    async ({ timeStamp }) => {
      for (;;) {
        await new Promise(requestAnimationFrame)
        const rows = [...document.querySelectorAll("[role=treeitem]")]
        const activeId = document.activeElement?.getAttribute("aria-activedescendant")
        const active = rows.findIndex(({ id }) => id === activeId)
        if (Number(rows[active + 1]?.ariaLevel) > Number(rows[active]?.ariaLevel)) break
      }
      await new Promise(resolve => setTimeout(resolve))
      expansion.time = performance.now() - timeStamp
    },
    { once: true, capture: true },
  )
  return expansion
}

/** Types with pauses, so that the tree is filtered between the keys; the browser tells when each was painted. */
async function typeSearches(page: Page): Promise<Figure> {
  const slowest = await page.evaluateHandle(() => {
    const found = { duration: 0 }
    new PerformanceObserver(list => {
      for (const { name, duration } of list.getEntries())
        if (/^(key|input)/.test(name)) found.duration = Math.max(found.duration, duration)
    }).observe({ type: "event", durationThreshold: 16 } as PerformanceObserverInit)
    return found
  })
  const search = page.getByPlaceholder("Search classes...")
  for (const text of ["membrane", "cortex", "zz"]) {
    await search.fill("")
    await search.pressSequentially(text, { delay: 230 })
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
  for (const key of "part of some renal nerve") {
    const offer = await page.evaluateHandle(watchOffer)
    await page.keyboard.type(key)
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
      new PerformanceObserver(async (list, observer) => {
        const answers = list.getEntries().filter(({ name }) => name.endsWith("/expression/complete"))
        if (!answers.some(({ startTime }) => startTime >= timeStamp)) return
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
  const value = Math.max(...held)
  if (value > 0) return { value, unit: "MB" }
  const session = await page.context().newCDPSession(page)
  await session.send("Performance.enable")
  const { metrics } = await session.send("Performance.getMetrics")
  const heap = metrics.find(({ name }) => name === "JSHeapUsedSize")?.value ?? Number.NaN
  return { value: heap / 2 ** 20, unit: "MB" }
}
