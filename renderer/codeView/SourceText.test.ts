/*
 * Checks the source text against a plain string, which is slow but plainly right. The first test
 * makes the same edits in both and compares lines, offsets and lengths after each one. The second
 * is about rows, the short pieces in which a long line is shown, and how they hold still under
 * typing.
 */
import { expect, test } from "vitest"
import { SourceText } from "./SourceText.ts"

test("any edits leave the text and its lines as if they had been made in a plain text", () => {
  // Long enough for several pieces, with edits that join, split and empty them.
  let plain = Array.from({ length: 9_000 }, (_, line) => `line ${line} `.repeat((line % 7) + 1)).join("\n")
  let source = new SourceText(plain)
  let seed = 7
  // Gives the same numbers in each run, so a failure can be repeated. One more call anywhere
  // shifts all edits after it. The products stay below 2^53 and are therefore exact.
  const random = (limit: number) => {
    seed = (seed * 48_271) % 2_147_483_647
    return seed % limit
  }
  for (let edit = 0; edit < 300; edit++) {
    const start = random(plain.length + 1)
    // About one edit in 20 removes up to 150,000 characters, the others 20 at most.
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
  expect([source.rowCount, source.hasLongLines]).toEqual([source.lineCount, false])
  expect(source.equals(new SourceText(plain))).toBe(true)
  expect(source.equals(source.replace(70_000, 70_001, "ß"))).toBe(false)
  // An emptied text still has one line, and asking for more lines than there are gives just that
  // one.
  expect(source.replace(0, source.length, "").lines(0, 5)).toEqual([""])
})

test("a long line is shown in short rows, which stay where they are while one is typed into", () => {
  // Comes to 40,890 UTF-16 units, so at 240 a row it fills at least 171 rows. Each emoji takes two
  // units.
  const long = Array.from({ length: 3_000 }, (_, index) => `{"${index}":"😀"},`).join("")
  let source = new SourceText(`first\n${long}\nlast`)
  const rows = () => source.rows(0, source.rowCount)
  expect([source.lineCount, rows()[0], rows().at(-1)]).toEqual([3, "first", "last"])
  expect(Math.max(...rows().map(row => row.length))).toBeLessThanOrEqual(240)
  expect(rows().join("")).toBe(`first${long}last`)

  const before = rows()
  const typed = source.startOfRow(100) + 7
  for (let index = 0; index < 50; index++) source = source.replace(typed, typed, "x")
  // Rows are compared place by place, so a break that moved would make the rows after it differ as
  // well.
  expect(rows().filter((row, index) => row !== before[index])).toHaveLength(1)
  // Row 1 begins the long line and so does not count as continued. Row 2 is the first that does.
  for (const row of [0, 1, 2, 100, 101, source.rowCount - 1]) {
    expect(source.rowAt(source.startOfRow(row))).toBe(row)
    expect([source.lineOfRow(row), source.isContinued(row)]).toEqual([
      row === 0 ? 0 : row === source.rowCount - 1 ? 2 : 1,
      row > 1 && row < source.rowCount - 1,
    ])
  }
  expect(source.replace(0, source.length, "short").rowCount).toBe(1)
})
