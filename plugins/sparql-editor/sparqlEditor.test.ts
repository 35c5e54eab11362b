/*
 * Pins how csvOf escapes cells: quotes are doubled, "=1+1" gets an apostrophe in front, "-5" stays
 * as it is.
 */
import { expect, test } from "vitest"
import { csvOf } from "./csvOf.ts"

test("a table for spreadsheets holds no formula, and tells nameless nodes from names", () => {
  const cell = (value: string) => ({ a: { type: "literal", value } as const })
  const nameless = { a: { type: "bnode", value: "b0" } as const }
  expect(csvOf(["a"], [cell('say "hi", all'), cell("=1+1"), cell("-5"), nameless])).toBe(
    'a\r\n"say ""hi"", all"\r\n\'=1+1\r\n-5\r\n_:b0\r\n',
  )
})
