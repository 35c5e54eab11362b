import { expect, test } from "vitest"
import { csvOf } from "./csvOf.ts"

test("a table for spreadsheets holds no formula", () => {
  const cell = (value: string) => ({ a: { type: "literal", value } as const })
  expect(csvOf(["a"], [cell('say "hi", all'), cell("=1+1"), cell("-5")])).toBe(
    'a\r\n"say ""hi"", all"\r\n\'=1+1\r\n-5\r\n',
  )
})
