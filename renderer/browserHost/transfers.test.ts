/*
 * Tests exports and uploads in pieces against replaced network answers and, for the most part, a
 * fake clock. The export tests watch the announced statuses; the upload tests look at the size of
 * the pieces, the repeated requests and the form that is sent. Clock, globals and spies are
 * restored after each test, so one cannot change the next.
 */
import { afterEach, beforeEach, describe, expect, test, vi } from "vitest"
import { onPageEvent } from "../../protocol/pageEvents.ts"
import { testServer } from "../accounts/testServer.ts"
import { sharedCopy } from "../core/ontologyCopy.ts"
import { downloadOntologyExport } from "./downloadOntologyExport.ts"
import { cancelExport } from "./exportDownload.ts"
import { splitIntoChunks, uploadBlobInChunks } from "./uploads.ts"

/**
 * 20 MiB, written out here so that the expected size does not follow a change in the code under
 * test.
 */
const chunk = 20_971_520

beforeEach(() => {
  vi.useFakeTimers()
  for (const level of ["log", "warn", "error"] as const) vi.spyOn(console, level).mockImplementation(() => {})
})

afterEach(() => {
  // One test installs a picker; left in place, it would open in later exports.
  delete window.showSaveFilePicker
  vi.useRealTimers()
  vi.unstubAllGlobals()
  vi.restoreAllMocks()
})

describe("an export", () => {
  const statuses: string[] = []
  let stop: () => void
  beforeEach(() => {
    statuses.length = 0
    stop = onPageEvent("kelvarin:export-status", ({ status }) => statuses.push(status))
    // The status stays at PROCESSING, so this export does not finish by itself.
    testServer({
      "POST http://s/api/ontology/export-async/p1": { jobId: "j1" },
      "GET http://s/api/ontology/export-async/status/j1": { status: "PROCESSING" },
    })
  })
  afterEach(() => stop())

  test("runs once for a project, and can be cancelled while the server works", async () => {
    const running = downloadOntologyExport("http://s", sharedCopy("p1"), "turtle")
    // The expectation is attached before the clock moves. Otherwise the rejection would come while
    // nobody handles it, and the run would report it as an error.
    const ended = expect(running).rejects.toThrow("Export download cancelled.")
    // Polls fall at about 0, 100, 300 and 700 milliseconds, and the next is due at 1500. The
    // export is thus in the middle of a pause when it is cancelled.
    await vi.advanceTimersByTimeAsync(1000)
    await expect(downloadOntologyExport("http://s", sharedCopy("p1"), "turtle")).rejects.toThrow(
      "already in progress",
    )
    cancelExport("p1")
    // Lets the pause end, as the cancellation is noticed at the start of the next round.
    await vi.advanceTimersByTimeAsync(3000)
    await ended
    // The refused second call leaves no status of its own.
    expect(statuses).toEqual(["started", "cancelled"])
  })

  test("has not begun before the user has chosen a place", async () => {
    window.showSaveFilePicker = async () => {
      // What a browser throws when the user closes the dialog.
      throw new DOMException("", "AbortError")
    }
    await expect(downloadOntologyExport("http://s", sharedCopy("p1"), "turtle")).rejects.toThrow("cancelled")
    expect(statuses).toEqual([])
  })
})

describe("an upload in pieces", () => {
  test("has one more piece for one more byte", () => {
    // Exactly one full piece must not bring an empty second one, and an empty blob gives none.
    expect(splitIntoChunks(new Blob([new Uint8Array(chunk)]))).toHaveLength(1)
    expect(splitIntoChunks(new Blob([new Uint8Array(chunk + 1)])).map(({ size }) => size)).toEqual([chunk, 1])
    expect(splitIntoChunks(new Blob([]))).toEqual([])
  })

  test("also works on a page that is not served securely", async () => {
    vi.useRealTimers()
    // Without crypto.subtle there is no digest, and the form is expected to go out without a hash.
    vi.stubGlobal("crypto", {})
    const send = vi.fn(async (_url: string, _request: { readonly body: FormData }) => new Response("{}"))
    vi.stubGlobal("fetch", send)
    expect(await uploadBlobInChunks("a", new Blob(["<rdf/>"]), "a.owl", "http://s")).toMatchObject({
      ok: true,
    })
    expect(send.mock.calls[0]?.[1].body.has("chunkHash")).toBe(false)
  })

  test("sends a piece again after two and after four seconds", async () => {
    const start = Date.now()
    const times: number[] = []
    // Two failures and then a success, so three requests are expected.
    const answers = [new Response("", { status: 500 }), new Response("", { status: 502 }), new Response("{}")]
    const send = vi.fn(async (_url: string, _request: { readonly body: FormData }) => {
      times.push(Date.now() - start)
      return answers.shift()
    })
    vi.stubGlobal("fetch", send)
    // Gives 32 bytes, the length of a SHA-256 digest, without work that runs outside the fake
    // clock.
    vi.spyOn(crypto.subtle, "digest").mockResolvedValue(new ArrayBuffer(32))
    const uploaded = uploadBlobInChunks("a b", new Blob(["<rdf/>"]), "a.owl", "http://s", {
      action: "replace",
    })
    // The first request has to be out before time is advanced; the 6000 milliseconds then cover
    // the pauses of 2000 and 4000.
    await expect.poll(() => times).toHaveLength(1)
    await vi.advanceTimersByTimeAsync(6000)
    expect(await uploaded).toEqual({ ok: true, status: 200, text: "{}" })
    expect(times[1]! - times[0]!).toBe(2000)
    expect(times[2]! - times[1]!).toBe(4000)
    const [url, { body }] = send.mock.calls[2]!
    // The space in the id must arrive encoded.
    expect(url).toBe("http://s/api/ontology/upload-chunk/a%20b")
    expect([...body.keys()]).toEqual([
      "chunk",
      "uploadId",
      "chunkIndex",
      "totalChunks",
      "chunkHash",
      "fileName",
      "action",
      "compressed",
    ])
  })
})
