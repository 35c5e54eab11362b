import { expect, test } from "vitest"
import { atOnce } from "../timeSlices.ts"
import { TextTable } from "./TextTable.ts"

test("texts are searched block by block, and nothing is found between two of them", () => {
  const table = new TextTable()
  const texts = Array.from({ length: 400 }, (_, index) => {
    const letter = index % 7 === 0 ? "→" : "."
    return `${index}${letter.repeat(100_000)}${index % 3 === 0 ? "needle" : "need"}`
  })
  // The last letters of one and the first of the next would be one more.
  for (const text of [...texts, "need", "le"]) table.intern(text)
  const found = atOnce(table.textsWith(/needle/gu))
  expect([...found.keys()].filter(index => found[index] === 1)).toEqual(
    [...texts.keys()].filter(index => index % 3 === 0),
  )
})
