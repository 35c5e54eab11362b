import { expect, test } from "vitest"
import { compareSources, mergeSources } from "./compareSources.ts"

const base = "a\nb\n\nc\nd\n\ne\nf\n"

test.each([
  [
    "changes apart from each other",
    "a\nB\n\nc\nd\n\ne\nf\n",
    "a\nb\n\nc\nd\n\ne\nF\ng\n",
    ["me", "others"],
    "a\nB\n\nc\nd\n\ne\nF\ng\n",
  ],
  [
    "the same change",
    "a\nb\n\nX\nd\n\ne\nf\n",
    "a\nb\n\nX\nd\n\ne\nf\n",
    ["others"],
    "a\nb\n\nX\nd\n\ne\nf\n",
  ],
  [
    "two changes of one place",
    "a\nb\n\nMINE\nd\n\ne\nf\n",
    "a\nb\n\nTHEIRS\nd\n\ne\nf\n",
    ["both"],
    "a\nb\n\nMINE\nd\n\ne\nf\n",
  ],
  [
    "additions in one place, and beside a changed line",
    `${base}mine\n`,
    "a\nb\n\nc\nd\n\ne\nF\ntheirs\n",
    ["others", "me"],
    "a\nb\n\nc\nd\n\ne\nF\ntheirs\nmine\n",
  ],
  ["the same addition", `${base}new\n`, `${base}new\n`, ["others"], `${base}new\n`],
  ["deleted and moved lines", "e\nf\n\na\nb\n", base, ["me"], "e\nf\n\na\nb\n"],
  ["an emptied text", "", `${base}more\n`, ["me", "others"], "more\n"],
  ["nothing changed", base, base, [], base],
])("with %s nobody's edit is lost", (_, mine, latest, changedBy, merged) => {
  const comparison = compareSources(base, mine, latest)
  expect([...new Set(comparison.differences.map(difference => difference.changedBy))]).toEqual(changedBy)
  expect(mergeSources(comparison, difference => difference.changedBy !== "others")).toBe(merged)
  expect(mergeSources(comparison, () => false)).toBe(latest)
  expect(mergeSources(comparison, () => true)).toBe(mine)
})

test("a large text with a few edits is compared quickly", () => {
  const lines = Array.from({ length: 200_000 }, (_, line) => (line % 4 === 0 ? "" : `line ${line}`))
  const mine = lines.with(1_001, "mine").toSpliced(150_001, 2)
  const { differences } = compareSources(
    lines.join("\n"),
    mine.join("\n"),
    lines.with(90_001, "theirs").join("\n"),
  )
  expect(differences.map(({ start, changedBy }) => [start, changedBy])).toEqual([
    [1_001, "me"],
    [90_001, "others"],
    [150_001, "me"],
  ])
})
