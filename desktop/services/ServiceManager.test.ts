/*
 * Runs the supervisor against real processes: a Java backend is laid out once, and each test gets
 * a manager with its own user data and mostly random ports. What happens is observed from outside,
 * through log lines, service events, the order of process starts and ends, and the system's
 * process list. The tests cover ordered start and stop, cancelled and failed starts, crashes, idle
 * stops and disk warnings.
 */
import { execFileSync } from "node:child_process"
import { once } from "node:events"
import { mkdtempSync, readdirSync, readFileSync, rmSync } from "node:fs"
import { createServer } from "node:net"
import { tmpdir } from "node:os"
import { join } from "node:path"
import { afterAll, beforeAll, beforeEach, expect, onTestFinished, test, vi } from "vitest"
import type { ServiceEvent } from "../../protocol/records.ts"
import { layOutBackend } from "../../scripts/layOutBackend.ts"
import { backendPlaces, ensureDirs } from "./BackendPlaces.ts"
import { DEFAULT_PORTS } from "./BackendPorts.ts"
import { generateSecrets } from "./DesktopSecrets.ts"
import { createProcessGuard } from "./ProcessGuard.ts"
import { MB } from "./ResourcePolicy.ts"
import { ServiceManager, type SupervisorOptions } from "./ServiceManager.ts"
import { layOutJavaBackend } from "./testBackend.ts"

/**
 * Shared by the tests and laid out once; whatever a test writes belongs in its own user data
 * folder.
 */
let backendFolder: string
beforeAll(async () => {
  backendFolder = mkdtempSync(join(tmpdir(), "backend-"))
  await layOutJavaBackend(backendFolder)
})
afterAll(() => rmSync(backendFolder, { recursive: true }))
// The manager prints each log line to the console as well; the tests read the lines through onLog
// instead.
beforeEach(() => void vi.spyOn(console, "log").mockImplementation(() => {}))

/** A supervisor of real services, with data of its own that go with the test. */
function supervise({
  environment = {},
  portOffset = 1000 + Math.floor(Math.random() * 10_000),
  ...options
}: Partial<SupervisorOptions> = {}) {
  // The blanks in the folder name make the services cope with paths that contain spaces.
  const userData = mkdtempSync(join(tmpdir(), "user data "))
  const guard = createProcessGuard({ registryFile: join(userData, "children.json"), marker: userData })
  const life: string[] = []
  // Wraps the guard's own register to note when a process starts and ends, which gives the tests
  // one list with the order across all services. Helper processes are still registered but left
  // out of that list.
  const register: typeof guard.register = (name, exe, child) => {
    guard.register(name, exe, child)
    if (name === "Helper") return
    life.push(`start ${name}`)
    child.once("exit", () => void life.push(`end ${name}`))
  }
  const manager = new ServiceManager({
    userData,
    backendFolder,
    guard: { ...guard, register },
    allowedOrigins: () => [],
    portOffset,
    environment,
    ...options,
  })
  // Has to be set before a start, because the Java settings read it when a service is launched.
  manager.javaBin = join(backendFolder, "jre/bin/java")
  const secrets = generateSecrets()
  manager.setDesktopSecrets(secrets)
  const lines: string[] = []
  const events: ServiceEvent[] = []
  manager.onLog((_, text) => void lines.push(text))
  manager.onServiceEvent(event => void events.push(event))
  // The services must have ended before their folder goes, since they still write to it while they
  // stop.
  onTestFinished(async () => {
    await manager.stopAll()
    rmSync(userData, { recursive: true, maxRetries: 10 })
  })
  const pidOf = (name: string) => guard.readRegistry().find(entry => entry.name === name)?.pid ?? 0
  return { manager, userData, guard, life, portOffset, secrets, lines, events, pidOf }
}

/** What runs with this folder in its command line. */
const processesOf = (userData: string) =>
  execFileSync("ps", ["-ww", "-eo", "args="], { encoding: "utf8" })
    .split("\n")
    .filter(line => line.includes(userData))

