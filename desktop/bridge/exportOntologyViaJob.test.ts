/*
 * Runs whole exports against canned server answers under a fake clock and checks the outcome
 * together with what was offered for saving. Each test states only the answers that differ from a
 * successful start; a shared helper moves the time past the polling limit and returns either the
 * path or the error's message.
 */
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

/**
 * Without a chosen path the save request answers null, as when the user cancels.
 */
async function exported(server: Record<string, unknown>, chosenPath: string | null = null) {
  const { surroundings, asked } = testSurroundings({
    server: { [paths.start]: { jobId: "j" }, ...server },
    channels: { "file:saveAs": chosenPath },
  })
  // Both handlers are attached before the clock moves, so a rejection during the polling is
  // already handled.
  const outcome = exportOntologyViaJob({ projectId: "p", format: "turtle" }, surroundings).then(
    path => path,
    (error: Error) => error.message,
  )
  // Ten seconds beyond the limit of 3,600,000 ms. The longest pause is 3 seconds, so even a job
  // that never ends has given up by then.
  await vi.advanceTimersByTimeAsync(3_610_000)
  return { outcome: await outcome, saved: asked.filter(([channel]) => channel === "file:saveAs") }
}

test("single failed status requests do not end an export", async () => {
  // "busy" is not JSON, so the first question yields no status and the polling goes on; the third
  // answer ends it.
  const answers = [new Response("busy", { status: 502 }), { status: "PROCESSING" }, { status: "COMPLETED" }]
  const server = {
    [paths.status]: () => answers.shift(),
    [paths.download]: new Response("\uFEFF<a> a <b> ."),
  }
  const { outcome, saved } = await exported(server, "/home/ann/wine.ttl")
  expect(outcome).toBe("/home/ann/wine.ttl")
  // The leading mark must survive the decoding, and the name follows from the format.
  expect(saved).toEqual([
    ["file:saveAs", { content: "\uFEFF<a> a <b> .", defaultName: "ontology-export.ttl" }],
  ])
})

test("an export is not done when the user keeps it nowhere", async () => {
  const server = { [paths.status]: { status: "COMPLETED" }, [paths.download]: new Response("") }
  expect((await exported(server)).outcome).toMatch("cancelled")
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
  // An empty `saved` shows that the user is not asked for a place before the content is there.
  expect(await exported(server)).toEqual({ outcome: reason, saved: [] })
})
