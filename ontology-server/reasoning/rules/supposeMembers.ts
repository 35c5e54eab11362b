import { type Concepts, NOTHING } from "./Concepts.ts"
import { Saturation } from "./Saturation.ts"

/** Prototypes in all worlds together. To think about them takes a minute or two. */
const mostPrototypes = 2_000_000

/**
 * What the members of some classes belong to when there are any, as far as that may tell more about the individuals and so about the
 * members than is `known`. Each class needs a world of its own for that; but what does not show when all of them have members never
 * does, so most are done with at once.
 */
export function supposeMembers(
  terms: Concepts,
  classes: readonly number[],
  known: Saturation,
): ReadonlyMap<number, Int32Array> {
  const found = new Map<number, Int32Array>()
  let left = mostPrototypes
  const suppose = (together: readonly number[]): void => {
    if (left < 0) terms.isCut = true
    // What is missing already would be missing there, too.
    if (together.length === 0 || terms.isCut) return
    const saturation = new Saturation(terms)
    saturation.supposeIndividuals()
    for (const each of together) saturation.suppose(saturation.prototypes.of(each))
    saturation.run()
    const { isConsistent, prototypes } = saturation
    left -= prototypes.size
    const heldBy = (each: number) => prototypes.concepts.of(prototypes.of(each))
    const isKnown = (each: number) => {
      const before = new Set(known.prototypes.concepts.of(known.prototypes.of(each)))
      return isConsistent && heldBy(each).every(concept => before.has(concept))
    }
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
  const doubtful = known.doubtful()
  suppose(classes.filter(each => doubtful.has(known.prototypes.of(each))))
  return found
}
