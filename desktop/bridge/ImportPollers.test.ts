/*
 * Checks when ImportPollers announces an import's progress and end, and how often it asks the
 * server. Fake timers stand in for the pauses, so ten minutes pass at once, and fake surroundings
 * record requests and announcements. The tests cover the sources that can end an import,
 * overlapping starts and slow answers, the time limit, and the watcher for imports that were
 * started elsewhere.
 */
import { afterEach, beforeEach, expect, test, vi } from "vitest"
import { ImportPollers } from "./ImportPollers.ts"
import { testSurroundings } from "./testSurroundings.ts"

beforeEach(() => void vi.useFakeTimers())
afterEach(() => void vi.useRealTimers())

const unavailable = () => new Response(null, { status: 503 })

test.each([
  ["a finished place in the queue", { "GET /api/import-queue/status/p": {} }, "COMPLETED"],
  [
    "a failed place in the queue",
    { "GET /api/import-queue/status/p": { status: "FAILED", statusMessage: "Expected a name" } },
    "FAILED",
    "Expected a name",
  ],
  ["a loaded ontology", { "GET /api/ontology/cache-status/p": { owlapiReady: true } }, "COMPLETED"],
  ["the import's own state", { "GET /api/ontology/status/p": { data: { status: "ERROR" } } }, "FAILED"],
  ["classes that are there", { "GET /api/ontology/classes/top-level/p": [{ id: "x" }] }, "COMPLETED"],
])("%s ends the import at the first check, announced once", async (_, server, status, statusMessage = "") => {
  const { surroundings, announced } = testSurroundings({ server })
  const pollers = new ImportPollers(surroundings)
  await pollers.startImportPoller("p")
  // Long enough for six further checks. The list must still hold a single entry, so a poller left
  // running after the end would show.
  await vi.advanceTimersByTimeAsync(10_000)
  expect(announced).toMatchObject([{ status, projectId: "p", ...(statusMessage && { statusMessage }) }])
})

// The first check runs from 0 to 4 s and its state is not announced. The timer then ticks every
// 1.5 s: checks start at 5.5, 10 and 14.5 s, and the ticks between them are skipped while an
// answer is pending. That gives four requests, two progress messages and the end at 18.5 s.
test("two starts follow a project once, one check at a time, until its end", async () => {
  let running = 0
  let most = 0
  const states = ["QUEUED", "PROCESSING", "PROCESSING", "COMPLETED"]
  const { surroundings, announced, requests } = testSurroundings({
    server: {
      "GET /api/import-queue/status/p": async () => {
        most = Math.max(most, ++running)
        // Slower than the pause between two checks.
        await new Promise(resolve => setTimeout(resolve, 4000))
        running--
        return { status: states.shift(), progress: 40, statusMessage: "Reading" }
      },
    },
  })
  const pollers = new ImportPollers(surroundings)
  void pollers.startImportPoller("p")
  // The first call has entered the project in the list before its first await, so this one returns
  // without a request.
  void pollers.startImportPoller("p")
  await vi.advanceTimersByTimeAsync(60_000)
  expect(most).toBe(1)
  expect(announced.map(({ type }) => type)).toEqual([
    "IMPORT_PROGRESS",
    "IMPORT_PROGRESS",
    "IMPORT_COMPLETED",
  ])
  expect(announced[0]).toMatchObject({ progress: 40, metadata: { message: "Reading" } })
  expect(requests).toHaveLength(4)
})

test("an import of which nothing can be learnt ends after ten minutes and can be followed again", async () => {
  const { surroundings, announced, requests } = testSurroundings({
    server: { "GET /api/import-queue/status/p": unavailable },
  })
  const pollers = new ImportPollers(surroundings)
  await pollers.startImportPoller("p")
  // Exactly 400 ticks, or 600 seconds. The limit must be exceeded, not just reached, so nothing is
  // announced until the 401st tick below.
  await vi.advanceTimersByTimeAsync(400 * 1500)
  expect(announced).toEqual([])
  await vi.advanceTimersByTimeAsync(1500)
  expect(announced).toMatchObject([
    { status: "FAILED", statusMessage: expect.stringContaining("10 minutes") },
  ])
  const before = requests.length
  // Works only because the end took the project off the list of followed imports; otherwise this
  // call would return without asking.
  await pollers.startImportPoller("p")
  expect(requests.length).toBeGreaterThan(before)
})

test("the watcher follows running and queued imports, with a token only", async () => {
  // The empty queue entry has no project and must be dropped. The empty status answers end both
  // imports at their first check, so each is announced once.
  const server = {
    "GET /api/import-queue/stats": { activeProjectIds: ["a"], queue: [{ projectId: "b" }, {}] },
    "GET /api/import-queue/status/a": {},
    "GET /api/import-queue/status/b": {},
  }
  const storage: Record<string, string> = {}
  const { surroundings, announced, requests } = testSurroundings({ server, storage })
  new ImportPollers(surroundings).startGlobalImportWatcher(() => false)
  await vi.advanceTimersByTimeAsync(5000)
  expect(requests).toEqual([])
  // The surroundings read this same object, so the token counts from the next tick. Until then the
  // watcher sends no request at all.
  storage.authToken = "t"
  await vi.advanceTimersByTimeAsync(5000)
  expect(announced.map(({ projectId }) => projectId)).toEqual(["a", "b"])
  expect(requests[0]?.headers.get("authorization")).toBe("Bearer t")
})
