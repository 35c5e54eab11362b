/*
 * Moves a fake clock past a lone edit, a series that runs into the longest wait, and a cancelled
 * edit.
 */
import { expect, test, vi } from "vitest"
import { createEditDebounce } from "./createEditDebounce.ts"

test("a debounced run waits for the end of a series, but not for ever", () => {
  vi.useFakeTimers()
  const run = vi.fn()
  const debounce = createEditDebounce(run)
  debounce.noteEdit()
  vi.advanceTimersByTime(2_000)
  expect(run).toHaveBeenCalledTimes(1)
  debounce.noteEdit()
  vi.advanceTimersByTime(4_999)
  expect(debounce.isPending()).toBe(true)
  // The wait began at 2,000 ms, so it may last until 22,000. The last edit, at 18,999, gets 3,001
  // ms instead of 5,000, and the loop stops at 21,999, just before the run.
  for (let edit = 0; edit < 5; edit++) {
    debounce.noteEdit()
    vi.advanceTimersByTime(3_000)
  }
  expect(run).toHaveBeenCalledTimes(1)
  vi.advanceTimersByTime(2)
  expect(run).toHaveBeenCalledTimes(2)
  debounce.noteEdit()
  debounce.cancel()
  vi.advanceTimersByTime(20_000)
  expect(run).toHaveBeenCalledTimes(2)
  vi.useRealTimers()
})
