import { type Concepts, NOTHING } from "./Concepts.ts"
import type { ValueSet } from "./ValueSet.ts"

/** Sets with more values are as good as endless. */
const mostCounted = 100

interface Known {
  readonly concepts: readonly number[]
  /** How many values it may be, up to `mostCounted`. */
  readonly count: number
  /** Sets of which it has to be in one, if that is all that is known. */
  readonly choice: readonly number[]
  /** How many values there are from which nothing more follows. */
  readonly spare: number
}

const unknown: Known = {
  concepts: [],
  count: Number.POSITIVE_INFINITY,
  choice: [],
  spare: Number.POSITIVE_INFINITY,
}

/** Says to which sets of values something belongs that lies in several of them. */
export class ValueRules {
  readonly #terms: Concepts
  /** By what is known of a value. */
  readonly #known = new Map<string, Known>()
  /** From which something follows, and how many rules there were then. */
  #sets: (readonly [concept: number, ValueSet])[] = []
  #rules = 0

  constructor(terms: Concepts) {
    this.#terms = terms
  }

  /** All concepts that follow from some, and how many values there are. */
  follow(held: Int32Array): Known {
    const { sets } = this.#terms
    let values: ValueSet | undefined
    for (const concept of held) {
      const set = sets.get(concept)
      if (set) values = values ? values.and(set) : set
    }
    if (!values) return unknown
    const { rules } = this.#terms
    if (this.#rules !== rules.next) {
      this.#rules = rules.next
      this.#sets = [...sets].filter(([concept]) => (rules.latest[concept] ?? 0) > 0)
      this.#known.clear()
    }
    const { key } = values
    const known = this.#known.get(key) ?? this.#find(values)
    this.#known.set(key, known)
    return known
  }

  #find(values: ValueSet): Known {
    if (values.isEmpty) return { ...unknown, concepts: [NOTHING], count: 0, spare: 0 }
    const few = values.values(mostCounted)
    const count = countOf(few)
    const concepts = few?.length === 1 ? [this.#terms.valuesIn(values)] : []
    const partly: (readonly [concept: number, ValueSet])[] = []
    for (const [concept, set] of this.#sets) {
      if (values.isWithin(set)) concepts.push(concept)
      else if (!values.and(set).isEmpty) partly.push([concept, set])
    }
    // It may be in either of them, and has to be in one.
    const rest = partly.reduce((left, [, set]) => left.without(set), values)
    const hasToChoose = partly.length > 1 && rest.isEmpty
    if (hasToChoose) this.#terms.doubts.add("values")
    return {
      concepts,
      count,
      choice: hasToChoose ? partly.map(([concept]) => concept) : [],
      spare: countOf(rest.values(mostCounted)),
    }
  }
}

function countOf(values: readonly unknown[] | undefined): number {
  return values?.length ?? Number.POSITIVE_INFINITY
}
