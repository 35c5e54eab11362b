/*
 * Follows the keys of the last three lines through edits and scrolling.
 */
import { renderHook } from "@testing-library/react"
import { expect, test } from "vitest"
import { useLineKeys } from "./useLineKeys.ts"

test("lines keep their keys when others above them are added, deleted, changed or scrolled out", () => {
  const { result, rerender } = renderHook(
    ({ text, first, lineCount }) => useLineKeys([...text], first, lineCount),
    { initialProps: { text: "abccd", first: 10, lineCount: 100 } },
  )
  const last = result.current.slice(-3)
  for (const [text, first, lineCount] of [
    ["ab++bccd", 10, 103],
    ["accd", 10, 99],
    ["Accd", 10, 99],
    ["ccd", 11, 99],
  ] as const) {
    rerender({ text, first, lineCount })
    expect(result.current.slice(-3)).toEqual(last)
    // The second "b" in "ab++bccd" must not get the key of the first: it maps back to a line
    // before the change, so it counts as new.
    expect(new Set(result.current).size).toBe(text.length)
  }
})
