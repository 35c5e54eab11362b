import { type Concepts, NOTHING, THING } from "./Concepts.ts"
import type { PropertyTable } from "./PropertyTable.ts"
import { LINK, type Prototypes, type SetMap, TARGET } from "./Prototypes.ts"
import { NEXT, ruleKinds, X, Y } from "./Rules.ts"

const { SUBCLASS, TOGETHER, SOME, BEFORE, AFTER } = ruleKinds

/** All that is known of the individuals. */
interface Known {
  readonly terms: Concepts
  readonly properties: PropertyTable
  readonly prototypes: Prototypes
  /** By prototype: those that are the same individual. */
  readonly followers: SetMap
  /** See `mayContradict`. */
  readonly may: Uint8Array
  /** See `Concepts.countedConcepts`. */
  readonly counted: ReadonlySet<number>
}

/**
 * Whether it contradicts anything that an individual belongs to some more concepts: it may tell something new to whatever links to it,
 * and so on. Undefined where that takes more thought.
 */
export function supposeMore(known: Known, individual: number, more: Iterable<number>): boolean | undefined {
  const { terms, properties, prototypes, followers, may, counted } = known
  const { concepts, exists, individuals, links, linked, after, selves } = prototypes
  const { items, latest } = terms.rules
  const told = new Map<number, Set<number>>()
  const open: (readonly [prototype: number, concept: number])[] = []
  let isSure = true
  /** Whether there would be further links, and further demands on what links lead to. */
  let [hasLinks, hasDemands] = [false, false]
  const belongs = (prototype: number, concept: number) =>
    told.get(prototype)?.has(concept) === true || concepts.includes(prototype, concept)
  const tell = (prototype: number, concept: number) => {
    if (exists[prototype] === 0 || belongs(prototype, concept)) return
    told.set(prototype, (told.get(prototype) ?? new Set()).add(concept))
    open.push([prototype, concept])
  }
  for (const concept of more) tell(individual, concept)
  for (let next = open.pop(); next; next = open.pop()) {
    const [prototype, concept] = next
    if (concept === NOTHING) return true
    for (const follower of followers.each(prototype)) tell(follower, concept)
    if (counted.has(concept) || selves.has(prototype)) isSure = false
    for (let rule = latest[concept] ?? 0; rule > 0; rule = items[rule + NEXT]!) {
      const [kind, x, y] = [items[rule], items[rule + X]!, items[rule + Y]!]
      if (kind === SUBCLASS) tell(prototype, x)
      else if (kind === TOGETHER) {
        if (belongs(prototype, x)) tell(prototype, y)
      } else if (kind === BEFORE) {
        // A mere thing is one link more to count.
        if (y === THING) isSure = false
        else
          for (const source of new Set(linked.of(prototype)))
            if (hasLink(source, x, prototype)) tell(source, y)
      } else if (kind === AFTER) {
        demand(prototype, x, y)
      } else if (kind === SOME && !properties.isData[x]) {
        hasLinks = true
        if (after.lengths[prototype]! > 0) hasDemands = true
        for (const start of properties.starts[x]!) tell(prototype, start)
        const isHarmless = [y, ...properties.ends[x]!].every(each => may[each] === 0)
        if (!isHarmless || terms.disjointProperties.length > 0) isSure = false
      } else isSure = false
    }
  }
  return isSure && !(hasLinks && hasDemands) ? false : undefined

  function demand(prototype: number, property: number, concept: number): void {
    hasDemands = true
    const all = links.of(prototype)
    for (let link = 0; link < all.length; link += LINK) {
      const target = all[link + TARGET]!
      if (!properties.isBelow(all[link]!, property)) continue
      if (individuals.has(target)) tell(target, concept)
      else if (!belongs(target, concept)) isSure = false
    }
  }

  function hasLink(source: number, property: number, target: number): boolean {
    const all = links.of(source)
    for (let link = 0; link < all.length; link += LINK)
      if (all[link + TARGET] === target && properties.isBelow(all[link]!, property)) return true
    return false
  }
}
