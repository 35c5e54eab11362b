/*
 * Checks how many guesses and mails `Brakes` lets through, by counting which calls in a quick row
 * throw.
 */
import { expect, test } from "vitest"
import { Brakes } from "./Brakes.ts"

const refused = (action: () => unknown) => {
  try {
    action()
    return false
  } catch {
    return true
  }
}
const times = (count: number, action: (index: number) => unknown) =>
  Array.from({ length: count }, (_, index) => refused(() => action(index))).filter(isRefused => isRefused)
    .length

test("whoever guesses is held back, and nobody else", () => {
  const brakes = new Brakes()
  brakes.guess("ann", "home").succeeded()
  // Five tries for one name from one sender pass, so five of the ten are refused.
  expect(times(10, () => brakes.guess("ann", "stranger"))).toBe(5)
  expect(refused(() => brakes.guess("ann", "office"))).toBe(false)
  // From very many addresses: the name is closed to new places, not to its owner's.
  expect(times(200, index => brakes.guess("ann", `stranger ${index}`))).toBeGreaterThan(100)
  // Only a place where `succeeded` was called skips the count for the name: home passes, while
  // office, which merely guessed, is refused.
  expect(refused(() => brakes.guess("ann", "office"))).toBe(true)
  expect(refused(() => brakes.guess("ann", "home"))).toBe(false)
})

test("a course signs up and in from one address, but nobody mails to hundreds of strangers", () => {
  const brakes = new Brakes()
  expect(times(40, index => brakes.mail(`${index}@x.org`, "school"))).toBe(0)
  expect(times(200, index => brakes.guess(`student ${index}`, "school"))).toBe(0)
  // One sender may send 80 mails in a row, so 70 of 150 are refused.
  expect(times(150, index => brakes.mail(`${index}@y.org`, "spammer"))).toBe(70)
})
