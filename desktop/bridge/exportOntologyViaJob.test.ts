import { afterEach, beforeEach, expect, test, vi } from "vitest"
import { exportOntologyViaJob } from "./exportOntologyViaJob.ts"
import { testSurroundings } from "./testSurroundings.ts"

beforeEach(() => void vi.useFakeTimers())
afterEach(() => void vi.useRealTimers())

const paths = {
  start: "POST /api/ontology/export-async/p",
  status: "GET /api/ontology/export-async/status/j",
  download: "GET /api/ontology/export-async/download/j",
}

async function exported(server: Record<string, unknown>, format = "turtle") {
  const { surroundings, saved } = testSurroundings({ server: { [paths.start]: { jobId: "j" }, ...server } })
  const outcome = exportOntologyViaJob({ projectId: "p", format }, surroundings).then(
    () => "done",
    (error: Error) => error.message,
  )
  await vi.advanceTimersByTimeAsync(3_610_000)
  return { outcome: await outcome, saved }
}

test("single failed status requests do not end an export", async () => {
  const answers = [new Response("busy", { status: 502 }), { status: "PROCESSING" }, { status: "COMPLETED" }]
  const { outcome, saved } = await exported({
    [paths.status]: () => answers.shift(),
    [paths.download]: new Response("<a> a <b> ."),
  })
  expect(outcome).toBe("done")
  expect(saved[0]?.filename).toBe("ontology-export.ttl")
  expect(await saved[0]?.content.text()).toBe("<a> a <b> .")
})

test.each([
  [
    "a refused start",
    { [paths.start]: new Response("", { status: 400 }) },
    "Export could not be started (HTTP 400).",
  ],
  ["no job", { [paths.start]: {} }, "Export could not be started."],
  ["a failed job", { [paths.status]: { status: "ERROR", error: "No memory" } }, "No memory"],
  ["a job that is gone", { [paths.status]: new Response("", { status: 404 }) }, "Export failed."],
  ["a server that stays away", {}, "Export is taking much longer than expected. Please try again later."],
  [
    "a refused download",
    { [paths.status]: { status: "COMPLETED" }, [paths.download]: new Response("", { status: 410 }) },
    "Export download failed (410).",
  ],
])("%s ends the export with its reason", async (_, server, reason) => {
  expect(await exported(server)).toEqual({ outcome: reason, saved: [] })
})
