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
/** The same without TOGETHER: some concepts have thousands of these. */
export const NEXT_OTHER = 4
const RULE = 5

/** The rules of an ontology, by the concept that sets them off. A rule is a number; later rules have higher ones. */
export class Rules {
  /** Each rule: its kind, x, y, the rule for the same concept before it, and the last of those that is another kind than TOGETHER. */
  items = new Int32Array(64 * RULE)
  /** By concept: its latest rule, 0 for none. */
  latest = new Int32Array(64)
  /** By concept: how many of its rules are TOGETHER. */
  pairs = new Int32Array(64)
  #end = RULE

  /** The number that the next rule gets. */
  get next(): number {
    return this.#end
  }

  add(kind: number, concept: number, x: number, y = 0): void {
    const rule = this.#end
    this.#end += RULE
    if (this.#end > this.items.length) this.items = grown(this.items, this.items.length * 2)
    if (concept >= this.latest.length) {
      const size = Math.max(concept + 1, this.latest.length * 2)
      this.latest = grown(this.latest, size)
      this.pairs = grown(this.pairs, size)
    }
    const last = this.latest[concept]!
    this.items[rule] = kind
    this.items[rule + X] = x
    this.items[rule + Y] = y
    this.items[rule + NEXT] = last
    this.items[rule + NEXT_OTHER] =
      this.items[last] === ruleKinds.TOGETHER ? this.items[last + NEXT_OTHER]! : last
    this.latest[concept] = rule
    if (kind === ruleKinds.TOGETHER) this.pairs[concept]!++
  }

  /** Takes back one rule that was added in this way, but for TOGETHER. */
  remove(kind: number, concept: number, x: number, y = 0): void {
    const { items } = this
    const isMeant = (rule: number) => items[rule] === kind && items[rule + X] === x && items[rule + Y] === y
    let rule = this.latest[concept]!
    while (rule > 0 && !isMeant(rule)) rule = items[rule + NEXT]!
    if (rule === 0) return
    if (this.latest[concept] === rule) this.latest[concept] = items[rule + NEXT]!
    for (let later = this.latest[concept]!; later > rule; later = items[later + NEXT]!)
      for (const next of [NEXT, NEXT_OTHER])
        if (items[later + next] === rule) items[later + next] = items[rule + next]!
  }
}
