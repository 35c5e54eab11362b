/*
 * Checks which rows are drawn after a jump, without a real scroller.
 */
import { act, renderHook } from "@testing-library/react"
import { expect, test } from "vitest"
import { useRowWindow } from "./useRowWindow.ts"

test("the last of two million rows lies where browsers still draw", () => {
  const { result } = renderHook(() => useRowWindow(2_000_000, true))
  // The room per row shrinks to 15,000,000 / 2,000,000 = 7.5 pixels, so about 15 million lie
  // above.
  act(() => result.current.showRow(1_999_999))
  expect(result.current.end).toBe(2_000_000)
  expect(result.current.roomAbove).toBeLessThan(17_000_000)
})

test("a row is drawn to be shown, though the rows that come with it are too many to draw all", () => {
  const { result, rerender } = renderHook(({ rowCount }) => useRowWindow(rowCount, false), {
    initialProps: { rowCount: 500 },
  })
  // With 500 rows, row 400 is already drawn; with 900, only the first 240 would be.
  act(() => {
    result.current.showRow(400)
    rerender({ rowCount: 900 })
  })
  expect(result.current.first).toBeLessThanOrEqual(400)
  expect(result.current.end).toBeGreaterThan(400)
})
