import { NEXT, ruleKinds, X } from "../rules/Rules.ts"
import { linkedTo, type Scene } from "./Scene.ts"
import type { Thing } from "./World.ts"

const { SUBCLASS, SOME, SEVERAL, AFTER, AT_MOST_ONE } = ruleKinds

/** Estimates how much it would take if a thing belonged to a concept: what asks for little is likely to go well. */
export class Efforts {
  readonly #scene: Scene
  /** By concept: those above it. */
  readonly #above = new Map<number, readonly number[]>()

  constructor(scene: Scene) {
    this.#scene = scene
  }

  /** More or less the number of new things and of links that have to be looked at. */
  of(thing: Thing, concept: number): number {
    const { atMost, counts, rules } = this.#scene.terms
    const { items, latest } = rules
    let effort = 0
    for (const each of this.#aboveOf(concept)) {
      if (thing.concepts.has(each)) continue
      for (let rule = latest[each] ?? 0; rule > 0; rule = items[rule + NEXT]!) {
        const [kind, x] = [items[rule], items[rule + X]!]
        if (kind === SOME) effort += 1
        if (kind === SEVERAL) effort += counts.get(each) ?? 2
        if (kind === AFTER) effort += 2 * this.#countLinks(thing, x)
        if (kind === AT_MOST_ONE) effort += 5 * Math.max(this.#countLinks(thing, x) - 1, 0)
      }
      for (const { concept: limited, property, count } of atMost)
        if (limited === each) effort += 5 * Math.max(this.#countLinks(thing, property) - count, 0)
    }
    return effort
  }

  /** Those that it has, and those that it needs. */
  #countLinks(thing: Thing, property: number): number {
    const { items, latest } = this.#scene.terms.rules
    let count = linkedTo(this.#scene, thing, property).length
    for (const concept of thing.linking)
      for (let rule = latest[concept] ?? 0; rule > 0; rule = items[rule + NEXT]!)
        if (items[rule] === SOME && this.#scene.properties.isBelow(items[rule + X]!, property)) count++
    return count
  }

  #aboveOf(concept: number): readonly number[] {
    const known = this.#above.get(concept)
    if (known) return known
    const { items, latest } = this.#scene.terms.rules
    const found = new Set([concept])
    for (const each of found)
      for (let rule = latest[each] ?? 0; rule > 0; rule = items[rule + NEXT]!)
        if (items[rule] === SUBCLASS) found.add(items[rule + X]!)
    const above = [...found]
    this.#above.set(concept, above)
    return above
  }
}
