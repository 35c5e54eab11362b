/*
 * Starts the desktop application with its own backend and ends it in different ways: by a quit, by
 * killing one of its processes, and from the splash. Each test has a data folder that ties its
 * parts together: children.json in it gives the process ids, command lines that contain its path
 * show what is still running, and a second start in it meets what the first has left.
 */
import { execFileSync } from "node:child_process"
import { readFileSync } from "node:fs"
import { join } from "node:path"
import type { Page } from "@playwright/test"
import { launchDesktop, type RunningDesktop } from "../chromium-shell/testInterface.ts"
import { isAlive } from "../desktop/services/ProcessGuard.ts"
import { expect, test } from "./application.ts"

/** The application as it is installed: with a backend of its own and the page that it was built with. */
const ownPage = "http://kelvarin.app.localhost"

// The tests run one after another, so they can share the one port offset below without competing
// for ports.
test.describe.configure({ mode: "serial" })

// Copies that start at the same moment must not choose the same ports.
const portOffset = 1000 + Math.floor(Math.random() * 10_000)

/**
 * Every start uses the same offset, a number from 1000 to 10999, so a second start in a test wants
 * the same ports as the first.
 */
const start = (folder: string) =>
  launchDesktop({
    userData: folder,
    environment: { DESKTOP_IS_DEV: "0", KELVARIN_PORT_OFFSET: String(portOffset) },
  })

/**
 * The heading shows that the page is ready to use, so callers can go on to click or to read the
 * list of processes.
 */
async function openWindow(desktop: RunningDesktop): Promise<Page> {
  const page = await desktop.page(ownPage)
  await expect(page.getByRole("heading", { name: "My projects" })).toBeVisible()
  return page
}

/** The backend's processes by their names. */
function childrenIn(folder: string): Record<string, number> {
  const { entries }: { entries: { name: string; pid: number }[] } = JSON.parse(
    readFileSync(join(folder, "children.json"), "utf8"),
  )
  // If a name occurred twice, only the last process id would be kept.
  return Object.fromEntries(entries.map(({ name, pid }) => [name, pid]))
}

/**
 * With -ww the command lines are not cut off, so a folder late in a long line is still found. The
 * ps call does not match itself, because the folder is not among its arguments.
 */
const processesOf = (folder: string) =>
  execFileSync("ps", ["-ww", "-eo", "args="], { encoding: "utf8" })
    .split("\n")
    .filter(line => line.includes(folder))

test("a killed ontology server comes back with everything that it had answered; a quit leaves no process", async ({
  folder,
}) => {
  const desktop = start(folder)
  try {
    const page = await openWindow(desktop)
    const { address, ontology } = await page.evaluate(createOntology)
    const answered: string[] = []
    // A label is noted only once the server has confirmed it, so the list holds exactly what must
    // survive the kill. A refused connection would make fetch throw and fail the test: the address
    // has to keep answering, if only with an error status.
    const edit = async (number: number) => {
      const label = `Class ${number}`
      const ops = [{ type: "createClass", iri: `http://x.org/p#C${number}`, label }]
      const answer = await fetch(`${address}/api/ontology/mutations/${ontology}`, {
        method: "POST",
        headers: { "Content-Type": "application/json" },
        body: JSON.stringify({ ops }),
      })
      if (answer.ok) answered.push(label)
      return answer.ok
    }
    // The body runs after a successful edit, so Class 0 to Class 20 are confirmed when the process
    // is killed. Edits then go on without a pause until one is turned down, which puts some of
    // them close to the crash.
    for (let number = 0; await edit(number); number++) {
      if (number === 20) process.kill(childrenIn(folder).Desktop ?? 0, "SIGKILL")
    }
    await expect(page.getByText("The Kelvarin backend stopped unexpectedly.")).toBeVisible()
    await expect.poll(() => desktop.control.notifications()).toHaveLength(1)
    expect(JSON.stringify(await desktop.control.notifications())).toContain(
      "The Kelvarin backend is running again.",
    )
    const all = await fetch(`${address}/api/ontology/classes/all/${ontology}?limit=1000`)
    const classes = JSON.stringify(await all.json())
    expect(answered.length).toBeGreaterThan(19)
    // The closing quote keeps "Class 1" from being found in "Class 10".
    for (const label of answered) expect(classes).toContain(`"${label}"`)

    await page.getByRole("button", { name: "OK" }).click()
    await page.reload()
    for (const name of ["Cellar", "cellar.ofn"]) await page.getByRole("button", { name, exact: true }).click()
    await expect(page.getByRole("treeitem", { name: "Class 7" })).toBeVisible()
    // The address ends like that of a file now.
    await page.reload()
    await expect(page.getByRole("treeitem", { name: "Class 7" })).toBeVisible()
    await desktop.control.quit()
    expect(await desktop.exited).toBe(0)
    expect(processesOf(folder)).toEqual([])
  } finally {
    await desktop.end()
  }
})

test("after the desktop process was killed the next start ends what it has left, and works", async ({
  folder,
}) => {
  const killed = start(folder)
  await openWindow(killed)
  // The ids are read before the kill, while the list still describes the first run.
  const leftovers = Object.values(childrenIn(folder))
  // SIGKILL cannot be caught, so the desktop process gets no chance to end its children itself.
  killed.process.kill("SIGKILL")
  await killed.exited
  // Some children must have outlived the kill. Otherwise the check after the next start would hold
  // without that start having ended anything.
  expect(leftovers.filter(isAlive)).not.toEqual([])
  const next = start(folder)
  try {
    await openWindow(next)
    expect(leftovers.filter(isAlive)).toEqual([])
  } finally {
    await next.end()
  }
})

test("a start that is called off on the splash leaves nothing, and the next one works", async ({
  folder,
}) => {
  const cancelled = start(folder)
  const splash = await cancelled.page("file:")
  await splash.getByRole("button", { name: "Show details" }).click()
  await expect(splash.getByText("Starting Desktop service")).toBeVisible()
  // The second click may come while the application is already shutting down, and the exit code
  // has to be 0 all the same.
  await splash.getByRole("button", { name: "Quit" }).dblclick()
  expect(await cancelled.exited).toBe(0)
  expect(processesOf(folder)).toEqual([])
  const next = start(folder)
  try {
    await openWindow(next)
  } finally {
    await next.end()
  }
})

/** Runs in the page: an empty ontology, made by the way that the page's own requests take. */
async function createOntology() {
  // Playwright sends this function to the page as source text, so it can use only what is in its
  // own body or in the page. What it returns has to be serialisable.
  const address = window.__DESKTOP_API_URL__ ?? ""
  const post = async (path: string, body: object) => {
    const headers = { "Content-Type": "application/json" }
    const answer = await fetch(address + path, { method: "POST", headers, body: JSON.stringify(body) })
    return answer.json()
  }
  const { project } = await post("/api/projects", { name: "Cellar" })
  const content = "Prefix(:=<http://x.org/p#>)\nOntology(<http://x.org/p>)"
  const { fileId } = await post(`/api/projects/${project.projectId}/files`, {
    fileName: "cellar.ofn",
    fileData: `data:;base64,${btoa(content)}`,
  })
  // The server addresses an ontology by its project and file ids joined with two hyphens, so both
  // have to exist before this request.
  const ontology = `${project.projectId}--${fileId}`
  await post(`/api/ontology/warm/${ontology}`, {})
  return { address, ontology }
}