test("starts and ends the services in order, beside a program that holds a port, and shows no secret", async () => {
  // With "0" for both, Fuseki and SWRL start within startAll instead of waiting for their first
  // use.
  const environment = { KELVARIN_LAZY_FUSEKI: "0", KELVARIN_LAZY_SWRL: "0" }
  const { manager, userData, life, portOffset, secrets, lines } = supervise({ environment })
  // Until a start has resolved the ports, the getters show the defaults without the offset.
  expect(manager.DESKTOP_PORT).toBe(DEFAULT_PORTS.desktop)
  const { desktop, swrl, proxy } = DEFAULT_PORTS
  // One foreign listener on the ontology server's port is enough to move three services: Desktop,
  // SWRL and the routing proxy are each expected one port higher.
  const other = createServer().listen(desktop + portOffset, "127.0.0.1")
  await once(other, "listening")
  onTestFinished(() => void other.close())

  await manager.startAll()
  expect(lines.filter(line => line.includes("in use"))).toEqual(
    Object.entries({ Desktop: desktop, SWRL: swrl, "Routing proxy": proxy }).map(
      ([label, port]) => `${label}: port ${port + portOffset} in use, using ${port + portOffset + 1} instead`,
    ),
  )
  expect(manager.status()).toEqual({ postgres: true, fuseki: true, desktop: true, swrl: true })
  const health = await fetch(`http://127.0.0.1:${manager.DESKTOP_PORT}/actuator/health`)
  expect(health.status).toBe(200)

  await manager.stopAll()
  expect(life.slice(0, 2)).toEqual(["start PostgreSQL", "start Fuseki"])
  // These two start side by side, so their order is open and the pair is sorted before comparing.
  // The ends are strictly one after the other.
  expect(life.slice(2, 4).sort()).toEqual(["start Desktop", "start SWRL"])
  expect(life.slice(4)).toEqual(["end SWRL", "end Desktop", "end Fuseki", "end PostgreSQL"])
  expect(processesOf(userData)).toEqual([])
  const logs = readdirSync(join(userData, "logs")).map(name =>
    readFileSync(join(userData, "logs", name), "utf8"),
  )
  // The launch key counts as a secret too. Both the lines given to onLog and the log files on disk
  // are searched.
  for (const secret of [manager.DESKTOP_LAUNCH_KEY, ...Object.values(secrets)]) {
    expect([...lines, ...logs].join("\n")).not.toContain(secret)
  }
})

test("where the installation holds the ontology server alone, nothing else is started", async () => {
  const folder = mkdtempSync(join(tmpdir(), "own backend-"))
  onTestFinished(() => rmSync(folder, { recursive: true, maxRetries: 10 }))
  await layOutBackend(folder)
  const { manager, life, userData } = supervise({ backendFolder: folder })
  await manager.startAll()
  // A service that the installation lacks is reported as not running; asking for it does not
  // reject.
  expect(await manager.ensureFuseki()).toMatchObject({ running: false })
  expect(manager.status()).toEqual({ postgres: false, fuseki: false, desktop: true, swrl: false })
  const health = await fetch(`http://127.0.0.1:${manager.DESKTOP_PORT}/actuator/health`)
  expect(health.status).toBe(200)
  await manager.stopAll()
  expect(life).toEqual(["start Desktop", "end Desktop"])
  expect(processesOf(userData)).toEqual([])
})

test("what is killed on the way out is no incident and does not start again", async () => {
  const { manager, life, events } = supervise()
  await manager.startAll()
  // The run is aborted before the processes are killed, so the exit handler ignores their ends and
  // emits no event. The order of the ends is not fixed here, hence the loose comparison below.
  manager.killAllSync()
  await expect.poll(() => life).toEqual(expect.arrayContaining(["end PostgreSQL", "end Desktop"]))
  expect(events).toEqual([])
})

test("two accounts that start at the same moment get ports of their own", async () => {
  const first = supervise()
  // The same offset gives both managers the same preferred ports, so they compete for them.
  const second = supervise({ portOffset: first.portOffset })
  await Promise.all([first.manager.startAll(), second.manager.startAll()])
  // These start when they are needed, long after their ports were chosen.
  await Promise.all([first, second].flatMap(({ manager }) => [manager.ensureFuseki(), manager.ensureSwrl()]))
  const ports = [first, second].flatMap(({ manager }) => [
    manager.POSTGRES_PORT,
    manager.FUSEKI_PORT,
    manager.DESKTOP_PORT,
    manager.SWRL_PORT,
  ])
  // Four services for each of two managers make eight ports, none of them shared.
  expect(new Set(ports).size).toBe(8)
  for (const { manager } of [first, second])
    expect(manager.status()).toEqual({ postgres: true, fuseki: true, desktop: true, swrl: true })
})

test("a start that is cancelled at any stage leaves no process, and the next one works", async () => {
  const { manager, userData, lines } = supervise()
  // Each entry is the beginning of a log line at which the start is cancelled. All rounds use the
  // same user data, so every start meets what the cancelled one before it left behind.
  for (const stage of [
    "Checking port availability…",
    "Creating the local database (first start only)…",
    "[PostgreSQL] Spawning",
    "PostgreSQL ready",
    "[Desktop] Spawning",
  ]) {
    // Empties the array in place, because the log callback keeps pushing into this same one.
    lines.length = 0
    const start = manager.startAll()
    // The start may reject while stopAll is still awaited, before the assertion below listens.
    // This handler keeps that from being reported as an unhandled rejection.
    start.catch(() => {})
    // Polls every millisecond, since a stage may pass quickly.
    await expect.poll(() => lines.some(line => line.startsWith(stage)), { interval: 1 }).toBe(true)
    await manager.stopAll()
    await expect(start, stage).rejects.toThrow()
    expect(processesOf(userData), stage).toEqual([])
  }
  await manager.startAll()
  expect(manager.status()).toMatchObject({ postgres: true, desktop: true })
})

