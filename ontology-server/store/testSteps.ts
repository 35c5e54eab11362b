/*
 * Makes random but fitting steps for a change history, and gathers all its answers in one plain
 * object that can be compared with another history's. Each step is drawn from what the history
 * offers at that moment, so the one before has to be in it already. The same sequence of random
 * numbers gives the same steps again.
 */
import type { ChangeHistory, HistoryEntry, HistoryStep } from "./ChangeHistory.ts"

const x = (name: number) => `http://x#${name}`
const people = ["mia", "olga"]

/** Makes up steps that can follow in a history: edits that rename, delete and publish things, undos and redos of some of their parts. */
export function randomSteps(random: () => number, history: ChangeHistory): (number: number) => HistoryStep {
  // Undefined when there is nothing to pick from, so a history without anything to undo or redo
  // gets a change instead.
  const pick = <Item>(items: readonly Item[]): Item | undefined => items[Math.floor(random() * items.length)]
  return number => {
    const made = { auditId: `a${number}`, time: new Date(number).toISOString() }
    const user = { id: pick(people)!, name: "" }
    const undone = random() < 0.4 ? pick(history.nextUndos(99)) : undefined
    const redone = random() < 0.4 ? pick(history.nextRedos(99)) : undefined
    // An undo can only take parts that are not undone yet, a redo only those that are.
    const isLeft = (type: "undo" | "redo", part: number) =>
      type === "undo" ? !undone?.undone.has(part) : redone?.undone.has(part)
    const parts = (type: "undo" | "redo") => [0, 1].filter(part => isLeft(type, part) && random() < 0.8)
    if (undone)
      return { type: "undo", id: undone.set.id, ...made, user, parts: parts("undo"), opId: made.auditId }
    if (redone) return { type: "redo", id: redone.set.id, ...made, user, parts: parts("redo") }
    // Few names, so that steps meet each other's classes: step 7 creates x(1), may delete x(2) and
    // may rename x(1) to x(7).
    const operations = [{ operationType: "createClass", operationData: { iri: x(number % 3) } }]
    const part = { label: "", operations, ...(random() < 0.2 && { gone: [x(number % 5)] }) }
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
}

/** All that a history of such steps tells. */
export function toldBy(history: ChangeHistory) {
  const all = [...history.latestFirst()]
  // The oldest entry and one halfway: of five, those at index 4 and 2. Both are undefined in an
  // empty history, which is why `since` asks for the length first.
  const [first, middle] = [all.at(-1), all[all.length >> 1]] as [HistoryEntry, HistoryEntry]
  const names = [0, 1, 2, 3, 4, 99].map(x)
  return {
    all,
    size: history.size,
    byId: all.map(({ set }) => history.get(set.id)),
    inForce: history.inForce,
    next: people.map(person =>
      (["undo", "redo"] as const).map(direction => [...history.next(direction, id => id === person)]),
    ),
    undos: history.nextUndos(99),
    redos: history.nextRedos(99),
    since:
      all.length > 0 &&
      [first, middle].map(each => [...history.since("undo", each), ...history.since("redo", each)]),
    names: history.namesSince(0),
    named: names.map(name => [
      [...history.about(name)],
      new Set(history.irisOf(name)),
      history.tellsOfEnd(name),
      history.hasComeBack(name),
    ]),
    published: history.publications.map(({ set }) => set),
  }
}
