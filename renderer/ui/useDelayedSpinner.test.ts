/*
 * Steps a fake clock through one second of the hook's life and notes when the spinner is visible,
 * to check both its delay and its shortest stay.
 */
import { act, renderHook } from "@testing-library/react"
import { afterEach, beforeEach, expect, test, vi } from "vitest"
import { useDelayedSpinner } from "./useDelayedSpinner.ts"

beforeEach(() => void vi.useFakeTimers())
afterEach(() => void vi.useRealTimers())

/** The milliseconds, in steps of ten, at which the spinner was seen. */
function visibleTimes(busyForMs: number): readonly number[] {
  const { result, rerender } = renderHook(({ isBusy }) => useDelayedSpinner(isBusy), {
    initialProps: { isBusy: true },
  })
  const seen: number[] = []
  for (let now = 10; now <= 1000; now += 10) {
    act(() => void vi.advanceTimersByTime(10))
    if (now === busyForMs) rerender({ isBusy: false })
    if (result.current) seen.push(now)
  }
  return seen
}

test("short work never shows; shown work stays long enough to be seen", () => {
  expect(visibleTimes(100)).toEqual([])
  const seen = visibleTimes(200)
  // It shows at 150 ms. The work ends at 200, when 50 of the 350 ms have passed, so it goes 300 ms
  // later, at 500, and 490 is the last step that sees it.
  expect([seen[0], seen.at(-1)]).toEqual([150, 490])
})
