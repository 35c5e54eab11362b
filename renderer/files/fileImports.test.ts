/*
 * These tests pin down how an import is worded and followed, from the server's raw answers to the
 * state a page shows. The first ones call the pure functions of `fileImports.ts` directly, with no
 * server or clock. The later ones run `createFileImports` against a test server and move time by
 * hand, because its polling is built on timeouts. They share one file "f" in project "p", whose
 * import key is therefore "p--f".
 */
import { expect, test, vi } from "vitest"
import { firePageEvent, onPageEvent } from "../../protocol/pageEvents.ts"
import { testServer } from "../accounts/testServer.ts"
import { ApiError } from "../core/apiClient.ts"
import { holdTime } from "../core/testTime.ts"
import { createFileImports } from "./createFileImports.ts"
import { estimateImportTime, formatImportStatus, readImportRecord, resolveQueueInfo } from "./fileImports.ts"

/**
 * Totals and waiting time go in through `rest` only where a row needs them; without them their
 * parts drop out of the sentence.
 */
const queue = (queuePosition: number, rest = {}) => ({ inQueue: true as const, queuePosition, ...rest })

// Each row lists the arguments of `formatImportStatus` in order. Position 0 differs from no queue
// at all: it adds "Processing now". A triple count above 0 wins over the message, and the message
// wins over the percentage, so 40 with 0 triples still reads "Loading ontology data…".
test.each([
  [
    [0, "", undefined, queue(3, { estimatedWaitMs: 120_000, totalInQueue: 7 })],
    "Waiting in queue — position #3 (2 files ahead) · est. ~2 min · 7 total queued",
  ],
  [[0, "", undefined, queue(2)], "Waiting in queue — position #2 (1 file ahead)"],
  [[0, "", undefined, queue(1)], "Waiting in queue — position #1"],
  [[40, "Loading into GraphDB...", 0, queue(0)], "Processing now — Loading ontology data…"],
  [[40, "", undefined, queue(0)], "Processing now — Importing… (40%)"],
  [[0, "", undefined, queue(0)], "Processing now — Processing…"],
  [[40, "Parsing", 1_500_000, undefined], "1.5M triples loaded…"],
  [[40, "", undefined, undefined], "Importing… (40%)"],
  [[0, undefined, undefined, undefined], "Importing…"],
] as const)("%j reads %j", (facts, text) => {
  const [progress, message, graphSize, place] = facts
  expect(formatImportStatus(progress, message, graphSize, place)).toBe(text)
})

test("the place in the queue comes from the import's own record, else from the whole queue", () => {
  const stats = {
    queuedImports: 4,
    activeProjectIds: ["p--a"],
    queue: [{ projectId: "p--b", position: 2, estimatedWaitTimeMs: 9 }],
  }
  const place = (queuePosition: number, totalInQueue: number, estimatedWaitMs: number) => ({
    inQueue: true,
    queuePosition,
    totalInQueue,
    estimatedWaitMs,
  })
  // The record's own position 1 beats the 2 in the queue. What the record leaves out is not taken
  // from that entry: the wait becomes 0, not 9, while the total falls back to `queuedImports`.
  expect(resolveQueueInfo("p--b", { inQueue: true, position: 1 }, stats)).toEqual(place(1, 4, 0))
  expect(resolveQueueInfo("p--a", { inQueue: false }, stats)).toEqual(place(0, 4, 0))
  expect(resolveQueueInfo("p--b", null, stats)).toEqual(place(2, 4, 9))
  expect(resolveQueueInfo("p--c", null, stats)).toBeUndefined()
})

test("a record is read through its wrapping, its progress also from the message", () => {
  // The message stands in for a missing `progress` field, and `state` for a missing `status`.
  const record = { data: { data: { state: "INDEXING", message: "Indexing 42% done" } } }
  expect(readImportRecord(record)).toMatchObject({ status: "INDEXING", progress: 42 })
})

// Both limits are exclusive: exactly 100 MiB already gets the next text, and so does exactly 500.
test.each([
  [99, "Usually a few seconds"],
  [100, "Usually under 1 minute"],
  [500, "Usually 1–3 minutes"],
])("%d MiB: %s", (size, text) => expect(estimateImportTime(size * 1024 * 1024)).toBe(text))

const status = "GET /api/ontology/status/p--f"
const file = { id: "f", name: "f.owl", size: 1, uploadedAt: "", uploadedBy: "" }

holdTime()

