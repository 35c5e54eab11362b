/*
 * Notes steps with small made-up times and places in a `StepPlaces`, then checks which line ends
 * it answers with, both for a version and for packing.
 */
import { expect, onTestFinished, test } from "vitest"
import { logLength, StepPlaces } from "./StepPlaces.ts"

test("nothing that came after a version is passed by, though the clock was set back", () => {
  const places = new StepPlaces()
  for (const [index, second] of [1, 5, 3, 7].entries())
    places.note(new Date(second * 1000).toISOString(), { offset: index * 10, length: 9 })
  // The step at second 3 counts as made at 5, so version 4 ends at 10, while version 5 takes in
  // three steps and ends at 30.
  expect([0, 1, 4, 5, 6, 7].map(second => places.endAt(second * 1000))).toEqual([0, 10, 10, 30, 30, 40])
})

test("only steps are packed that the stored file holds and that are not among the latest", () => {
  const lengths = { ...logLength }
  onTestFinished(() => void Object.assign(logLength, lengths))
  Object.assign(logLength, { kept: 4, packedAtOnce: 5 })
  const places = new StepPlaces()
  for (let step = 1; step <= 12; step++)
    places.note(new Date(step * 1000).toISOString(), { offset: step * 10, length: 9 })
  const packable = (from: number, stored: number) => places.packable(from, stored * 1000)
  // Five at once; then three are left besides the latest four. The file has to know them and the one behind them.
  expect([packable(0, 12), packable(60, 12), packable(60, 9), packable(60, 8)]).toEqual([60, 90, 90, 80])
  // With version 7 the seventh step has to stay, so packing ends behind the sixth, at 70. From 90
  // nothing is left besides the latest four.
  expect([packable(60, 7), packable(90, 12), packable(0, 0)]).toEqual([70, undefined, undefined])
})
