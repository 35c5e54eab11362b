/*
 * Runs StartupCache against a backend laid out once in a temporary folder, with a fresh folder of
 * user data for each test. `launch` builds a cache with delays of 10 ms and, unless a test says
 * otherwise, ample disk and memory, so that a training begins almost at once. `prepareCds` answers
 * before the training has ended, so the tests poll the collected log lines or the cache folder to
 * learn how far it has come. Launches within one test share both folders, and so the second finds
 * what the first has built.
 */
import {
  existsSync,
  mkdtempSync,
  readdirSync,
  readFileSync,
  rmSync,
  utimesSync,
  writeFileSync,
} from "node:fs"
import { tmpdir } from "node:os"
import { join } from "node:path"
import { afterAll, beforeAll, beforeEach, expect, onTestFinished, test } from "vitest"
import { backendPlaces, ensureDirs } from "./BackendPlaces.ts"
import { generateSecrets } from "./DesktopSecrets.ts"
import { type JavaService, type JavaSettings, ontologyServer, ruleService } from "./JavaServices.ts"
import { createProcessGuard } from "./ProcessGuard.ts"
import { computeBudget, GB } from "./ResourcePolicy.ts"
import { StartupCache, type StartupCacheParts } from "./StartupCache.ts"
import { layOutJavaBackend } from "./testBackend.ts"

let backendFolder: string
beforeAll(async () => {
  backendFolder = mkdtempSync(join(tmpdir(), "backend-"))
  await layOutJavaBackend(backendFolder)
})
afterAll(() => rmSync(backendFolder, { recursive: true }))

let userData: string
beforeEach(() => {
  // The prefix has spaces in it, so every path below this folder carries them through the command
  // lines too.
  userData = mkdtempSync(join(tmpdir(), "user data "))
})

/** A launch of the application, as far as the cache is concerned. */
function launch(options: Partial<StartupCacheParts> = {}) {
  const places = backendPlaces(userData, backendFolder)
  ensureDirs(places)
  const guard = createProcessGuard({ registryFile: join(userData, "children.json"), marker: userData })
  const lines: string[] = []
  // Takes the place of the backend's own signal: aborting it tells this launch alone that it has
  // been stopped.
  const run = new AbortController()
  const cache = new StartupCache({
    places,
    guard,
    log: (_, text) => void lines.push(text),
    postgresRoot: () => places.bundledPostgresRoot,
    signal: () => run.signal,
    readDisk: () => ({ level: "ok", freeBytes: 100 * GB }),
    freeMemory: () => 100 * GB,
    delayMs: 10,
    retryMs: 10,
    ...options,
  })
  // The abort must come first: `cancelled` kills the helpers, and only an aborted signal keeps
  // that from being counted as a failed training.
  const stop = async () => {
    run.abort(new Error("Startup cancelled"))
    await cache.cancelled()
  }
  // Two launches in one test both remove the folder; `force` lets the later one find it gone.
  onTestFinished(async () => {
    await stop()
    rmSync(userData, { recursive: true, force: true, maxRetries: 10 })
  })
  const settings: JavaSettings = {
    places,
    ports: { postgres: 1, fuseki: 1, desktop: 1, swrl: 1, proxy: 1 },
    secrets: generateSecrets(),
    launchKey: "",
    allowedOrigins: [],
    budget: computeBudget(8 * GB),
    java: join(backendFolder, "jre/bin/java"),
    commonSwitches: [],
  }
  const [desktop, rules] = [ontologyServer(settings), ruleService(settings)]
  // Polls, since a training writes its lines after `prepareCds` has returned.
  const said = (text: string) => expect.poll(() => lines.join("\n")).toContain(text)
  return { cache, desktop, rules, places, guard, lines, said, stop }
}

