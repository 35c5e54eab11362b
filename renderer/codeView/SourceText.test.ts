import { expect, test } from "vitest"
import { SourceText } from "./SourceText.ts"

test("any edits leave the text and its lines as if they had been made in a plain text", () => {
  // Long enough for several pieces, with edits that join, split and empty them.
  let plain = Array.from({ length: 9_000 }, (_, line) => `line ${line} `.repeat((line % 7) + 1)).join("\n")
  let source = new SourceText(plain)
  let seed = 7
  const random = (limit: number) => {
    seed = (seed * 48_271) % 2_147_483_647
    return seed % limit
  }
  for (let edit = 0; edit < 300; edit++) {
    const start = random(plain.length + 1)
    const length = [0, 1, 20, 150_000][random(20) === 0 ? 3 : random(3)]!
    const end = Math.min(plain.length, start + length)
    const added = ["", "x", "\n", "a\nb\n\n", "many lines\n".repeat(9_000)][random(30) === 0 ? 4 : random(4)]!
    plain = plain.slice(0, start) + added + plain.slice(end)
    source = source.replace(start, end, added)
    const lines = plain.split("\n")
    const line = random(lines.length)
    const offset = lines.slice(0, line).reduce((sum, text) => sum + text.length + 1, 0)
    expect([
      source.lineCount,
      source.length,
      source.line(line),
      source.startOf(line),
      source.lineAt(offset),
    ]).toEqual([lines.length, plain.length, lines[line], offset, line])
  }
  expect(source.text).toBe(plain)
  expect(source.equals(new SourceText(plain))).toBe(true)
  expect(source.equals(source.replace(70_000, 70_001, "ß"))).toBe(false)
  expect(source.replace(0, source.length, "").lines(0, 5)).toEqual([""])
})
