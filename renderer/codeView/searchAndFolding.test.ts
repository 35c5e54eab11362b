/*
 * Tests the searching, folding and undoing of the code view without a real clock. Search and
 * folding work in slices, so they are handed a queue in place of a scheduler and a counter in
 * place of the time; nothing happens until a test takes steps from the queue. The edit history
 * gets its times as plain numbers.
 */
import { expect, test } from "vitest"
import { EditHistory, editBetween } from "./EditHistory.ts"
import { computeFoldRegions, visibleLines } from "./folding.ts"
import { SourceText } from "./SourceText.ts"
import { matchListWindow, searchLines } from "./searchLines.ts"

/** Runs slices by hand, each as long as a clock allows that ticks at every look. */
function slices() {
  const waiting: (() => void)[] = []
  let time = 0
  return {
    waiting,
    options: {
      schedule: (step: () => void) => void waiting.push(step),
      // Time depends only on how often it is asked for, so slices end at the same lines in each
      // run and the percentages below can be exact.
      now: () => (time += 5),
      sliceBudgetMs: 12,
    },
    runAll() {
      while (waiting.length > 0) waiting.shift()!()
    },
  }
}

test("a search goes through all lines in slices, and a cancelled one says nothing more", () => {
  const text = Array.from({ length: 10_000 }, (_, line) =>
    line % 100 === 7 ? "an owl:Class" : "a class",
  ).join("\n")
  const told: unknown[] = []
  const tell = {
    onProgress: (percent: number) => told.push(percent),
    onDone: (found: readonly number[]) => told.push(found.length),
  }
  const { options, waiting, runAll } = slices()
  searchLines(text, "CLASS", false, tell, options)
  expect(told).toEqual([])
  runAll()
  // The last number is no percentage but the count of matches: without regard to case, CLASS is in
  // all 10000 lines.
  expect(told).toEqual([30, 61, 92, 10_000])
  told.length = 0
  // Somebody has pasted a whole file.
  searchLines("a class", "a".repeat(300_000), false, tell, options)
  runAll()
  expect(told).toEqual([0])
  told.length = 0
  searchLines(text, "owl:Class", true, tell, options)
  runAll()
  expect(told.at(-1)).toBe(100)
  told.length = 0
  const search = searchLines(text, "class", false, tell, options)
  waiting.shift()!()
  search.cancel()
  runAll()
  expect(told).toEqual([30])
  told.length = 0
  searchLines("a.b(c)\nab(c) in Cafe\u0301 İstanbul", "CAFÉ istanbul", false, tell, options)
  // The term is taken literally: as a wildcard the dot would also find ab( and the count would be
  // 2.
  searchLines("a.b(c)\nab(c)", ".b(", true, tell, options)
  runAll()
  expect(told).toEqual([1, 1])
})

test("the list of results shows the block around the current match", () => {
  // Blocks begin at multiples of 500. 9999 is first brought down to the last index, 1233, and so
  // falls into the block from 1000.
  expect([
    matchListWindow(3, 1),
    matchListWindow(1234, 499),
    matchListWindow(1234, 500),
    matchListWindow(1234, 9999),
  ]).toEqual([
    { start: 0, end: 3 },
    { start: 0, end: 500 },
    { start: 500, end: 1000 },
    { start: 1000, end: 1234 },
  ])
})

test.each([
  ["turtle", ":A a [", "  x:y 1 ;", "] .", [[0, 2]]],
  ["turtle", "<http://x#A> a [ # (", '  x:y "# ]"', "] .", [[0, 2]]],
  ["functional", "Ontology(<http://x/p#>", "SubClassOf(<http://x/p#A> x:B)", ")", [[0, 2]]],
  ["rdfxml", "<owl:Class a='{'>", "<rdfs:label>x</rdfs:label><b/>", "</owl:Class>", [[0, 2]]],
  ["turtle", "( [", ") ]", "}", [[0, 1]]],
  ["turtle", "<owl:Class>", "x", "</owl:Class>", []],
] as const)("in %s %s … %s … %s folds", (format, ...rest) => {
  const lines = rest.slice(0, 3) as string[]
  const text = lines.join("\n")
  const { options, runAll } = slices()
  let found: unknown
  computeFoldRegions(new SourceText(text), format, regions => (found = [...regions]), options)
  runAll()
  expect(found).toEqual(rest[3])
})

test("a fold hides its lines as a whole", () => {
  // The fold at 1 hides 2 to 4. The one at 2 is hidden itself and has no effect, so 5 and 6 stay
  // visible, and the fold at 6 hides 7.
  expect(
    visibleLines(
      8,
      new Map([
        [1, 4],
        [2, 6],
        [6, 7],
      ]),
    ),
  ).toEqual([0, 1, 5, 6])
})

test("typing in one go is one step back, and forward again", () => {
  const history = new EditHistory()
  let text = ""
  const type = (next: string, now: number) => {
    history.add(editBetween(text, next), now)
    text = next
  }
  // An undefined argument sets off the default, so apply(history.redo()) would undo if there were
  // nothing left to redo.
  const apply = (edit = history.undo()) => {
    if (edit) text = text.slice(0, edit.start) + edit.inserted + text.slice(edit.start + edit.removed.length)
    return text
  }
  type("a", 0)
  type("ab", 100)
  type("abc", 5000)
  type("ab", 5100)
  type("a", 5200)
  type("X", 5300)
  // X goes first, then both deletions together, then c, which came after a long pause, then a and
  // b together. The fifth undo finds nothing.
  expect([apply(), apply(), apply(), apply(), apply()]).toEqual(["a", "abc", "ab", "", ""])
  expect([apply(history.redo()), apply(history.redo())]).toEqual(["ab", "abc"])
  type("abcd", 9000)
  expect(history.redo()).toBeUndefined()
})

test("a composed word is one step back, however often its strokes replaced each other", () => {
  const history = new EditHistory()
  const strokes = ["", "m", "み", "みn", "みな", "皆", "皆n", "皆の"]
  // Strokes 1 to 5 share composition 1 and the last two composition 2, which is what parts the two
  // steps below.
  for (const [index, text] of strokes.entries())
    if (index > 0)
      history.add({ ...editBetween(strokes[index - 1]!, text), composition: index < 6 ? 1 : 2 }, index * 2000)
  expect(history.undo()).toEqual({ start: 1, removed: "の", inserted: "" })
  expect(history.undo()).toEqual({ start: 0, removed: "皆", inserted: "" })
})

test("what is typed before the same letters is one step too", () => {
  const history = new EditHistory()
  history.add(editBetween("  x", "a  x", 1), 0)
  // The new blank could be any of three equal ones; the third argument, the position behind the
  // typed character, settles which.
  history.add(editBetween("a  x", "a   x", 2), 10)
  history.add(editBetween("a   x", "a b  x", 3), 20)
  expect(history.undo()).toEqual({ start: 0, removed: "a b", inserted: "" })
})
