import { NOTHING } from "./rules/Concepts.ts"
import type { Entities } from "./rules/Entities.ts"
import { inverted, ListWriter, type NumberLists } from "./rules/NumberLists.ts"
import { BOTTOM, type PackedTaxonomy, TOP } from "./Taxonomy.ts"

/** By entity: the numbers of the entities whose concepts it belongs to; nothing for one that can have no members. */
export function orderOf(entities: Entities, heldBy: (concept: number) => Int32Array): NumberLists {
  const order = new ListWriter(entities.concepts.length)
  for (const concept of entities.concepts) {
    const held = heldBy(concept)
    if (!held.includes(NOTHING)) entities.eachAmong(held, entity => order.push(entity))
    order.end()
  }
  return order.finish()
}

/**
 * Orders entities by what lies above them. The first one is the top entity, the second one the bottom one. By entity, `above`
 * holds the numbers of everything above it, itself and the top entity included; nothing for one that can have no members.
 */
export function taxonomyOf(entities: Entities, above: NumberLists): PackedTaxonomy {
  const size = entities.names.length
  const groups = new ListWriter(size)
  const groupOf = new Int32Array(size)
  const firstOf = [TOP, BOTTOM]
  for (let entity = 0; entity < size; entity++) {
    const first = firstLike(entity, above)
    if (first === undefined) groupOf[entity] = BOTTOM
    else if (first < entity) groupOf[entity] = groupOf[first]!
    else if (entity !== TOP) groupOf[entity] = firstOf.push(entity) - 1
    groups.push(groupOf[entity]!)
    groups.end()
  }

  const parents = new ListWriter(firstOf.length)
  const nearest = new NearestFinder(above)
  const hasChildren = new Uint8Array(firstOf.length)
  const parentsOf = firstOf.map((first, group) => {
    if (group <= BOTTOM) return []
    const found = nearest.above(first).map(entity => groupOf[entity]!)
    for (const parent of found) hasChildren[parent] = 1
    return found
  })
  hasChildren[BOTTOM] = 1
  parentsOf[BOTTOM] = firstOf.flatMap((_, group) => (hasChildren[group] === 0 ? [group] : []))
  for (const found of parentsOf) {
    for (const parent of found) parents.push(parent)
    parents.end()
  }
  const packedParents = parents.finish()
  const packedGroups = groups.finish()
  return {
    names: entities.texts,
    groupOf: packedGroups.numbers,
    members: inverted(packedGroups, firstOf.length),
    parents: packedParents,
    children: inverted(packedParents, firstOf.length),
  }
}

/** The first entity that means the same; undefined for one that can have no members. */
function firstLike(entity: number, { starts, numbers }: NumberLists): number | undefined {
  const count = starts[entity + 1]! - starts[entity]!
  let first = entity
  for (let place = starts[entity]!; place < starts[entity + 1]!; place++) {
    const other = numbers[place]!
    // It lies above the entity and has as much above itself.
    if (other < first && starts[other + 1]! - starts[other]! === count) first = other
  }
  return count === 0 ? undefined : first
}

/** Finds those entities among others that have none of the others below them; of equal ones any. */
export class NearestFinder {
  readonly #above: NumberLists
  /** By entity: the search that has left it out. */
  readonly #isOut: Int32Array
  #search = 0

  constructor(above: NumberLists) {
    this.#above = above
    this.#isOut = new Int32Array(above.starts.length - 1)
  }

  /** The nearest of those above an entity, without those that are the same. */
  above(entity: number): number[] {
    const { starts, numbers } = this.#above
    const candidates = numbers.subarray(starts[entity], starts[entity + 1])
    return this.#among(candidates, candidates.length)
  }

  among(candidates: Int32Array): number[] {
    return this.#among(candidates, Number.POSITIVE_INFINITY)
  }

  /** Only looks at those with less than `most` above them. */
  #among(candidates: Int32Array, most: number): number[] {
    const { starts, numbers } = this.#above
    const isOut = this.#isOut
    const search = ++this.#search
    const nearest: number[] = []
    for (;;) {
      // What has most above it has nothing of the rest below it.
      let next = -1
      let count = 0
      for (let index = 0; index < candidates.length; index++) {
        const candidate = candidates[index]!
        const above = starts[candidate + 1]! - starts[candidate]!
        if (above <= count || above >= most || isOut[candidate] === search) continue
        next = candidate
        count = above
      }
      if (next < 0) return nearest
      nearest.push(next)
      for (let place = starts[next]!; place < starts[next + 1]!; place++) isOut[numbers[place]!] = search
    }
  }
}
