import type { Iri } from "../owl/axioms.ts"
import { owl } from "../owl/vocabulary.ts"
import { type Concepts, THING } from "./rules/Concepts.ts"
import { Entities } from "./rules/Entities.ts"
import { inverseOf } from "./rules/Properties.ts"
import { Saturation } from "./rules/Saturation.ts"
import { supposeMembers } from "./rules/supposeMembers.ts"
import { type PackedTaxonomy, TOP } from "./Taxonomy.ts"
import { orderOf, taxonomyOf } from "./taxonomyOf.ts"

/**
 * How object or data properties lie to each other. One lies below another when whatever has a link of it to something of a kind
 * has a link of the other one to something of that kind, whatever the kind.
 */
export function propertyTaxonomy(concepts: Concepts, iris: Iterable<Iri>, isData: boolean): PackedTaxonomy {
  const { entities, order } = orderOfProperties(concepts, iris, isData)
  return taxonomyOf(entities, order)
}

/** By property: what lies above it. */
export function orderOfProperties(concepts: Concepts, iris: Iterable<Iri>, isData: boolean) {
  const entities = isData
    ? [owl("topDataProperty"), owl("bottomDataProperty"), ...iris]
    : [owl("topObjectProperty"), owl("bottomObjectProperty"), ...iris]
  const properties = entities.map(iri =>
    isData ? concepts.properties.dataNumberOf(iri) : concepts.properties.numberOf(iri),
  )
  const { linking } = concepts
  const kind = concepts.fresh()
  const linkedToIt = new Entities(entities, (_, index) =>
    // Everything lies below the top property.
    index === TOP ? THING : concepts.along(kind, inverseOf(properties[index]!)),
  )
  const examples = new Map(
    linkedToIt.concepts.map((concept, index) => [concept, concepts.some(properties[index]!, kind)]),
  )
  const think = (withIndividuals: boolean) => {
    const saturation = new Saturation(concepts, entities.length)
    if (withIndividuals) saturation.supposeIndividuals()
    for (const example of examples.values()) saturation.prototypes.of(example)
    saturation.run()
    return saturation
  }
  // Individuals seldom matter to properties, and there may be many.
  const alone = think(false)
  const saturation = alone.prototypes.individuals.size > 0 ? think(true) : alone
  const { prototypes } = saturation
  const supposed = supposeMembers(concepts, [...examples.values()], saturation)
  // The ontology itself has no such links: nobody else needs to reckon with them.
  concepts.linking = linking
  const order = orderOf(linkedToIt, concept => {
    const example = examples.get(concept)!
    return supposed.get(example) ?? prototypes.concepts.of(prototypes.of(example))
  })
  return { entities: linkedToIt, order }
}