/** Answers of the server that come when the test lets them. */
function heldAnswers() {
  // Resolvers in the order of the questions, so index 0 is the first question asked.
  const waiting: ((answer: unknown) => void)[] = []
  return {
    ask: () => new Promise(resolve => waiting.push(resolve)),
    async give(index: number, answer: unknown) {
      waiting[index]?.(answer)
      // Advancing by nothing still lets pending promises run, so the store has taken the answer
      // before the test looks.
      await vi.advanceTimersByTimeAsync(0)
    },
  }
}

test("an answer that was overtaken changes nothing, also after the import is complete", async () => {
  const answers = heldAnswers()
  testServer({ "POST /api/ontology/upload-by-file-ref/p--f": {}, [status]: answers.ask })
  const imports = createFileImports("p", undefined)
  const shown = () => imports.getState().imports.get("f")
  void imports.startFileImport(file)
  await vi.advanceTimersByTimeAsync(0)
  await answers.give(0, { status: "PROCESSING", progress: 10 })
  // The pauses double from 400 to 800, which makes questions 1 and 2 by index. The next ones
  // follow after 1600 and then 3000, where the longest pause cuts off 3200.
  await vi.advanceTimersByTimeAsync(400 + 800)
  await answers.give(2, { status: "PROCESSING", progress: 60 })
  await answers.give(1, { status: "PROCESSING", progress: 30 })
  expect(shown()?.progress).toBe(60)
  await vi.advanceTimersByTimeAsync(1600 + 3000)
  await answers.give(4, { status: "COMPLETED" })
  // Question 3 comes back after the poll has ended; without that check it would turn the finished
  // import back into a running one.
  await answers.give(3, { status: "PROCESSING", progress: 80 })
  expect(shown()).toMatchObject({ status: "COMPLETED", progress: 100 })
})

test("leaving the page during the first question leaves no polling behind", async () => {
  const answers = heldAnswers()
  const server = testServer({ [status]: answers.ask })
  const imports = createFileImports("p", undefined)
  void imports.startFileImport(file, true)
  await vi.advanceTimersByTimeAsync(0)
  // `startFileImport` still waits for its first answer here and would set the next timer
  // afterwards; `pollAfter` must notice that the poll is over.
  imports.stop()
  await answers.give(0, { status: "PROCESSING" })
  await vi.advanceTimersByTimeAsync(10_000)
  expect(server.requests.filter(request => request === status)).toHaveLength(1)
})

test("a missing record ends the import as failed; other failures are asked again", async () => {
  const server = testServer({
    [status]: () => {
      throw new ApiError("busy", 503)
    },
  })
  const imports = createFileImports("p", undefined)
  await imports.startFileImport(file, true)
  expect(imports.getState().imports.get("f")?.status).toBe("IMPORTING")
  server.answer({
    [status]: () => {
      throw new ApiError("gone", 404)
    },
  })
  // The next question comes after 400 ms, and its 404 ends the poll.
  await vi.advanceTimersByTimeAsync(3000)
  expect(imports.getState().imports.get("f")).toMatchObject({
    status: "FAILED",
    message: "Import record not found",
  })
})

test("a new visit follows the imports that still run, and knows the failed ones", async () => {
  // "q--g" runs too but belongs to another project, so no listed file matches it.
  const server = testServer({
    "GET /api/import-queue/stats": { activeImports: 1, queuedImports: 0, activeProjectIds: ["p--f", "q--g"] },
    [status]: { status: "PROCESSING", progress: 5 },
  })
  const imports = createFileImports("p", undefined)
  const broken = { ...file, id: "broken", importFailure: "Expected a name" }
  await imports.resumeImportPolls([file, { ...file, id: "idle" }, broken])
  expect(Object.fromEntries(imports.getState().imports)).toMatchObject({
    f: { status: "IMPORTING" },
    broken: { status: "FAILED", reason: "Expected a name" },
  })
  expect(imports.getState().imports.has("idle")).toBe(false)
  // Following a running import must not start it again.
  expect(server.requests.some(request => request.startsWith("POST"))).toBe(false)
  imports.stop()
})

test("live queue news only touch the importing files of the project", async () => {
  testServer({ [status]: { status: "PROCESSING" } })
  const imports = createFileImports("p", undefined)
  const unsubscribe = onPageEvent("queueStatusUpdate", imports.takeQueueStatus)
  await imports.startFileImport(file, true)
  // Only "p--f" passes: "p--other" has no import in the store, and "q--f" lacks the project's
  // prefix.
  for (const projectId of ["p--f", "p--other", "q--f"])
    firePageEvent("queueStatusUpdate", { projectId, status: "QUEUED", queuePosition: 2, totalInQueue: 3 })
  unsubscribe()
  imports.stop()
  expect([...imports.getState().imports]).toMatchObject([
    ["f", { queuePosition: 2, message: "Waiting in queue — position #2 (1 file ahead) · 3 total queued" }],
  ])
})
