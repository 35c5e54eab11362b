import { expect, test } from "vitest"
import { StepPlaces } from "./StepPlaces.ts"

test("nothing that came after a version is passed by, though the clock was set back", () => {
  const places = new StepPlaces()
  for (const [index, second] of [1, 5, 3, 7].entries())
    places.note(new Date(second * 1000).toISOString(), { offset: index * 10, length: 9 })
  expect([0, 1, 4, 5, 6, 7].map(second => places.endAt(second * 1000))).toEqual([0, 10, 10, 30, 30, 40])
})
