import { type Concepts, NOTHING } from "./Concepts.ts"
import type { Prototypes } from "./Prototypes.ts"
import { NEXT, ruleKinds, X } from "./Rules.ts"

/**
 * Takes one side for true where a prototype has to be one of several things and is none of them yet: pairs of a prototype and the concept
 * that it is to belong to. There is a world like that unless it ends in a contradiction, and what does not hold there does not follow.
 */
export function takeSides(
  terms: Concepts,
  prototypes: Prototypes,
  hasTooMany: (prototype: number, concepts: Int32Array) => boolean,
): (readonly [prototype: number, concept: number])[] {
  const { concepts, size } = prototypes
  const { choices, side } = terms
  const { items, latest } = terms.rules
  const found: (readonly [number, number])[] = []
  for (let prototype = 0; prototype < size; prototype++) {
    const held = concepts.of(prototype)
    if (held.includes(NOTHING)) continue
    const open = openChoice(held)
    if (!open) continue
    const inOrder = side === "last" ? open.toReversed() : open
    found.push([prototype, inOrder.find(option => !isExcluded(prototype, option)) ?? inOrder[0]!])
  }
  return found

  /** One after the other: the first may settle others. */
  function openChoice(held: Int32Array): readonly number[] | undefined {
    for (const concept of held)
      for (let rule = latest[concept] ?? 0; rule > 0; rule = items[rule + NEXT]!) {
        const options = items[rule] === ruleKinds.EITHER ? choices[items[rule + X]!]! : []
        if (options.length > 0 && !options.some(option => held.includes(option))) return options
      }
    return undefined
  }

  /** As far as a single rule tells of what is known of both. */
  function isExcluded(prototype: number, option: number): boolean {
    const held = concepts.of(prototype)
    const more = concepts.of(prototypes.of(option))
    return (
      more.includes(NOTHING) ||
      hasTooMany(prototype, more) ||
      more.some(concept => terms.excludes(concept, each => held.includes(each)))
    )
  }
}
