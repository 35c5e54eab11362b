/*
 * Builds one text from letters of one, two and four bytes, with and without gigabytes of spare
 * room.
 */
import { expect, test } from "vitest"
import { TextBuilder } from "./TextBuilder.ts"

test.each([0, 2.2 * 1024 ** 3])(
  "with room for %d bytes a text has its head and all its letters",
  expected => {
    const body = new TextBuilder(expected)
    for (const text of ["Käse", " and ", "🧀"]) body.add(text)
    expect(body.behind("Größe: ").toString()).toBe("Größe: Käse and 🧀")
  },
)
