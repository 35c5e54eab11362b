import { render } from "@testing-library/react"
import { expect, test } from "vitest"
import { LongName } from "./LongName.tsx"

test.each([
  ["عينة صخرية من المحجر القديم", "rtl"],
  ["(דגימת סלע מן המחצבה הישנה)", "rtl"],
  ["Thin section of a metavolcanic rock", "ltr"],
])("the halves of “%s” stand in its direction", (text, direction) => {
  const { container } = render(<LongName text={text} />)
  expect([container.textContent, container.querySelector("span")?.dir]).toEqual([text, direction])
  expect(container.querySelector("bdi")?.dir).toBe(direction)
})
