import { expect, test } from "vitest"
import { Slowdown } from "./Slowdown.ts"

test("some tries are free, then there is one in each interval, for each by themselves", () => {
  const slowdown = new Slowdown(3, 100)
  const tries = (who: string, now: number, count: number) =>
    Array.from({ length: count }, () => slowdown.wait(who, now))
  expect(tries("ann", 0, 5)).toEqual([0, 0, 0, 100, 100])
  expect(tries("bob", 0, 1)).toEqual([0])
  expect(tries("ann", 100, 2)).toEqual([0, 100])
  slowdown.forgive("ann")
  expect(tries("ann", 100, 2)).toEqual([0, 100])
  expect(tries("ann", 1000, 4)).toEqual([0, 0, 0, 100])
})
