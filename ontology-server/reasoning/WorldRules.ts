import { type ChoiceSets, NO_CHOICE } from "./ChoiceSets.ts"
import { type Concepts, NOTHING, THING, VALUE } from "./Concepts.ts"
import type { PropertyTable } from "./PropertyTable.ts"
import { NEXT, ruleKinds, X, Y } from "./Rules.ts"
import { LINK, type Thing, type World } from "./World.ts"

const { SUBCLASS, TOGETHER, SOME, SEVERAL, AT_MOST_ONE, AFTER, SELF, INDIVIDUAL } = ruleKinds

/** What may be tried out: that a thing belongs to a concept, or that two things are the same. */
export type Case =
  { readonly thing: number; readonly concept: number } | { readonly one: number; readonly other: number }

/** Cases of which one must hold, and the choices because of which that is so. */
export interface Cases {
  readonly cases: readonly Case[]
  readonly behind: number
}

/** No more than so many links of a kind, or the thing belongs to `otherwise`. */
interface Limit {
  readonly property: number
  readonly filler: number
  readonly most: number
  readonly otherwise: number
  readonly behind: number
}

/** An individual matters to what was taken for a question about classes alone. */
export class NeedsIndividuals extends Error {}

/** What the rules of an ontology say about the things in a world. */
export class WorldRules {
  /** By individual: the thing that it was at first. */
  readonly individuals = new Map<number, number>()
  readonly #terms: Concepts
  readonly #properties: PropertyTable
  readonly #choices: ChoiceSets
  readonly #world: World
  readonly #apart: number
  /** By concept: what nothing belongs to as well. */
  readonly #isIndividual: Uint8Array
  readonly #excluded: ReadonlyMap<number, readonly number[]>

  constructor(terms: Concepts, properties: PropertyTable, choices: ChoiceSets, world: World, apart: number) {
    this.#terms = terms
    this.#properties = properties
    this.#choices = choices
    this.#world = world
    this.#apart = apart
    this.#isIndividual = new Uint8Array(terms.size)
    for (const individual of terms.individuals) this.#isIndividual[individual] = 1
    this.#excluded = exclusionsIn(terms)
  }

