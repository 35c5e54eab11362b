import { expect, test } from "vitest"
import { randomNumbers } from "../testRandomNumbers.ts"
import { ChangeHistory, type HistoryStep, untouched } from "./ChangeHistory.ts"

const x = (name: number) => `http://x#${name}`

test("a step that does not reach the disk leaves no trace, whatever came before it", () => {
  const random = randomNumbers(3)
  const pick = <Item>(items: readonly Item[]): Item | undefined => items[Math.floor(random() * items.length)]
  const history = new ChangeHistory()
  const seen = () => ({
    all: [...history.latestFirst()],
    inForce: history.inForce,
    undos: history.nextUndos(99),
    redos: history.nextRedos(99),
    names: history.namesSince(0),
    about: [0, 1, 2].map(name => history.about(x(name))),
    published: history.published,
  })
  const next = (number: number): HistoryStep => {
    const made = { auditId: `a${number}`, time: new Date(number).toISOString() }
    const user = { id: pick(["mia", "olga"])!, name: "" }
    const undone = random() < 0.4 ? pick(history.nextUndos(99)) : undefined
    const redone = random() < 0.4 ? pick(history.nextRedos(99)) : undefined
    const isLeft = (type: "undo" | "redo", part: number) =>
      type === "undo" ? !undone?.undone.has(part) : redone?.undone.has(part)
    const parts = (type: "undo" | "redo") => [0, 1].filter(part => isLeft(type, part) && random() < 0.8)
    if (undone)
      return { type: "undo", id: undone.set.id, ...made, user, parts: parts("undo"), opId: made.auditId }
    if (redone) return { type: "redo", id: redone.set.id, ...made, user, parts: parts("redo") }
    const part = { label: "", operations: [{ operationType: "", operationData: { iri: x(number % 3) } }] }
    const renames = random() < 0.3 ? ([[x(number % 3), x(number)]] as const) : []
    const publishes = { author: "mia", upTo: "", labels: [] }
    return {
      type: "change",
      id: `s${number}`,
      ...made,
      user,
      label: "",
      source: "",
      renames,
      parts: [part, part],
      ...(random() < 0.2 && { publishes }),
    }
  }
  for (let number = 1; number < 400; number++) {
    const step = next(number)
    const before = seen()
    history.follow(step, [])()
    expect(seen()).toEqual(before)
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
  for (const entry of undone) move("redo", entry.set.id, partsOf(entry))
  expect(history.inForce).toBe(inForce)
})
