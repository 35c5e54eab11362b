/*
 * Checks on a fake clock which answers of the server make SyncService call its callbacks. A test
 * sets the time of the last change that the server would give, lets one polling interval pass and
 * counts the calls. The spy on the client is shared, so its answers and calls are reset before
 * each test.
 */
import { afterEach, beforeEach, expect, test, vi } from "vitest"
import { ApiError, apiClient } from "../core/apiClient.ts"
import { SyncService } from "./SyncService.ts"

const get = vi.spyOn(apiClient, "get")

beforeEach(() => {
  vi.useFakeTimers()
  vi.spyOn(console, "warn").mockImplementation(() => {})
  get.mockReset()
})
afterEach(() => void vi.useRealTimers())

const opened = Date.parse("2026-01-01T00:00:00Z")

/**
 * The answer stays until the next call, so a second poll sees the same time and must report
 * nothing.
 */
function changeAt(seconds: number) {
  get.mockResolvedValue({ updatedAt: new Date(opened + seconds * 1000).toISOString() })
}

/**
 * As long as the service's polling interval; the async form also lets the promises of the request
 * settle before anything is expected.
 */
const poll = () => vi.advanceTimersByTimeAsync(5_000)

test("somebody else's change is reported once, the user's own save never", async () => {
  const sync = new SyncService()
  const onChange = vi.fn()
  changeAt(0)
  sync.startMonitoring("p", onChange, opened)
  await poll()
  // Saved at second 5, so a change found before second 20 counts as the user's own: the poll at
  // second 10 finds one.
  sync.notifyLocalSave("p")
  changeAt(1)
  await poll()
  await poll()
  expect(onChange).not.toHaveBeenCalled()
  changeAt(2)
  await poll()
  await poll()
  expect(onChange).toHaveBeenCalledExactlyOnceWith("p")

  // For as long as it takes.
  await vi.advanceTimersByTimeAsync(3_600_000)
  changeAt(3)
  await poll()
  expect(onChange).toHaveBeenCalledTimes(2)
  sync.stopMonitoring("p")
  get.mockClear()
  await poll()
  expect(get).not.toHaveBeenCalled()
})

test("a project that is gone is reported once and watched no more", async () => {
  const sync = new SyncService()
  const callbacks = [vi.fn(), vi.fn()]
  for (const callback of callbacks) sync.startMonitoring("p", callback, opened)
  get.mockRejectedValue(new ApiError("No", 404))
  await poll()
  await poll()
  expect(get).toHaveBeenCalledOnce()
  for (const callback of callbacks) expect(callback).toHaveBeenCalledExactlyOnceWith("__deleted__:p")
})

test("one of two watchers can leave", async () => {
  const sync = new SyncService()
  const [first, second] = [vi.fn(), vi.fn()]
  sync.startMonitoring("p", first, opened)
  // Without a time of its own the second watcher keeps the one that the first has set.
  sync.startMonitoring("p", second)
  changeAt(0)
  await poll()
  sync.stopMonitoring("p", first)
  changeAt(1)
  await poll()
  expect(first).not.toHaveBeenCalled()
  expect(second).toHaveBeenCalledOnce()
  sync.cleanup()
})
