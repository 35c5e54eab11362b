import { NOTHING } from "../rules/Concepts.ts"
import { NEXT, ruleKinds, X, Y } from "../rules/Rules.ts"
import type { Exclusions } from "./Exclusions.ts"
import { linkedTo, type Scene, Unsure } from "./Scene.ts"
import { LINK, type Thing } from "./World.ts"
import { count } from "./work.ts"

const { SUBCLASS, TOGETHER, SOME, SEVERAL, AFTER, SELF, INDIVIDUAL } = ruleKinds

/** Each is told apart from all others. */
const mostOfAKind = 500

/** An individual matters to what was taken for a question about classes alone. */
export class NeedsIndividuals extends Error {}

/** What the rules of an ontology say about the things in a world, without any choice. */
export class WorldRules {
  /** By individual: the thing that it was at first. */
  readonly individuals = new Map<number, number>()
  readonly #scene: Scene
  readonly #exclusions: Exclusions
  readonly #isIndividual: Uint8Array
  /** By concept: 1 when it needs something; most that speak of links only say what these lead to. */
  readonly #isNeeding: Uint8Array

  constructor(scene: Scene, exclusions: Exclusions) {
    this.#scene = scene
    this.#exclusions = exclusions
    this.#isIndividual = new Uint8Array(scene.terms.size)
    for (const individual of scene.terms.individuals) this.#isIndividual[individual] = 1
    const { items, latest } = scene.terms.rules
    this.#isNeeding = new Uint8Array(scene.terms.size)
    for (let concept = 0; concept < latest.length; concept++)
      for (let rule = latest[concept]!; rule > 0; rule = items[rule + NEXT]!)
        if (items[rule] === SOME || items[rule] === SEVERAL) this.#isNeeding[concept] = 1
  }

  /** What follows for a thing from belonging to a concept. */
  follow(number: number, concept: number): void {
    const { terms, world, properties, choices } = this.#scene
    const thing = world.things[number]!
    const { concepts, links } = thing
    const behind = concepts.get(concept)!
    const { items, latest } = terms.rules
    for (let rule = latest[concept] ?? 0; rule > 0 && !thing.isGone; rule = items[rule + NEXT]!) {
      count(1)
      const x = items[rule + X]!
      const y = items[rule + Y]!
      switch (items[rule]) {
        case SUBCLASS:
          world.hold(number, x, behind)
          break
        case TOGETHER: {
          const other = concepts.get(x)
          if (other !== undefined) world.hold(number, y, choices.union(behind, other))
          break
        }
        case AFTER:
          for (let link = 0; link < links.length; link += LINK)
            if (properties.isBelow(links[link]!, x))
              world.hold(links[link + 1]!, y, choices.union(behind, links[link + 2]!))
          break
        case SELF:
          world.link(number, x, number, behind)
          break
        case SOME:
          if (this.#isIndividual[y] === 1) {
            const individual = this.#individual(y)
            world.link(number, x, individual.number, choices.union(behind, individual.concepts.get(y)!))
          }
          break
        case INDIVIDUAL: {
          const individual = this.#individual(concept)
          if (individual !== thing)
            world.join(number, individual.number, choices.union(behind, individual.concepts.get(concept)!))
        }
      }
    }
  }

  #individual(concept: number): Thing {
    const first = this.individuals.get(concept)
    if (first === undefined) throw new NeedsIndividuals()
    return this.#scene.world.current(first)
  }

  /** What follows for two things from the links between them. */
  followLinks(from: number, to: number): void {
    const { terms, world, properties, choices } = this.#scene
    const { links, linking, concepts } = world.things[from]!
    const { items, latest } = terms.rules
    const between = world.linksBetween(from, to)
    for (const link of between) {
      const [property, behind] = [links[link]!, links[link + 2]!]
      for (const concept of properties.starts[property]!) world.hold(from, concept, behind)
      count(linking.length)
      for (const concept of linking)
        for (let rule = latest[concept]!; rule > 0; rule = items[rule + NEXT]!)
          if (items[rule] === AFTER && properties.isBelow(property, items[rule + X]!))
            world.hold(to, items[rule + Y]!, choices.union(behind, concepts.get(concept)!))
      if (from === to)
        for (const self of terms.ofSelf)
          if (properties.isBelow(property, self.property)) world.hold(from, self.concept, behind)
      if (terms.disjointProperties.length > 0)
        for (const other of between)
          if (properties.areDisjoint(property, links[other]!))
            world.hold(from, NOTHING, choices.union(behind, links[other + 2]!))
    }
  }

  /** Makes what a thing needs and does not have yet; tells whether there was anything to make. */
  supply(thing: Thing): boolean {
    const { rules, counts } = this.#scene.terms
    const { items, latest } = rules
    let isChanged = false
    const needing = thing.linking.filter(concept => this.#isNeeding[concept] === 1)
    // Who needs two of a kind need not have another one.
    for (const wanted of [SEVERAL, SOME])
      for (const concept of needing)
        for (let rule = latest[concept]!; rule > 0; rule = items[rule + NEXT]!) {
          if (items[rule] !== wanted) continue
          const [property, filler] = [items[rule + X]!, items[rule + Y]!]
          const count = wanted === SOME ? 1 : (counts.get(concept) ?? 2)
          if (this.#has(thing, property, filler, count)) continue
          this.#make(thing, property, filler, count, thing.concepts.get(concept)!)
          isChanged = true
        }
    return isChanged
  }

  /** Whether it has so many links of a kind to things of which none can be another one. */
  #has(thing: Thing, property: number, filler: number, count: number): boolean {
    const found = linkedTo(this.#scene, thing, property, filler)
    if (count === 1) return found.length > 0
    return found.some(({ to: first }) => {
      const group = [first]
      for (const { to } of found)
        if (group.every(each => each !== to && this.#exclusions.difference(each, to) !== undefined))
          group.push(to)
      return group.length >= count
    })
  }

  #make(thing: Thing, property: number, filler: number, count: number, behind: number): void {
    if (count > mostOfAKind) throw new Unsure()
    const { world, properties, apart } = this.#scene
    const made: number[] = []
    for (let index = 0; index < count; index++) {
      const other = world.create(properties.isData[property]!, thing.number)
      world.link(thing.number, property, other, behind)
      world.hold(other, filler, behind)
      for (const each of made) world.link(each, apart, other, behind)
      made.push(other)
    }
  }
}
