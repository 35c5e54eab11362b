/*
 * Turns axioms into rules held by one shared `Concepts` and sets aside in `outside` the axioms
 * that these rules do not cover completely. Axioms about how properties lie to each other are
 * taken in during a single pass over the input, while the others wait in a list. Only then are
 * chains checked for circles and the waiting axioms stated, either as exclusions of properties or
 * as inclusions between class expressions.
 */
import type { AxiomOf, ObjectPropertyExpression, OwlAxiom } from "../owl/axioms.ts"
import { Concepts } from "./Concepts.ts"
import { Expressions } from "./Expressions.ts"
import { inclusionsOf } from "./inclusionsOf.ts"
import { inverseOf } from "./Properties.ts"

/** What a set of axioms says, as rules. */
export class Knowledge {
  readonly concepts = new Concepts()
  /**
   * Works on the same `concepts`, so that field has to be initialised first.
   */
  readonly expressions = new Expressions(this.concepts)
  /** Axioms of which the rules say nothing, or only a part. */
  readonly outside: OwlAxiom[] = []

  /** Properties come first, because everything else is taken in by what their links add up to. */
  static of(axioms: Iterable<OwlAxiom>): Knowledge {
    const knowledge = new Knowledge()
    const chains: AxiomOf<"SubPropertyChainOf">[] = []
    const others: OwlAxiom[] = []
    for (const axiom of axioms) {
      // Three outcomes: undefined puts the axiom off until all properties are related, false means
      // it was not taken in whole, true that it was. Undefined must be tested before the negation,
      // which would treat it like false.
      const isWhole = knowledge.#relate(axiom)
      if (isWhole === undefined) others.push(axiom)
      else if (!isWhole) knowledge.outside.push(axiom)
      else if (axiom.type === "SubPropertyChainOf") chains.push(axiom)
    }
    // Waits for the end of the loop, since a later axiom can still close a circle. A chain
    // reported here has already been handed to `properties`.
    for (const axiom of chains) if (knowledge.#isCircular(axiom)) knowledge.outside.push(axiom)
    for (const axiom of others) if (!knowledge.#state(axiom)) knowledge.outside.push(axiom)
    return knowledge
  }

  #isCircular({ superProperty }: AxiomOf<"SubPropertyChainOf">): boolean {
    const { properties } = this.concepts
    return properties.paths(properties.numberOf(superProperty)).isCircular
  }

  /** Takes in what an axiom says about how properties lie to each other; undefined for other axioms. */
  #relate(axiom: OwlAxiom): boolean | undefined {
    const { properties } = this.concepts
    const number = (property: ObjectPropertyExpression) => properties.numberOf(property)
    switch (axiom.type) {
      case "SubObjectPropertyOf":
        return properties.include(number(axiom.subProperty), number(axiom.superProperty))
      case "SubPropertyChainOf":
        return properties.chain(axiom.chain.map(number), number(axiom.superProperty))
      case "EquivalentObjectProperties":
        return properties.equate(axiom.properties.map(number))
      case "InverseObjectProperties": {
        // With a single entry the property is equated with its own inverse, just as for a
        // symmetric one.
        const [one, other = one] = axiom.properties
        return properties.equate([number(one!), inverseOf(number(other!))])
      }
      case "SymmetricObjectProperty":
        return properties.equate([number(axiom.property), inverseOf(number(axiom.property))])
      case "TransitiveObjectProperty":
        // Transitivity as a chain: from a to b and b to c follows a to c.
        return properties.chain([number(axiom.property), number(axiom.property)], number(axiom.property))
      case "SubDataPropertyOf":
        return properties.include(
          properties.dataNumberOf(axiom.subProperty),
          properties.dataNumberOf(axiom.superProperty),
        )
      case "EquivalentDataProperties":
        return properties.equate(axiom.properties.map(property => properties.dataNumberOf(property)))
      default:
        return undefined
    }
  }

  #state(axiom: OwlAxiom): boolean {
    if (axiom.type === "DatatypeDefinition")
      return this.expressions.dataRanges.equate(axiom.datatype, axiom.range)
    const { concepts } = this
    if (axiom.type === "DisjointObjectProperties")
      return concepts.excludeProperties(
        axiom.properties.map(property => concepts.properties.numberOf(property)),
      )
    if (axiom.type === "DisjointDataProperties")
      return concepts.excludeProperties(
        axiom.properties.map(property => concepts.properties.dataNumberOf(property)),
      )
    if (axiom.type === "AsymmetricObjectProperty") {
      const property = concepts.properties.numberOf(axiom.property)
      // Excluding a property together with its inverse forbids a to b alongside b to a.
      return concepts.excludeProperties([property, inverseOf(property)])
    }
    const inclusions = inclusionsOf(axiom)
    if (!inclusions) return false
    let isWhole = true
    // Goes on after a failure: if the second of three inclusions fails, the third is still taken
    // in, though the axiom counts as outside.
    for (const [lower, upper] of inclusions) if (!this.expressions.include(lower, upper)) isWhole = false
    return isWhole
  }
}
