/*
 * Fake timers take one ontology through the delay, a failed save and closing, without any real
 * waiting.
 */
import { afterEach, beforeEach, expect, test, vi } from "vitest"
import { QuietSaves } from "./QuietSaves.ts"

beforeEach(() => {
  vi.useFakeTimers()
})
afterEach(() => {
  vi.useRealTimers()
})

test("a stored file follows five minutes after the first edit, however many come; a failure ends nothing", async () => {
  const log = vi.spyOn(console, "error").mockImplementation(() => {})
  const save = vi.fn(async (_id: string) => {})
  const saves = new QuietSaves(save)
  // Edits come at minutes 0 to 4. Were the delay to restart with each, the save would come at
  // minute 9 and not at 5.
  for (let minute = 0; minute < 5; minute++) {
    saves.expect("wine")
    expect(save).not.toHaveBeenCalled()
    await vi.advanceTimersByTimeAsync(60_000)
  }
  expect(save).toHaveBeenCalledExactlyOnceWith("wine")
  save.mockRejectedValueOnce(new Error("Full"))
  for (const _ of ["fails", "works"]) {
    saves.expect("wine")
    await vi.advanceTimersByTimeAsync(300_000)
  }
  // One save from the loop, one that failed and one after it.
  expect(save).toHaveBeenCalledTimes(3)
  expect(log).toHaveBeenCalledOnce()
  saves.expect("wine")
  saves.close()
  await vi.advanceTimersByTimeAsync(300_000)
  expect(save).toHaveBeenCalledTimes(3)
})
