import { NOTHING, THING, VALUE } from "../rules/Concepts.ts"
import { NEXT, ruleKinds, X, Y } from "../rules/Rules.ts"
import { NO_CHOICE } from "./ChoiceSets.ts"
import type { Exclusions } from "./Exclusions.ts"
import { type Case, type Cases, linkedTo, type Scene } from "./Scene.ts"
import { LINK, type Thing } from "./World.ts"

/** No more than so many links of a kind, or the thing belongs to `otherwise`. */
interface Limit {
  readonly property: number
  readonly filler: number
  readonly most: number
  readonly otherwise: number
  readonly behind: number
}

/** How many links things may have. */
export class WorldLimits {
  readonly #scene: Scene
  readonly #exclusions: Exclusions

  constructor(scene: Scene, exclusions: Exclusions) {
    this.#scene = scene
    this.#exclusions = exclusions
  }

  /** What may be where a thing has too many links. */
  exceededBy(thing: Thing): Cases | undefined {
    if (thing.links.length <= LINK) return undefined
    for (const limit of this.#limitsOf(thing)) {
      if (!this.#hasMore(thing, limit.property, limit.most)) continue
      const linked = linkedTo(this.#scene, thing, limit.property, limit.filler)
      if (linked.length <= limit.most) continue
      // Two of them must be the same.
      const group = linked.slice(0, limit.most + 1)
      const cases: Case[] = []
      let { behind } = limit
      const depend = (choices: number) => {
        behind = this.#scene.choices.union(behind, choices)
      }
      for (const [index, { to: one, behind: ofOne }] of group.entries()) {
        depend(ofOne)
        for (const { to: other } of group.slice(index + 1)) {
          const difference = this.#exclusions.difference(one, other)
          if (difference === undefined) cases.push({ one: one.number, other: other.number })
          else depend(difference)
        }
      }
      // What came last is easily one of those that were there before.
      cases.reverse()
      if (limit.otherwise !== NOTHING) cases.unshift({ thing: thing.number, concept: limit.otherwise })
      return { cases, behind }
    }
    return undefined
  }

  /** Whether a thing has more links of a property than that, wherever they lead. */
  #hasMore({ links }: Thing, property: number, most: number): boolean {
    let count = 0
    for (let link = 0; link < links.length && count <= most; link += LINK)
      if (this.#scene.properties.isBelow(links[link]!, property)) count++
    return count > most
  }

  /** Whether something may limit how many links of a property a thing has. */
  isLimited(thing: Thing, property: number): boolean {
    for (const limit of this.#limitsOf(thing))
      if (this.#scene.properties.isBelow(property, limit.property)) return true
    return false
  }

  *#limitsOf({ concepts, linking }: Thing): Generator<Limit> {
    const { functional, atMost, atLeast, rules } = this.#scene.terms
    const { items, latest } = rules
    for (const property of functional) {
      const filler = this.#scene.properties.isData[property] ? VALUE : THING
      yield { property, filler, most: 1, otherwise: NOTHING, behind: NO_CHOICE }
    }
    for (const concept of linking)
      for (let rule = latest[concept]!; rule > 0; rule = items[rule + NEXT]!) {
        if (items[rule] !== ruleKinds.AT_MOST_ONE) continue
        const [property, filler] = [items[rule + X]!, items[rule + Y]!]
        yield { property, filler, most: 1, otherwise: NOTHING, behind: concepts.get(concept)! }
      }
    for (const { concept, property, filler, count } of atMost) {
      const behind = concepts.get(concept)
      if (behind !== undefined) yield { property, filler, most: count, otherwise: NOTHING, behind }
    }
    for (const { concept, property, filler, count } of atLeast)
      if (!concepts.has(concept))
        yield { property, filler, most: count - 1, otherwise: concept, behind: NO_CHOICE }
  }
}
