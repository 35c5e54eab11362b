import { type Concepts, NOTHING } from "./Concepts.ts"
import { inverseOf } from "./Properties.ts"
import type { PropertyTable } from "./PropertyTable.ts"
import { LINK, type LinkKind, type Prototypes, TARGET, THE_SAME } from "./Prototypes.ts"
import { takeSides } from "./takeSides.ts"

interface Neighbour {
  /** Something like it. */
  readonly target: number
  readonly ways: readonly number[]
  /** It cannot be done without. */
  readonly isNamed: boolean
}

/**
 * What follows from how many things of a kind prototypes are linked to: pairs of a prototype and a concept that it belongs to. Where
 * some of these things may be the same or not, more may follow than can be said (`doubts`). Who takes sides does so when nothing else
 * follows.
 */
export function countLinks(
  terms: Concepts,
  prototypes: Prototypes,
  properties: PropertyTable,
): (readonly [prototype: number, concept: number])[] {
  const { atLeast, atMost, doubts, side } = terms
  if (atLeast.length + atMost.length + (side ? terms.choices.length : 0) === 0) return []
  const { concepts, links, linked, individuals, several } = prototypes
  /** The same for all prototypes that are one individual. */
  const identityOf = (prototype: number) => Math.min(...(individuals.get(prototype) ?? [prototype]))

  /** By individual: who links to it, and how. */
  const incoming = new Map<number, (readonly [source: number, property: number])[]>()
  for (let source = 0; source < prototypes.size; source++) {
    // Who is an individual only if something else exists, as in a question, has no say.
    if (individuals.has(source) && prototypes.exists[source] === 0) continue
    const all = links.of(source)
    for (let link = 0; link < all.length; link += LINK) {
      const target = all[link + TARGET]!
      if (!individuals.has(target)) continue
      const known = incoming.get(identityOf(target)) ?? []
      incoming.set(identityOf(target), known)
      known.push([source, all[link]!])
    }
  }

  const found: (readonly [number, number])[] = []
  for (let prototype = 0; prototype < prototypes.size; prototype++) {
    if (concepts.includes(prototype, NOTHING)) continue
    for (const { concept, property, filler, count } of atLeast) {
      if (concepts.includes(prototype, concept)) continue
      const { sure, possible } = countOf(prototype, property, filler, count)
      // Who takes sides says that there are as many as there may be.
      if (sure >= count || (side && possible >= count)) found.push([prototype, concept])
      else if (possible >= count) doubts.add("numbers")
    }
    for (const { concept, property, filler, count } of atMost) {
      if (!concepts.includes(prototype, concept)) continue
      const { sure, possible } = countOf(prototype, property, filler, count + 1)
      if (sure > count) found.push([prototype, NOTHING])
      else if (possible > count) doubts.add("numbers")
    }
  }
  if (found.length > 0 || !side) return found
  return takeSides(terms, prototypes, (prototype, held) =>
    atMost.some(
      ({ concept, property, filler, count }) =>
        held.includes(concept) && countOf(prototype, property, filler, count + 1).possible > count,
    ),
  )

  /** `limit` tells from where on it matters how many there may be. */
  function countOf(prototype: number, property: number, filler: number, limit: number) {
    /** By identity, or by what tells the link. */
    const neighbours = new Map<string, Neighbour>()
    const note = (way: number, target: number, link: number) => {
      if (!properties.isBelow(way, property) || !prototypes.isIn(target, filler)) return
      const isNamed = individuals.has(target)
      const key = isNamed ? `${identityOf(target)}` : `link ${link}`
      neighbours.set(key, { target, ways: [...(neighbours.get(key)?.ways ?? []), way], isNamed })
    }
    const all = links.of(prototype)
    for (let link = 0; link < all.length; link += LINK)
      note(all[link]!, all[link + TARGET]!, all[link + THE_SAME]!)
    let endless = 0
    if (individuals.has(prototype)) {
      for (const [source, way] of incoming.get(identityOf(prototype)) ?? []) {
        if (individuals.has(source)) note(inverseOf(way), source, 0)
        // There may be any number of such things.
        else if (properties.isBelow(inverseOf(way), property) && prototypes.isIn(source, filler))
          endless = Number.POSITIVE_INFINITY
      }
    }
    const stated = (several.get(prototype) ?? []).filter(
      each => properties.isBelow(each.property, property) && areAllIn(prototype, each, filler),
    )
    const known = [...neighbours.values()]
    const most = stated.reduce((sum, { count }) => sum + count, known.length + endless)
    // What leads to it may be one more.
    if (most + 1 < limit) return { sure: 0, possible: 0 }
    const sources = individuals.has(prototype) ? [] : waysBack(prototype, property, filler)
    const needed = neededOf(known)
    const possible = (all: readonly Neighbour[]) => {
      /** Who has two children at least may have those that are known. */
      const lacking = stated.map(each => {
        const isOne = ({ target, ways }: Neighbour) =>
          ways.some(way => properties.isBelow(way, each.property)) &&
          prototypes.concepts.includes(target, each.filler)
        return Math.max(each.count - all.filter(isOne).length, 0)
      })
      return lacking.reduce((sum, count) => sum + count, all.length + endless)
    }
    const different: number[] = []
    for (const { target } of needed.length < limit ? [] : needed)
      if (different.every(other => areDifferent(target, other))) different.push(target)
    return {
      sure: Math.max(different.length, ...stated.map(each => each.count)),
      // What leads here is one of them, whichever it is.
      possible: Math.max(possible(needed), ...sources.map(source => possible(neededOf([source, ...known])))),
    }
  }

  /** Somebody who has a daughter with a name need not have another one to have a child. */
  function neededOf(neighbours: readonly Neighbour[]): readonly Neighbour[] {
    const named = neighbours.filter(({ isNamed }) => isNamed)
    const others = neighbours.filter(({ isNamed }) => !isNamed)
    const further = others.filter(
      (other, index) =>
        !named.some(neighbour => isAllThat(neighbour, other)) &&
        !others.some(
          (neighbour, place) =>
            place !== index && isAllThat(neighbour, other) && (place < index || !isAllThat(other, neighbour)),
        ),
    )
    return [...named, ...further]
  }

  /** Whether all links of a kind lead to members of the concept. */
  function areAllIn(prototype: number, { property, filler }: LinkKind, concept: number): boolean {
    const all = links.of(prototype)
    for (let link = 0; link < all.length; link += LINK) {
      const target = all[link + TARGET]!
      const isMeant = all[link] === property && prototypes.isIn(target, filler)
      if (isMeant && !prototypes.isIn(target, concept)) return false
    }
    return true
  }

  /** Whether one neighbour is everything that is demanded of the other. */
  function isAllThat(one: Neighbour, other: Neighbour): boolean {
    return (
      other.ways.every(way => one.ways.some(own => properties.isBelow(own, way))) &&
      concepts.of(other.target).every(concept => concepts.includes(one.target, concept))
    )
  }

  /** By whatever has a link to a prototype: what the way back adds to its neighbours. */
  function waysBack(prototype: number, property: number, filler: number): readonly Neighbour[] {
    return [...new Set(linked.of(prototype))].flatMap(source => {
      if (!prototypes.isIn(source, filler)) return []
      const all = links.of(source)
      const ways: number[] = []
      for (let link = 0; link < all.length; link += LINK)
        if (all[link + TARGET] === prototype && properties.isBelow(inverseOf(all[link]!), property))
          ways.push(inverseOf(all[link]!))
      return ways.length > 0 ? [{ target: source, ways, isNamed: true }] : []
    })
  }

  /** Whether they belong to something that excludes each other, as far as a single rule tells. */
  function areDifferent(one: number, other: number): boolean {
    const others = new Set(concepts.of(other))
    return concepts.of(one).some(concept => terms.excludes(concept, each => others.has(each)))
  }
}
