import { type Concepts, NOTHING, THING, VALUE } from "./Concepts.ts"
import type { PropertyTable } from "./PropertyTable.ts"
import { NEXT, ruleKinds, X, Y } from "./Rules.ts"

const { SUBCLASS, TOGETHER, SOME, SEVERAL, BEFORE, AFTER } = ruleKinds

/**
 * By concept: 1 where belonging to it may end in a contradiction, together with whatever else the members of some concepts and what
 * they link to may belong to; 0 where it never does.
 */
export function mayContradict(
  terms: Concepts,
  properties: PropertyTable,
  concepts: Iterable<number>,
): Uint8Array {
  const goals = new Uint8Array(terms.size)
  // No rule says which values are in no two sets. To be told that it is a thing means to have one link more to count.
  for (const concept of [NOTHING, THING, ...terms.sets.keys(), ...terms.countedConcepts]) goals[concept] = 1
  return mayLeadTo(goals, terms, properties, concepts)
}

/** The same for belonging, or linking, to some other concepts. The goals are marked with 1, and get the answer. */
export function mayLeadTo(
  may: Uint8Array,
  { rules: { items, latest }, size }: Concepts,
  { starts, ends }: PropertyTable,
  concepts: Iterable<number>,
): Uint8Array {
  const isMet = new Uint8Array(size)
  const met: number[] = []
  const meet = (concept: number) => {
    if (isMet[concept] === 1) return
    isMet[concept] = 1
    met.push(concept)
  }
  for (const concept of [NOTHING, THING, VALUE, ...concepts]) meet(concept)
  // It grows meanwhile.
  for (const concept of met)
    for (let rule = latest[concept] ?? 0; rule > 0; rule = items[rule + NEXT]!) {
      const [kind, x, y] = [items[rule], items[rule + X]!, items[rule + Y]!]
      if (kind === SUBCLASS) meet(x)
      else if (kind === SOME || kind === SEVERAL)
        for (const each of [y, ...starts[x]!, ...ends[x]!]) meet(each)
      else if (kind !== TOGETHER || isMet[x] === 1) meet(y)
    }

  const leadsThere = (rule: number): boolean => {
    const [x, y] = [items[rule + X]!, items[rule + Y]!]
    switch (items[rule]) {
      case SUBCLASS:
        return may[x] === 1
      case TOGETHER:
        return may[y] === 1 && isMet[x] === 1
      case BEFORE:
      case AFTER:
        return may[y] === 1
      case SOME:
      case SEVERAL:
        return [y, ...starts[x]!, ...ends[x]!].some(each => may[each] === 1)
      default:
        return true
    }
  }
  for (let hasChanged = true; hasChanged; ) {
    hasChanged = false
    for (const concept of met)
      for (let rule = latest[concept] ?? 0; rule > 0 && may[concept] === 0; rule = items[rule + NEXT]!)
        if (leadsThere(rule)) {
          may[concept] = 1
          hasChanged = true
        }
  }
  return may
}
