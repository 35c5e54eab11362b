/*
 * Writes about 240,000 bytes, with letters of one to four bytes and some that JSON escapes, and
 * expects the joined pieces to parse back unchanged.
 */
import { expect, test } from "vitest"
import { JsonText } from "./JsonText.ts"

test("a large text is written piece by piece, whatever letters stand where it is cut", async () => {
  const text = `“${"\n😀ß\\".repeat(30_000)}”`
  const { pieces } = await JsonText.withBytes({ text: Buffer.from(text), isWhole: true })
  expect(pieces.length).toBeGreaterThan(1)
  expect(JSON.parse(Buffer.concat(pieces).toString())).toEqual({ text, isWhole: true })
})
