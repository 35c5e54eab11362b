import type { Concepts } from "../rules/Concepts.ts"
import { NEXT, ruleKinds, X, Y } from "../rules/Rules.ts"
import { NO_CHOICE } from "./ChoiceSets.ts"
import { isApart, type Scene } from "./Scene.ts"
import type { Thing } from "./World.ts"
import { count } from "./work.ts"

/** Tells what contradicts itself at first sight, so that nobody has to try it out. */
export class Exclusions {
  readonly #scene: Scene
  /** By concept: what nothing belongs to as well. */
  readonly #partners: ReadonlyMap<number, readonly number[]>

  constructor(scene: Scene) {
    this.#scene = scene
    this.#partners = partnersIn(scene.terms)
  }

  /** The choices because of which two things are not the same; undefined when nothing is known against it. */
  difference(one: Thing, other: Thing): number | undefined {
    const { world, choices } = this.#scene
    const apart = world
      .linksBetween(one.number, other.number)
      .find(link => isApart(this.#scene, one.links[link]!))
    if (apart !== undefined) return one.links[apart + 2]!
    let found: number | undefined
    count(one.concepts.size)
    for (const [concept, behind] of one.concepts)
      for (const partner of this.#partners.get(concept) ?? []) {
        const ofPartner = other.concepts.get(partner)
        if (ofPartner === undefined) continue
        found = choices.union(behind, ofPartner)
        // What depends on nothing tells most.
        if (found === NO_CHOICE) return found
      }
    return found
  }

  /** The same for a thing that does not belong to a concept. */
  denial({ concepts, denied }: Thing, concept: number): number | undefined {
    const partner = this.#partners.get(concept)?.find(each => concepts.has(each))
    return denied.get(concept) ?? (partner === undefined ? undefined : concepts.get(partner))
  }
}

function partnersIn(terms: Concepts): ReadonlyMap<number, readonly number[]> {
  const { items, latest } = terms.rules
  const partners = new Map<number, number[]>()
  for (let concept = 0; concept < latest.length; concept++)
    for (let rule = latest[concept]!; rule > 0; rule = items[rule + NEXT]!) {
      if (items[rule] !== ruleKinds.TOGETHER || !terms.isEmpty(items[rule + Y]!)) continue
      const known = partners.get(concept)
      if (known) known.push(items[rule + X]!)
      else partners.set(concept, [items[rule + X]!])
    }
  return partners
}