test("the first launch runs the shipped jar and trains; the next runs what was trained, until the jar changes", async () => {
  const first = launch()
  expect(await first.cache.prepareCds(first.desktop)).toEqual({ jar: first.desktop.jar, cacheSwitches: [] })
  await first.cache.prepareCds(first.rules)
  // Both lines come from the first call, the announcement of the base archive and its failure. The
  // second call finds the runtime noted as tried and says nothing.
  expect(first.lines.filter(line => line.startsWith("[CDS]"))).toHaveLength(2)
  // Trainings run one after another in the order of asking, so once this line is there the
  // Desktop's training is over too.
  await first.said("[SWRL] Startup cache ready")
  expect(first.lines.some(line => line.startsWith("[Desktop] Startup cache ready"))).toBe(true)
  const folder = first.desktop.cacheFolder
  // The lock, the scratch folder and any failure count are gone after a success.
  expect(readdirSync(folder).sort()).toEqual([".java-bin", "desktop.jsa", "extracted", "training.log"])

  const next = launch()
  expect(await next.cache.prepareCds(next.desktop)).toEqual({
    jar: join(folder, "extracted/quendle.jar"),
    cacheSwitches: [`-XX:SharedArchiveFile=${join(folder, "desktop.jsa")}`],
  })
  // Silence shows that neither a base archive nor a training was begun.
  expect(next.lines).toEqual([])

  writeFileSync(join(folder, ".train-failures"), "2")
  // The times are in seconds, so `mtimeMs` becomes 1000 and the fingerprint no longer fits the one
  // noted. The failure count written above must vanish with the old folder.
  utimesSync(next.desktop.jar, 1, 1)
  expect(await next.cache.prepareCds(next.desktop)).toEqual({ jar: next.desktop.jar, cacheSwitches: [] })
  expect(next.lines).toEqual(["[Desktop] CDS cache missing/stale (JVM or jar changed) — regenerating"])
  // The new training starts from a timer, so nothing has made the folder again yet.
  expect(existsSync(folder)).toBe(false)
})

test("the third failure switches the training off", async () => {
  const { cache, desktop, said, lines } = launch()
  // Does nothing, successfully.
  const broken: JavaService = { ...desktop, java: "/bin/true" }
  for (const failures of ["1", "2", "3"]) {
    // Emptied so that `said` can't be satisfied by the message of the round before.
    lines.length = 0
    await cache.prepareCds(broken)
    await said("Startup cache build failed (training produced no archive); will retry on a later launch")
    // The failure is logged before the lock is given up; the next round would otherwise find the
    // cache still locked.
    await expect.poll(() => existsSync(join(desktop.cacheFolder, "training.lock"))).toBe(false)
    expect(readFileSync(join(desktop.cacheFolder, ".train-failures"), "utf8")).toBe(failures)
  }
  // The count is now 3, which is the limit, so this request ends before any program is started.
  await cache.prepareCds(broken)
  await said("Startup cache disabled after 3 failed attempts")
})

test("a training waits for memory, and gives up for this launch", async () => {
  const { cache, desktop, said, lines } = launch({ freeMemory: () => 1 })
  await cache.prepareCds(desktop)
  await said("Startup cache postponed to a later launch")
  // Deferrals 1 to 4 each queue another try; the fifth gives up, which makes five such lines.
  expect(lines.filter(line => line.includes("waiting for more free memory"))).toHaveLength(5)
})

test("the end of the application ends a training and leaves nothing of it", async () => {
  // A busy machine may see the first stage only when the second is reached.
  for (const stage of [/postgres\.partial-|training\.log/, /training\.log/]) {
    const { cache, desktop, said, guard, stop } = launch()
    await cache.prepareCds(desktop)
    // By this line the lock has been taken inside the cache folder, so the folder can be listed.
    await said("Building startup cache")
    const seen = () =>
      readdirSync(desktop.cacheFolder, { recursive: true }).some(path => stage.test(String(path)))
    await expect.poll(seen, { interval: 1 }).toBe(true)
    await stop()
    expect(guard.livePids()).toEqual([])
    // No failure count either: a training that was cancelled isn't held against the service.
    expect(readdirSync(desktop.cacheFolder).filter(name => /lock|scratch|failures|tmp/.test(name))).toEqual(
      [],
    )
  }
})

test.runIf(process.platform === "linux")(
  "a cache that cannot be deleted does not keep the service from starting",
  async () => {
    const { cache, desktop, lines } = launch()
    // The system lets nobody delete this folder.
    const stuck = { ...desktop, cacheFolder: "/proc/self/task" }
    expect(await cache.prepareCds(stuck)).toEqual({ jar: desktop.jar, cacheSwitches: [] })
    // It is the last line because `prepareCds` returns at once, without a base archive or a queued
    // training.
    expect(lines.at(-1)).toContain("The old startup cache could not be removed")
  },
)
