/*
 * Checks the cutting of a text at its match ranges, with hits written in brackets.
 */
import { expect, test } from "vitest"
import { splitByMatchRanges } from "./searchMatches.ts"

// Ranges may come unsorted, overlap, or reach past the text; empty and reversed ones mark nothing.
// Overlapping hits stay separate segments, cut where the first one ends.
test.each<[ranges: [number, number][], expected: string]>([
  [
    [
      [3, 8],
      [0, 5],
    ],
    "[abcde][fgh]ij",
  ],
  [[[-2, 100]], "[abcdefghij]"],
  [
    [
      [4, 2],
      [12, 15],
      [3, 3],
    ],
    "abcdefghij",
  ],
  [
    [
      [2, 6],
      [3, 5],
    ],
    "ab[cdef]ghij",
  ],
  [[], "abcdefghij"],
])("%j marks %s", (ranges, expected) => {
  const segments = splitByMatchRanges("abcdefghij", ranges)
  expect(segments.map(({ text, isHit }) => (isHit ? `[${text}]` : text)).join("")).toBe(expected)
})

test("an empty text is one segment", () => {
  expect(splitByMatchRanges("", [[0, 2]])).toEqual([{ text: "", isHit: false }])
})
