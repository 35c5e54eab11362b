/*
 * Renders names to check the direction of their two halves, and runs tellingParts on look-alike
 * names.
 */
import { render } from "@testing-library/react"
import { expect, test } from "vitest"
import { LongName, tellingParts } from "./LongName.tsx"

// The opening bracket checks that direction follows the first letter, not the first character.
test.each([
  ["عينة صخرية من المحجر القديم", "rtl"],
  ["(דגימת סלע מן המחצבה הישנה)", "rtl"],
  ["Thin section of a metavolcanic rock", "ltr"],
])("the halves of “%s” stand in its direction", (text, direction) => {
  const { container } = render(<LongName text={text} />)
  expect([container.textContent, container.querySelector("span")?.dir]).toEqual([text, direction])
  expect(container.querySelector("bdi")?.dir).toBe(direction)
})

test("names that differ in the middle alone are told apart there", () => {
  const names = [
    "positive regulation of alpha-beta T cell differentiation",
    "positive regulation of gamma-delta T cell differentiation",
    "positive regulation of gamma-delta T cell proliferation",
    "regulation of T cell differentiation",
  ]
  // The first two share their first 12 letters and "differentiation"; they part in the word at 23.
  // The others look like no other name and get no entry.
  const parts = [...tellingParts(names)].map(([name, from]) => name.slice(from))
  expect(parts).toEqual(["alpha-beta T cell differentiation", "gamma-delta T cell differentiation"])
})
