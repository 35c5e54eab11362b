import { grown } from "./GrowingLists.ts"

/** What a concept A brings with it for whatever belongs to it. A concept is a number for a class, an expression or an individual. */
export const ruleKinds = {
  /** A ⊑ x. */
  SUBCLASS: 0,
  /** A ⊓ x ⊑ y. */
  TOGETHER: 1,
  /** A ⊑ ∃x.y, x being a property. */
  SOME: 2,
  /** A ⊑ ≥2 x.y, beside SOME. */
  SEVERAL: 3,
  /** A ⊑ ≤1 x.y. */
  AT_MOST_ONE: 4,
  /** ∃x.A ⊑ y. */
  BEFORE: 5,
  /** A ⊑ ∀x.y. */
  AFTER: 6,
  /** Whatever is in A has the property x to itself. */
  SELF: 7,
  /** A is the class of one individual alone. */
  INDIVIDUAL: 8,
  /** Whatever is in A is in one of the concepts of choice x, see `Concepts.choices`. Only worlds go into that. */
  EITHER: 9,
} as const

export const X = 1
export const Y = 2
export const NEXT = 3
const RULE = 4

/** The rules of an ontology, by the concept that sets them off. A rule is a number; later rules have higher ones. */
export class Rules {
  /** Each rule: its kind, x, y, and the rule for the same concept before it. */
  items = new Int32Array(64 * RULE)
  /** By concept: its latest rule, 0 for none. */
  latest = new Int32Array(64)
  #end = RULE

  /** The number that the next rule gets. */
  get next(): number {
    return this.#end
  }

  add(kind: number, concept: number, x: number, y = 0): void {
    const rule = this.#end
    this.#end += RULE
    if (this.#end > this.items.length) this.items = grown(this.items, this.items.length * 2)
    if (concept >= this.latest.length)
      this.latest = grown(this.latest, Math.max(concept + 1, this.latest.length * 2))
    this.items[rule] = kind
    this.items[rule + X] = x
    this.items[rule + Y] = y
    this.items[rule + NEXT] = this.latest[concept]!
    this.latest[concept] = rule
  }

  /** Takes back one rule that was added in this way. */
  remove(kind: number, concept: number, x: number, y = 0): void {
    const { items } = this
    let later = 0
    for (let rule = this.latest[concept]!; rule > 0; later = rule, rule = items[rule + NEXT]!) {
      if (items[rule] !== kind || items[rule + X] !== x || items[rule + Y] !== y) continue
      if (later === 0) this.latest[concept] = items[rule + NEXT]!
      else items[later + NEXT] = items[rule + NEXT]!
      return
    }
  }
}