  /** What follows for a thing from belonging to a concept. */
  follow(number: number, concept: number): void {
    const world = this.#world
    const thing = world.things[number]!
    const { concepts, links } = thing
    const behind = concepts.get(concept)!
    const { items, latest } = this.#terms.rules
    for (let rule = latest[concept] ?? 0; rule > 0 && !thing.isGone; rule = items[rule + NEXT]!) {
      const x = items[rule + X]!
      const y = items[rule + Y]!
      switch (items[rule]) {
        case SUBCLASS:
          world.hold(number, x, behind)
          break
        case TOGETHER: {
          const other = concepts.get(x)
          if (other !== undefined) world.hold(number, y, this.#choices.union(behind, other))
          break
        }
        case AFTER:
          for (let link = 0; link < links.length; link += LINK)
            if (this.#properties.isBelow(links[link]!, x))
              world.hold(links[link + 1]!, y, this.#choices.union(behind, links[link + 2]!))
          break
        case SELF:
          world.link(number, x, number, behind)
          break
        case SOME:
          if (this.#isIndividual[y] === 1) {
            const individual = this.#individual(y)
            const isIn = individual.concepts.get(y)!
            world.link(number, x, individual.number, this.#choices.union(behind, isIn))
          }
          break
        case INDIVIDUAL: {
          const individual = this.#individual(concept)
          if (individual !== thing)
            world.join(
              number,
              individual.number,
              this.#choices.union(behind, individual.concepts.get(concept)!),
            )
        }
      }
    }
  }

  #individual(concept: number): Thing {
    const first = this.individuals.get(concept)
    if (first === undefined) throw new NeedsIndividuals()
    return this.#world.current(first)
  }

  /** What follows for two things from the links between them. */
  followLinks(from: number, to: number): void {
    const world = this.#world
    const { links, linking, concepts } = world.things[from]!
    const { items, latest } = this.#terms.rules
    const between = world.linksBetween(from, to)
    for (const link of between) {
      const [property, behind] = [links[link]!, links[link + 2]!]
      for (const concept of this.#properties.starts[property]!) world.hold(from, concept, behind)
      for (const concept of linking)
        for (let rule = latest[concept]!; rule > 0; rule = items[rule + NEXT]!)
          if (items[rule] === AFTER && this.#properties.isBelow(property, items[rule + X]!))
            world.hold(to, items[rule + Y]!, this.#choices.union(behind, concepts.get(concept)!))
      if (from === to)
        for (const self of this.#terms.ofSelf)
          if (this.#properties.isBelow(property, self.property)) world.hold(from, self.concept, behind)
      if (this.#terms.disjointProperties.length > 0)
        for (const other of between)
          if (this.#properties.areDisjoint(property, links[other]!))
            world.hold(from, NOTHING, this.#choices.union(behind, links[other + 2]!))
    }
  }

  /** Makes what a thing needs and does not have yet; tells whether there was anything to make. */
  supply(thing: Thing): boolean {
    const { items, latest } = this.#terms.rules
    let isChanged = false
    // Who needs two of a kind need not have another one.
    for (const wanted of [SEVERAL, SOME])
      for (const concept of thing.linking.slice())
        for (let rule = latest[concept]!; rule > 0; rule = items[rule + NEXT]!) {
          if (items[rule] !== wanted) continue
          const [property, filler] = [items[rule + X]!, items[rule + Y]!]
          const count = wanted === SOME ? 1 : (this.#terms.counts.get(concept) ?? 2)
          if (this.#hasApart(thing, property, filler, count)) continue
          this.#make(thing, property, filler, count, thing.concepts.get(concept)!)
          isChanged = true
        }
    return isChanged
  }

  #make(thing: Thing, property: number, filler: number, count: number, behind: number): void {
    const world = this.#world
    const made: number[] = []
    for (let index = 0; index < count; index++) {
      const other = world.create(this.#properties.isData[property]!, thing.number)
      world.link(thing.number, property, other, behind)
      world.hold(other, filler, behind)
      for (const each of made) world.link(each, this.#apart, other, behind)
      made.push(other)
    }
  }

  /** Whether it has so many links of a kind to things of which none can be another one. */
  #hasApart(thing: Thing, property: number, filler: number, count: number): boolean {
    const found = this.#linked(thing, property, filler)
    if (count === 1) return found.length > 0
    return found.some(({ to: first }) => {
      const group = [first]
      for (const { to } of found)
        if (group.every(each => each !== to && this.#difference(each, to) !== undefined)) group.push(to)
      return group.length >= count
    })
  }

  /** The choices because of which two things cannot be the same, as far as that is plain to see. */
  #difference(one: number, other: number): number | undefined {
    const { concepts, links } = this.#world.things[one]!
    const apart = this.#world.linksBetween(one, other).find(link => links[link]! >> 1 === this.#apart >> 1)
    if (apart !== undefined) return links[apart + 2]!
    const others = this.#world.things[other]!.concepts
    let found: number | undefined
    for (const [concept, choices] of concepts)
      for (const partner of this.#excluded.get(concept) ?? []) {
        const ofPartner = others.get(partner)
        if (ofPartner === undefined) continue
        found = this.#choices.union(choices, ofPartner)
        // What depends on nothing tells most.
        if (found === NO_CHOICE) return found
      }
    return found
  }

  /** The choices because of which a thing cannot belong to a concept, as far as that is plain to see. */
  denial(number: number, concept: number): number | undefined {
    const { concepts, denied } = this.#world.things[number]!
    const isDenied = denied.get(concept)
    if (isDenied !== undefined) return isDenied
    for (const partner of this.#excluded.get(concept) ?? []) {
      const held = concepts.get(partner)
      if (held !== undefined) return held
    }
    return undefined
  }

  /** To which members of `filler` a thing has links of a property, with the choices behind each. */
  #linked({ links }: Thing, property: number, filler = this.#properties.isData[property] ? VALUE : THING) {
    const found: { readonly to: number; readonly behind: number }[] = []
    for (let link = 0; link < links.length; link += LINK) {
      if (!this.#properties.isBelow(links[link]!, property)) continue
      const to = links[link + 1]!
      const { isGone, concepts } = this.#world.things[to]!
      const isIn = concepts.get(filler)
      if (isGone || isIn === undefined || found.some(other => other.to === to)) continue
      found.push({ to, behind: this.#choices.union(links[link + 2]!, isIn) })
    }
    return found
  }

  /** How many things and conclusions it would take, more or less, if a thing belonged to a concept. */
  effort(thing: Thing, concept: number): number {
    const { items } = this.#terms.rules
    let effort = 0
    const needed = (property: number) =>
      thing.linking.reduce((sum, each) => sum + this.#needs(each, property), 0) +
      this.#linked(thing, property).length
    for (const each of this.#above(concept)) {
      if (thing.concepts.has(each)) continue
      for (let rule = this.#terms.rules.latest[each] ?? 0; rule > 0; rule = items[rule + NEXT]!) {
        const [kind, x] = [items[rule], items[rule + X]!]
        if (kind === SOME) effort += 1
        if (kind === SEVERAL) effort += this.#terms.counts.get(each) ?? 2
        if (kind === AFTER) effort += 2 * needed(x)
        if (kind === AT_MOST_ONE && needed(x) > 1) effort += 5 * needed(x)
      }
      for (const { concept: limit, property, count } of this.#terms.atMost)
        if (limit === each && needed(property) > count) effort += 5 * (needed(property) - count)
    }
    return effort
  }

  readonly #known = new Map<number, readonly number[]>()
  #above(concept: number): readonly number[] {
    const known = this.#known.get(concept)
    if (known) return known
    const { items, latest } = this.#terms.rules
    const found = new Set([concept])
    for (const each of found)
      for (let rule = latest[each] ?? 0; rule > 0; rule = items[rule + NEXT]!)
        if (items[rule] === SUBCLASS) found.add(items[rule + X]!)
    const all = [...found]
    this.#known.set(concept, all)
    return all
  }

  #needs(concept: number, property: number): number {
    const { items, latest } = this.#terms.rules
    let count = 0
    for (let rule = latest[concept] ?? 0; rule > 0; rule = items[rule + NEXT]!)
      if (items[rule] === SOME && this.#properties.isBelow(items[rule + X]!, property)) count++
    return count
  }

  /** What may be where a thing has too many links. */
  exceeded(thing: Thing): Cases | undefined {
    if (thing.links.length <= LINK) return undefined
    for (const limit of this.#limitsOf(thing)) {
      if (!this.#hasMore(thing, limit.property, limit.most)) continue
      const linked = this.#linked(thing, limit.property, limit.filler)
      if (linked.length <= limit.most) continue
      // Two of them must be the same.
      const group = linked.slice(0, limit.most + 1)
      let { behind } = limit
      const cases: Case[] = []
      for (const [index, { to: one, behind: ofOne }] of group.entries()) {
        behind = this.#choices.union(behind, ofOne)
        for (const { to: other } of group.slice(index + 1)) {
          const difference = this.#difference(one, other)
          if (difference === undefined) cases.push({ one, other })
          else behind = this.#choices.union(behind, difference)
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
      if (this.#properties.isBelow(links[link]!, property)) count++
    return count > most
  }

  *#limitsOf({ concepts, linking }: Thing): Generator<Limit> {
    const { functional, atMost, atLeast, rules } = this.#terms
    const { items, latest } = rules
    for (const property of functional) {
      const filler = this.#properties.isData[property] ? VALUE : THING
      yield { property, filler, most: 1, otherwise: NOTHING, behind: NO_CHOICE }
    }
    for (const concept of linking)
      for (let rule = latest[concept]!; rule > 0; rule = items[rule + NEXT]!)
        if (items[rule] === AT_MOST_ONE)
          yield {
            property: items[rule + X]!,
            filler: items[rule + Y]!,
            most: 1,
            otherwise: NOTHING,
            behind: concepts.get(concept)!,
          }
    for (const { concept, property, filler, count } of atMost) {
      const behind = concepts.get(concept)
      if (behind !== undefined) yield { property, filler, most: count, otherwise: NOTHING, behind }
    }
    for (const { concept, property, filler, count } of atLeast)
      if (!concepts.has(concept))
        yield { property, filler, most: count - 1, otherwise: concept, behind: NO_CHOICE }
  }

  /** Two individuals that are the same because they agree in all properties of a key. */
  sameByKey(): Cases | undefined {
    for (const { concept, properties } of this.#terms.keys) {
      const keyed = [...this.#terms.named].flatMap(name => {
        const thing = this.individuals.has(name) ? this.#individual(name) : undefined
        return thing?.concepts.has(concept) ? [thing] : []
      })
      for (const [index, one] of keyed.entries())
        for (const other of keyed.slice(index + 1)) {
          if (one === other) continue
          const agreements = properties.map(property => this.#agreement(one, other, property))
          if (!agreements.every(agreement => agreement !== undefined)) continue
          const behind = [...agreements, one.concepts.get(concept)!, other.concepts.get(concept)!]
          return {
            cases: [{ one: one.number, other: other.number }],
            behind: behind.reduce((all, each) => this.#choices.union(all, each), NO_CHOICE),
          }
        }
    }
    return undefined
  }

  /** The choices because of which both have a property to the same individual or value. */
  #agreement(one: Thing, other: Thing, property: number): number | undefined {
    const { named, values } = this.#terms
    const linked = this.#linked(other, property)
    for (const { to, behind } of this.#linked(one, property))
      for (const [concept, choices] of this.#world.things[to]!.concepts) {
        if (!named.has(concept) && !values.has(concept)) continue
        const same = linked.find(each => this.#world.things[each.to]!.concepts.has(concept))
        if (!same) continue
        const ofSame = this.#world.things[same.to]!.concepts.get(concept)!
        return [behind, choices, same.behind].reduce((all, each) => this.#choices.union(all, each), ofSame)
      }
    return undefined
  }

  /** Whether something may limit how many links an individual has. */
  isLimited(thing: Thing, property: number): boolean {
    for (const limit of this.#limitsOf(thing))
      if (this.#properties.isBelow(property, limit.property)) return true
    return false
  }
}

function exclusionsIn({ rules: { items, latest } }: Concepts): ReadonlyMap<number, readonly number[]> {
  const isEmpty = (concept: number) => {
    for (let rule = latest[concept] ?? 0; rule > 0; rule = items[rule + NEXT]!)
      if (items[rule] === SUBCLASS && items[rule + X] === NOTHING) return true
    return concept === NOTHING
  }
  const exclusions = new Map<number, number[]>()
  for (let concept = 0; concept < latest.length; concept++)
    for (let rule = latest[concept]!; rule > 0; rule = items[rule + NEXT]!) {
      if (items[rule] !== TOGETHER || !isEmpty(items[rule + Y]!)) continue
      const known = exclusions.get(concept)
      if (known) known.push(items[rule + X]!)
      else exclusions.set(concept, [items[rule + X]!])
    }
  return exclusions
}
