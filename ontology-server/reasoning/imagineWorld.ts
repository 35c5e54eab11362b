/*
 * Builds one possible world from ontologies and packs it as orders of classes, properties and
 * individuals. The axioms become concepts, saturation derives what these hold, and the orders are
 * read from the result. Each stage needs the one before it to be complete, and a failure at any of
 * them gives undefined instead of a partial world.
 */
import type { EntityKind } from "../owl/axioms.ts"
import type { OntologySnapshot } from "../owl/Ontology.ts"
import { owl } from "../owl/vocabulary.ts"
import { type PackedPossibilities, packOrder } from "./Possibilities.ts"
import { orderOfProperties } from "./propertyTaxonomy.ts"
import type { Side } from "./rules/Concepts.ts"
import { Entities } from "./rules/Entities.ts"
import { Knowledge } from "./rules/Knowledge.ts"
import { ListWriter } from "./rules/NumberLists.ts"
import { Saturation } from "./rules/Saturation.ts"
import { supposeMembers } from "./rules/supposeMembers.ts"
import { Statements } from "./Statements.ts"
import { orderOf } from "./taxonomyOf.ts"
import { CaseExpressions } from "./worlds/CaseExpressions.ts"

/**
 * Takes one side of each "either … or" for true. Gives what holds then; undefined where that ends in a contradiction, takes too much
 * work, or some axioms cannot be taken in even so.
 */
export function imagineWorld(
  ontologies: readonly OntologySnapshot[],
  side: Side,
): PackedPossibilities | undefined {
  const stated = ontologies.map(ontology => new Statements(ontology))
  // The set keeps an entity that several ontologies name from being counted twice.
  const named = (kind: EntityKind) => [...new Set(stated.flatMap(statements => statements.entities(kind)))]
  const axioms = stated.flatMap(statements => [...statements.read(() => true)])
  const { concepts, outside } = Knowledge.of(axioms, CaseExpressions)
  if (outside.length > 0) return undefined
  // The side has to be chosen before saturation starts, as the conclusions depend on it.
  concepts.side = side
  const classes = new Entities([owl("Thing"), owl("Nothing"), ...named("Class")], iri => concepts.class(iri))
  const individuals = new Entities(named("NamedIndividual"), name => concepts.individual(name))
  const saturation = new Saturation(concepts)
  saturation.supposeIndividuals()
  // Asking for the prototype of each class before the run lets the run derive what its members
  // hold.
  for (const concept of classes.concepts) saturation.prototypes.of(concept)
  saturation.run()
  if (!saturation.isConsistent || concepts.isCut) return undefined

  const supposed = supposeMembers(concepts, classes.concepts, saturation)
  const { prototypes } = saturation
  // What was supposed of a concept's members takes precedence; the others fall back on what their
  // prototype holds.
  const heldBy = (concept: number) => supposed.get(concept) ?? prototypes.concepts.of(prototypes.of(concept))
  const types = new ListWriter(individuals.concepts.length)
  for (const concept of individuals.concepts) {
    classes.eachAmong(heldBy(concept), type => types.push(type))
    // Ends the list even when nothing was pushed, so that the position of a list stays the number
    // of its individual.
    types.end()
  }
  const orderOfAll = (kind: "ObjectProperty" | "DataProperty") => {
    const { entities, order } = orderOfProperties(concepts, named(kind), kind === "DataProperty")
    return packOrder(entities, order)
  }
  const world = {
    classes: packOrder(classes, orderOf(classes, heldBy)),
    objectProperties: orderOfAll("ObjectProperty"),
    dataProperties: orderOfAll("DataProperty"),
    types: packOrder(individuals, types.finish(), classes),
    equals: packOrder(individuals, orderOf(individuals, heldBy)),
  }
  // Asked again, because supposing members and ordering properties come after the first check and
  // may exceed the limit or raise doubts.
  return concepts.isCut || concepts.doubts.size > 0 ? undefined : world
}