test("a triple store that ends while it starts fails the start at once; the next one works", async () => {
  const { manager, userData, lines } = supervise()
  // startAll would create these folders, but this test calls ensureFuseki without it.
  ensureDirs(backendPlaces(userData, backendFolder))
  const java = manager.javaBin
  // Ends at once with code 1, so the start has to notice the exit instead of waiting for
  // readiness.
  manager.javaBin = "/bin/false"
  await expect(manager.ensureFuseki()).rejects.toThrow("Fuseki exited with code 1 before becoming ready")
  // The process is already gone, so there is nothing to wait for and nothing to kill by force.
  expect(lines).not.toContain("Fuseki did not stop in time; force-killing")
  // Here no process comes into being at all, and the spawn error itself has to reach the caller.
  manager.javaBin = "/no/such/program"
  await expect(manager.ensureFuseki()).rejects.toThrow(/^Fuseki failed to start: .*ENOENT/)
  manager.javaBin = java
  await manager.ensureFuseki()
  expect(manager.status().fuseki).toBe(true)
})

test("a service that crashes comes back twice, then the user is told", async () => {
  const { manager, events, pidOf } = supervise()
  await manager.startAll()
  // Clears the earlier events, kills the service with a signal and waits for the expected number
  // of new events.
  const crash = async (name: string, expected: number) => {
    events.length = 0
    process.kill(pidOf(name), "SIGKILL")
    await expect.poll(() => events).toHaveLength(expected)
    return events.map(({ kind, message }) => `${kind}: ${message}`)
  }
  expect(await crash("PostgreSQL", 2)).toEqual([
    "died: The database stopped unexpectedly. Kelvarin Studio is restarting it now.",
    "restarted: The database is running again.",
  ])
  expect(await crash("Desktop", 2)).toEqual([
    "died: The Kelvarin backend stopped unexpectedly. Kelvarin Studio is restarting it now.",
    "restarted: The Kelvarin backend is running again.",
  ])
  expect(manager.status()).toMatchObject({ postgres: true, desktop: true })
  // The restart budget is shared: PostgreSQL took the first grant and Desktop the second, so this
  // third crash within ten minutes gets none, and "died" is the only event.
  expect(await crash("Desktop", 1)).toEqual([expect.stringMatching(/^died: .* It stopped more than twice/)])
  expect(manager.status()).toMatchObject({ postgres: true, desktop: false })
})

test("idle services are stopped between requests and come back; low disk space is told once", async () => {
  // Intervals alone are faked, so the watcher can be advanced by hand while setTimeout and the
  // clock of the idle tracker stay real.
  vi.useFakeTimers({ toFake: ["setInterval", "clearInterval"] })
  onTestFinished(() => void vi.useRealTimers())
  let free = 100 * MB * 1024
  const { manager, events, lines } = supervise({
    environment: { KELVARIN_IDLE_STOP_MINUTES: "0.0001" },
    readDisk: () => ({
      level: free < 256 * MB ? "critical" : free < 2048 * MB ? "low" : "ok",
      freeBytes: free,
    }),
  })
  await manager.startAll()
  // Two requests for SWRL at the same time must share one start; the single spawn line below
  // proves it.
  await Promise.all([manager.ensureFuseki(), manager.ensureSwrl(), manager.ensureSwrl()])
  expect(
    lines.filter(line => line === `[SWRL] Spawning: ${join(backendFolder, "jre17/bin/java")}`),
  ).toHaveLength(1)
  // The idle limit of 0.0001 minutes is 6 ms, so after 50 real milliseconds both services are
  // overdue.
  await new Promise(resolve => setTimeout(resolve, 50))
  // An open request holds back the idle stop, although the tick finds both services overdue.
  manager.beginRequest()
  vi.advanceTimersByTime(60_000)
  expect(manager.status()).toMatchObject({ fuseki: true, swrl: true })
  manager.endRequest()
  vi.advanceTimersByTime(60_000)
  expect(manager.status()).toMatchObject({ fuseki: false, swrl: false })
  // Brings back Fuseki alone; SWRL waits until somebody asks for it.
  await manager.resumeAfterIdle()
  expect(manager.status()).toMatchObject({ fuseki: true, swrl: false })

  // Ten minutes are ten ticks and thus one disk check per value. 1000 warns, 900 is silent because
  // the warning was given, 5000 resets it, and 80 warns again. Although 80 is critical, the
  // running backend uses the text for low space.
  for (const megabytes of [1000, 900, 5000, 80]) {
    free = megabytes * MB
    vi.advanceTimersByTime(600_000)
  }
  expect(events.map(({ message }) => /\d+ MB free/.exec(message)?.[0])).toEqual([
    "1000 MB free",
    "80 MB free",
  ])
})
