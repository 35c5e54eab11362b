import type { PackedConclusions, QueryAnswer } from "./ReasoningEngine.ts"
import type { Entities } from "./rules/Entities.ts"
import { listAt, type NumberLists } from "./rules/NumberLists.ts"
import { BOTTOM, type PackedTaxonomy } from "./Taxonomy.ts"
import { NearestFinder } from "./taxonomyOf.ts"

/** What is known of a classified ontology. */
export interface Classified {
  readonly conclusions: PackedConclusions
  readonly classes: Entities
  readonly individuals: Entities
  /** By class: the classes above it. */
  readonly order: NumberLists
  /** All concepts that the members of one belong to. */
  heldBy(concept: number): Int32Array
}

type Place = Omit<QueryAnswer, "isComplete">

const none = new Int32Array(0)

/**
 * Where an expression belongs among the classes. `examples` gives for each kind of member all concepts that it belongs to; `isIn`
 * tells whether the members of a concept belong to the expression, and is missing where that cannot be told.
 */
export function placeQuery(
  known: Classified,
  examples: readonly Int32Array[],
  isIn: ((concept: number) => boolean) | undefined,
): Place {
  const { classes, individuals, order } = known
  const { classes: taxonomy, individuals: people } = known.conclusions
  const [first, ...others] = examples
  if (!first) return { ...placeOf(BOTTOM, taxonomy), instances: none, directInstances: none }
  const above = classes
    .among(first)
    .filter(entity => others.every(held => held.includes(classes.concepts[entity]!)))
  const nearest = new NearestFinder(order).among(above).map(entity => taxonomy.groupOf[entity]!)

  const below = new Set([BOTTOM])
  if (isIn)
    for (const [entity, concept] of classes.concepts.entries())
      if (isIn(concept)) below.add(taxonomy.groupOf[entity]!)
  const equivalent = nearest.find(group => below.has(group))
  if (equivalent !== undefined) below.delete(equivalent)

  const instances = new Set<number>()
  const indirect = new Set<number>()
  for (const [individual, concept] of individuals.concepts.entries()) {
    if (!isIn?.(concept)) continue
    const number = people.numberOf[individual]!
    instances.add(number)
    if (classes.among(known.heldBy(concept)).some(entity => below.has(taxonomy.groupOf[entity]!)))
      indirect.add(number)
  }
  return {
    ...(equivalent === undefined
      ? { directSuperclasses: Int32Array.from(nearest), directSubclasses: highestOf(below, taxonomy) }
      : placeOf(equivalent, taxonomy)),
    instances: Int32Array.from(instances),
    directInstances: Int32Array.from([...instances].filter(each => !indirect.has(each))),
  }
}

function placeOf(
  group: number,
  { parents, children }: PackedTaxonomy,
): Pick<Place, "equivalent" | "directSuperclasses" | "directSubclasses"> {
  return {
    equivalent: group,
    directSuperclasses: listAt(parents, group),
    directSubclasses: listAt(children, group),
  }
}

/** Those groups with no other above them. */
function highestOf(groups: ReadonlySet<number>, { parents }: PackedTaxonomy): Int32Array {
  const isHighest = (group: number) => !listAt(parents, group).some(parent => groups.has(parent))
  return Int32Array.from([...groups].filter(isHighest))
}
