import { type Concepts, NOTHING, THING, VALUE } from "./Concepts.ts"
import { inverseOf } from "./Properties.ts"
import type { LinkKind } from "./Prototypes.ts"

/** What has to be known of properties again and again, worked out ahead. */
export class PropertyTable {
  /** By property: what everything belongs to that has a link of it, and what everything that it leads to. */
  readonly starts: readonly (readonly number[])[]
  readonly ends: readonly (readonly number[])[]
  /** By property: those above it of which nothing has more than one link. */
  readonly limits: readonly (readonly LinkKind[])[]
  /** Whether it leads to data values. */
  readonly isData: readonly boolean[]
  /** Whether there is at most one link of anything. */
  readonly hasLimits: boolean
  /** By property: whether anything may have links of it, or of one below it. */
  readonly isLinked: readonly boolean[]
  /** By property: whether more has to be thought about its links than what the concepts at their ends say. */
  readonly isSpecial: readonly boolean[]
  readonly #disjoint: readonly (readonly [number, number])[]
  readonly #size: number
  /** One bit for each pair. */
  readonly #below: Int32Array
  readonly #width: number

  constructor({ properties, ofLinked, linking, functional, hasLocalLimits, disjointProperties }: Concepts) {
    this.#size = properties.size
    this.#width = (this.#size + 31) >> 5
    this.#below = new Int32Array(this.#size * this.#width)
    for (let lower = 0; lower < this.#size; lower++)
      for (const upper of properties.above(lower))
        this.#below[lower * this.#width + (upper >> 5)]! |= 1 << (upper & 31)
    const numbers = Array.from({ length: this.#size }, (_, property) => property)
    this.#disjoint = disjointProperties
    this.starts = numbers.map(property => [
      ...ofLinked.filter(each => this.isBelow(property, each.property)).map(({ concept }) => concept),
      ...(this.areDisjoint(property, property) ? [NOTHING] : []),
    ])
    this.ends = numbers.map(property => this.starts[inverseOf(property)]!)
    this.isData = numbers.map(property => properties.nameOf(property).isData && property % 2 === 0)
    const limits = [...functional].map(property => ({
      property,
      filler: this.isData[property] ? VALUE : THING,
    }))
    this.limits = numbers.map(property => limits.filter(limit => this.isBelow(property, limit.property)))
    // Where there are limits, a link may turn out to be the way back of another one.
    this.hasLimits = hasLocalLimits || functional.size > 0
    const isLinked = numbers.map(() => false)
    for (const property of linking)
      for (const each of this.hasLimits ? [property, inverseOf(property)] : [property])
        for (const upper of properties.above(each)) isLinked[upper] = true
    this.isLinked = isLinked
    this.isSpecial = numbers.map(
      property =>
        hasLocalLimits ||
        this.ends[property]!.length > 0 ||
        this.limits[property]!.length > 0 ||
        this.limits[inverseOf(property)]!.length > 0 ||
        (this.isData[property]! &&
          disjointProperties.some(pair => pair.some(each => this.isBelow(property, each)))),
    )
  }

  isBelow(lower: number, upper: number): boolean {
    return ((this.#below[lower * this.#width + (upper >> 5)]! >> (upper & 31)) & 1) === 1
  }

  /** Whether nothing can have links of both to the same thing. */
  areDisjoint(one: number, other: number): boolean {
    return this.#disjoint.some(
      ([first, second]) =>
        (this.isBelow(one, first) && this.isBelow(other, second)) ||
        (this.isBelow(one, second) && this.isBelow(other, first)),
    )
  }

  /** Whether the other table, which may know more properties, says the same of what links need. */
  isLike(other: PropertyTable): boolean {
    return (
      this.#disjoint.length === other.#disjoint.length &&
      this.isSpecial.every((isSpecial, property) => isSpecial === other.isSpecial[property]) &&
      this.limits.every((limits, property) => limits.length === other.limits[property]!.length)
    )
  }
}
