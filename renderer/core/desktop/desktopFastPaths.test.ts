/*
 * Checks how the page deals with a server that is still loading an ontology: what a warm-up answer
 * is taken to mean, how often a read is repeated, and when waiting for the in-memory copy ends.
 * The client's methods are replaced by spies, and the tests move the clock themselves, so minutes
 * of polling pass at once.
 */
import { afterEach, describe, expect, test, vi } from "vitest"
import { ApiError, apiClient } from "../apiClient.ts"
import { holdTime } from "../testTime.ts"
import { getWithWarmupRetry, waitForOwlapiReady, warmOntologyInMemory } from "./desktopFastPaths.ts"

holdTime()
afterEach(() => void delete window.desktopBridge)

// A count that is no finite number, such as the text "4", is dropped. Without a ready or fallback
// flag the result is pending, and an explicit `pending` stands even beside `ready`.
test.each([
  [
    { owlapiReady: true, classCount: 3, individualCount: "4" },
    { ready: true, sparqlFallback: false, pending: false, classCount: 3 },
  ],
  [{ data: { sparqlFallback: true } }, { ready: false, sparqlFallback: true, pending: false }],
  [
    { ready: true, pending: true },
    { ready: true, sparqlFallback: false, pending: true },
  ],
  [{}, { ready: false, sparqlFallback: false, pending: true }],
])("warming up, %j means %j", async (answer, result) => {
  vi.spyOn(apiClient, "post").mockResolvedValue(answer)
  expect(await warmOntologyInMemory("a/b")).toEqual(result)
  // The request may take 15 seconds longer than the time given to the server: 300,000 + 15,000.
  const options = { params: { timeoutMs: 300_000 }, timeout: 315_000 }
  expect(apiClient.post).toHaveBeenCalledWith("/api/ontology/warm/a%2Fb", undefined, options)
})

describe("reading while the server warms up", () => {
  const read = () => getWithWarmupRetry("/api/x")

  test("gives up after twenty answers two seconds apart", async () => {
    const get = vi.spyOn(apiClient, "get").mockResolvedValue({ data: { warming: true } })
    const answer = read()
    // Twenty attempts have nineteen pauses between them, 19 × 2000 ms, as none follows the last.
    await vi.advanceTimersByTimeAsync(38_000)
    expect(await answer).toBeUndefined()
    expect(get).toHaveBeenCalledTimes(20)
  })

  test("waits while the server is busy, up to the last attempt", async () => {
    const get = vi.spyOn(apiClient, "get").mockRejectedValue(new ApiError("Busy", 503))
    // The expectation is attached before time moves, so that the rejection never goes unhandled.
    const failure = expect(read()).rejects.toThrow("Busy")
    await vi.advanceTimersByTimeAsync(38_000)
    await failure
    expect(get).toHaveBeenCalledTimes(20)
  })

  test("does not try again after an abort", async () => {
    const get = vi
      .spyOn(apiClient, "get")
      .mockRejectedValue(new ApiError("canceled", undefined, undefined, "ERR_CANCELED"))
    await expect(read()).rejects.toThrow("canceled")
    expect(get).toHaveBeenCalledOnce()
  })
})

test("the in-memory copy is waited for only in the desktop, and only while that is wanted", async () => {
  const get = vi
    .spyOn(apiClient, "get")
    .mockRejectedValueOnce(new Error("x"))
    .mockResolvedValue({ owlapiReady: true })
  // Without a bridge the answer is true at once, with no request.
  expect(await waitForOwlapiReady("p")).toBe(true)
  Object.assign(window, { desktopBridge: {} })
  expect(await waitForOwlapiReady("p", { signal: AbortSignal.abort() })).toBe(false)
  expect(get).not.toHaveBeenCalled()
  const ready = waitForOwlapiReady("p")
  // The first poll fails and counts as not ready; the second follows after one pause of 1500 ms.
  await vi.advanceTimersByTimeAsync(1500)
  expect(await ready).toBe(true)
})
