import type { Iri } from "../owl/axioms.ts"
import { TextTable } from "../owl/TextTable.ts"
import { NOTHING } from "./Concepts.ts"
import type { Entities } from "./Entities.ts"
import { ListWriter, listAt, listsOf, type NumberLists } from "./NumberLists.ts"
import { BOTTOM, type PackedTaxonomy, TOP } from "./Taxonomy.ts"

/** By entity: the numbers of the entities whose concepts it belongs to; nothing for one that can have no members. */
export function orderOf(entities: Entities, heldBy: (concept: number) => Int32Array): NumberLists {
  const order = new ListWriter(entities.concepts.length)
  for (const concept of entities.concepts) {
    const held = heldBy(concept)
    if (!held.includes(NOTHING)) for (const entity of entities.among(held)) order.push(entity)
    order.end()
  }
  return order.finish()
}

/**
 * Orders entities by what lies above them. The first one is the top entity, the second one the bottom one. By entity, `above`
 * holds the numbers of everything above it, itself and the top entity included; nothing for one that can have no members.
 */
export function taxonomyOf(entities: readonly Iri[], above: NumberLists): PackedTaxonomy {
  const names = new TextTable(undefined, entities.length)
  for (const name of entities) names.intern(name)
  const countAbove = (entity: number) => above.starts[entity + 1]! - above.starts[entity]!

  const groupOf = new Int32Array(new SharedArrayBuffer(entities.length * 4))
  const members: number[][] = [[], []]
  const firstOf = [TOP, BOTTOM]
  for (let entity = 0; entity < entities.length; entity++) {
    const count = countAbove(entity)
    let first = entity
    // What lies above it with as much above itself is the same.
    for (const other of listAt(above, entity)) if (other < first && countAbove(other) === count) first = other
    if (count === 0) groupOf[entity] = BOTTOM
    else if (first < entity) groupOf[entity] = groupOf[first]!
    else if (entity !== TOP) {
      groupOf[entity] = members.length
      members.push([])
      firstOf.push(entity)
    }
    members[groupOf[entity]!]!.push(entity)
  }

  const parents: number[][] = [[], []]
  const children: number[][] = members.map(() => [])
  const nearest = new NearestFinder(above)
  for (let group = 2; group < members.length; group++) {
    const first = firstOf[group]!
    const candidates = listAt(above, first).filter(other => groupOf[other] !== group)
    parents.push(nearest.among(candidates).map(other => groupOf[other]!))
    for (const parent of parents[group]!) children[parent]!.push(group)
  }
  for (const [group, below] of children.entries())
    if (group !== BOTTOM && below.length === 0) {
      below.push(BOTTOM)
      parents[BOTTOM]!.push(group)
    }
  return {
    names: names.pack(),
    groupOf,
    members: listsOf(members),
    parents: listsOf(parents),
    children: listsOf(children),
  }
}

/** Finds those entities among others that have none of the others below them; of equal ones the first. */
export class NearestFinder {
  readonly #above: NumberLists
  readonly #marks: Int32Array
  #mark = 0

  constructor(above: NumberLists) {
    this.#above = above
    this.#marks = new Int32Array(above.starts.length - 1)
  }

  among(candidates: Int32Array): number[] {
    const { starts } = this.#above
    this.#mark++
    const nearest: number[] = []
    for (;;) {
      // What has most above it has nothing of the rest below it.
      let next = -1
      let most = 0
      for (const candidate of candidates) {
        const count = starts[candidate + 1]! - starts[candidate]!
        if (count > most && this.#marks[candidate] !== this.#mark) {
          next = candidate
          most = count
        }
      }
      if (next < 0) return nearest
      nearest.push(next)
      for (const other of listAt(this.#above, next)) this.#marks[other] = this.#mark
    }
  }
}
