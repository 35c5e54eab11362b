import type { Iri } from "../owl/axioms.ts"
import { TextTable } from "../owl/TextTable.ts"
import type { PackedIndividuals } from "./Individuals.ts"
import { listAt, listsOf, type NumberLists } from "./NumberLists.ts"
import type { PackedTaxonomy } from "./Taxonomy.ts"
import { NearestFinder } from "./taxonomyOf.ts"

/**
 * Puts together what is known of individuals: by place in `names`, `sameAs` holds the places of all that are the same, and `types`
 * the classes that it belongs to.
 */
export function individualsOf(
  names: readonly Iri[],
  sameAs: NumberLists,
  types: (individual: number) => Int32Array,
  classes: PackedTaxonomy,
  classOrder: NumberLists,
): PackedIndividuals {
  const texts = new TextTable(undefined, names.length)
  for (const name of names) texts.intern(name)
  const nearest = new NearestFinder(classOrder)
  const numberOf = new Int32Array(new SharedArrayBuffer(names.length * 4))
  const members: number[][] = []
  const directTypes: number[][] = []
  for (let individual = 0; individual < names.length; individual++) {
    const first = Math.min(...listAt(sameAs, individual))
    if (first === individual) {
      numberOf[individual] = members.length
      members.push([])
      directTypes.push(nearest.among(types(individual)).map(type => classes.groupOf[type]!))
    } else numberOf[individual] = numberOf[first]!
    members[numberOf[individual]!]!.push(individual)
  }
  return { names: texts.pack(), numberOf, members: listsOf(members), directTypes: listsOf(directTypes) }
}
