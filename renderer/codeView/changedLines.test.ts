/*
 * Checks both ways of finding changed lines: by range and by text.
 */
import { expect, test } from "vitest"
import { changedLinesFor } from "./changedLines.ts"

test("an applied edit is marked where the assistant says, else where its text stands", () => {
  const lines = ["a", "  b c", "d", "e"]
  const texts = ["b\nd", "nowhere"]
  const marks = (format: string) => [
    ...changedLinesFor({ texts, ranges: [{ format, startLine: 11, lineCount: 9 }] }, lines, "turtle", 10),
  ]
  expect(marks("ttl")).toEqual([
    [2, "full"],
    [3, "full"],
    [4, "full"],
  ])
  expect(marks("xml")).toEqual([
    [2, { startCol: 2, endCol: 3 }],
    [3, "full"],
  ])
})
