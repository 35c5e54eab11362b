import { type Concepts, NOTHING } from "./Concepts.ts"
import type { Prototypes } from "./Prototypes.ts"
import { Saturation } from "./Saturation.ts"

/**
 * What the members of some classes belong to when there are any, which may tell more about the individuals and so about the members.
 * Each class needs a world of its own for that; but what does not show when all of them have members never does, so most are done
 * with at once.
 */
export function supposeMembers(
  terms: Concepts,
  classes: readonly number[],
  known: Prototypes,
): ReadonlyMap<number, Int32Array> {
  const found = new Map<number, Int32Array>()
  const suppose = (together: readonly number[]): void => {
    if (together.length === 0) return
    const saturation = new Saturation(terms)
    saturation.supposeIndividuals()
    for (const each of together) saturation.suppose(saturation.prototypes.of(each))
    saturation.run()
    const { isConsistent, prototypes } = saturation
    const heldBy = (each: number) => prototypes.concepts.of(prototypes.of(each))
    const isKnown = (each: number) =>
      isConsistent && heldBy(each).length === known.concepts.lengths[known.of(each)]
    if (together.length === 1) {
      const [only] = together
      found.set(only!, isConsistent ? heldBy(only!) : Int32Array.of(NOTHING))
      return
    }
    const open = together.filter(each => !isKnown(each))
    for (const each of together) if (isKnown(each)) found.set(each, heldBy(each))
    suppose(open.slice(0, open.length >> 1))
    suppose(open.slice(open.length >> 1))
  }
  suppose(classes)
  return found
}
