/*
 * Numbers groups of equal individuals in order of their first member and stores the nearest types
 * once per group.
 */
import type { PackedIndividuals } from "./Individuals.ts"
import type { Entities } from "./rules/Entities.ts"
import { inverted, ListWriter, listAt, type NumberLists } from "./rules/NumberLists.ts"
import type { PackedTaxonomy } from "./Taxonomy.ts"
import { NearestFinder } from "./taxonomyOf.ts"

/**
 * Puts together what is known of individuals: by individual, `sameAs` holds all that are the same, and `types` gives
 * the classes that it belongs to.
 */
export function individualsOf(
  individuals: Entities,
  sameAs: NumberLists,
  types: (individual: number) => Int32Array,
  classes: PackedTaxonomy,
  classOrder: NumberLists,
): PackedIndividuals {
  const count = individuals.names.length
  const nearest = new NearestFinder(classOrder)
  const numbers = new ListWriter(count)
  const numberOf = new Int32Array(count)
  const directTypes = new ListWriter(count)
  let size = 0
  for (let individual = 0; individual < count; individual++) {
    // The lowest number stands for the group; an individual with an empty list stands for itself.
    const [first = individual] = listAt(sameAs, individual).sort()
    // The first member was handled in an earlier round, so its number is known. If 0 and 2 of
    // three individuals are the same, the numbers are 0, 1, 0 and the size is 2.
    if (first < individual) numberOf[individual] = numberOf[first]!
    else {
      numberOf[individual] = size++
      for (const type of nearest.among(types(individual))) directTypes.push(classes.groupOf[type]!)
      // Ended for new groups only, so that a list's position equals the group's number.
      directTypes.end()
    }
    numbers.push(numberOf[individual]!)
    numbers.end()
  }
  const packedNumbers = numbers.finish()
  return {
    names: individuals.texts,
    numberOf: packedNumbers.numbers,
    members: inverted(packedNumbers, size),
    directTypes: directTypes.finish(),
  }
}
