/*
 * Drives a history through 399 random steps per seed, checking that a step taken back leaves no
 * trace and that undoing, then redoing, everything restores the same sign.
 */
import { expect, test } from "vitest"
import { randomNumbers } from "../testRandomNumbers.ts"
import { testSeeds } from "../testSeeds.ts"
import { ChangeHistory, untouched } from "./ChangeHistory.ts"
import { randomSteps, toldBy } from "./testSteps.ts"

test.each(testSeeds([3]))(
  "a step that does not reach the disk leaves no trace, whatever came before it (%s)",
  seed => {
    const history = new ChangeHistory()
    const next = randomSteps(randomNumbers(seed), history)
    for (let number = 1; number < 400; number++) {
      const step = next(number)
      const before = toldBy(history)
      history.follow(step, [])()
      expect(toldBy(history)).toEqual(before)
      expect(history.answer(step.auditId)).toBeUndefined()
      history.follow(step, [])
    }
    const { inForce } = history
    const undone = history.nextUndos(Number.POSITIVE_INFINITY)
    const move = (type: "undo" | "redo", id: string, parts: number[]) =>
      history.follow({ type, id, parts, auditId: "", time: "", user: { id: "", name: "" } }, [])
    const partsOf = (entry: (typeof undone)[number]) => [0, 1].filter(part => !entry.undone.has(part))
    for (const entry of undone) move("undo", entry.set.id, partsOf(entry))
    expect(history.inForce).toBe(untouched)
    // These entries date from before the undos, so the same parts are named again, and parts
    // undone earlier stay undone.
    for (const entry of undone) move("redo", entry.set.id, partsOf(entry))
    // The sign is a sum, so the order of the redos does not matter.
    expect(history.inForce).toBe(inForce)
  },
)
