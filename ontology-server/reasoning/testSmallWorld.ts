/*
 * Checks axioms directly against a random world of three things. An axiom is split into
 * inclusions, and each holds if no thing is in its lower side without being in its upper one.
 * Membership is followed down the expression to single facts, which are drawn when first asked for
 * and then kept. So one world never contradicts itself, but what a seed gives depends on the order
 * of the questions.
 */
import type { ClassExpression, DataRange, Iri, ObjectPropertyExpression, OwlAxiom } from "../owl/axioms.ts"
import { owl, rdfs, xsd } from "../owl/vocabulary.ts"
import { randomNumbers } from "../testRandomNumbers.ts"
import { everything, readValue, valuesOfDatatype } from "./rules/dataValues.ts"
import { inclusionsOf } from "./rules/inclusionsOf.ts"
import { ValueSet } from "./rules/ValueSet.ts"
import { valuesInRange } from "./rules/valuesInRange.ts"

const things = [0, 1, 2]
/**
 * Each set holds a single value. The place in this list is part of the key of a fact, so another
 * order changes the worlds.
 */
const values = [
  { value: "1", datatype: xsd("integer") },
  { value: "2", datatype: xsd("integer") },
  { value: "true", datatype: xsd("boolean") },
  { value: "one" },
].map(literal => ValueSet.of(readValue(literal)!.region, readValue(literal)!.point))

/** For tests: a world of three things, where it is plain what holds. Whatever follows from axioms that hold here must hold here, too. */
export class SmallWorld {
  readonly #random: () => number
  /** Made up when somebody asks. */
  readonly #facts = new Map<string, number>()

  constructor(seed: number) {
    this.#random = randomNumbers(seed)
  }

  /** False for axioms that say more than "each … is a …". */
  holds(axiom: OwlAxiom): boolean {
    const inclusions = inclusionsOf(axiom)
    return (
      inclusions?.every(([lower, upper]) =>
        things.every(thing => !this.#isIn(thing, lower) || this.#isIn(thing, upper)),
      ) ?? false
    )
  }

  #isIn(thing: number, expression: ClassExpression): boolean {
    if (expression === owl("Thing")) return true
    if (expression === owl("Nothing")) return false
    if (typeof expression === "string") return this.#fact(expression, thing) < 0.5
    switch (expression.type) {
      case "ObjectIntersectionOf":
        return expression.operands.every(operand => this.#isIn(thing, operand))
      case "ObjectUnionOf":
        return expression.operands.some(operand => this.#isIn(thing, operand))
      case "ObjectComplementOf":
        return !this.#isIn(thing, expression.operand)
      case "ObjectOneOf":
        // Two names may be called the same thing, so a list of two individuals may have one
        // member.
        return expression.individuals.some(name => this.#called(name) === thing)
      case "ObjectHasValue":
        return this.#isLinked(thing, expression.property, this.#called(expression.value))
      case "ObjectHasSelf":
        return this.#isLinked(thing, expression.property, thing)
      case "DataHasValue": {
        const range: DataRange = { type: "DataOneOf", values: [expression.value] }
        return this.#valuesOf(thing, expression.property).some(value => isWithin(value, range))
      }
    }
    // What is left counts links. `linked` has an entry for each linked thing or value, telling
    // whether it is in the filler.
    const { type } = expression
    const linked = type.startsWith("Data")
      ? this.#valuesOf(thing, expression.property as Iri).map(value =>
          isWithin(value, expression.filler as DataRange),
        )
      : things
          .filter(other => this.#isLinked(thing, expression.property, other))
          .map(other => this.#isIn(other, expression.filler as ClassExpression))
    // With entries true and false the count is 1 of 2: "some" holds, "all" does not, and at most 1
    // holds. Without links "all" holds, as 0 equals 0.
    const count = linked.filter(isMeant => isMeant).length
    if (type.endsWith("SomeValuesFrom")) return count > 0
    if (type.endsWith("AllValuesFrom")) return count === linked.length
    const { cardinality } = expression as typeof expression & { cardinality: number }
    if (type.endsWith("MinCardinality")) return count >= cardinality
    return type.endsWith("MaxCardinality") ? count <= cardinality : count === cardinality
  }

  /**
   * An inverse swaps the ends and so reads the very fact that the property itself reads from the
   * other side.
   */
  #isLinked(thing: number, property: ObjectPropertyExpression, other: number): boolean {
    return typeof property === "string"
      ? this.#fact(property, thing, other) < 0.4
      : this.#isLinked(other, property.property, thing)
  }

  #valuesOf(thing: number, property: Iri): readonly ValueSet[] {
    return values.filter((_, index) => this.#fact(property, thing, index) < 0.4)
  }

  /**
   * A fact of 0.7 gives 2.1 and so thing 2.
   */
  #called(name: string): number {
    return Math.floor(this.#fact(name) * things.length)
  }

  #fact(...about: readonly (string | number)[]): number {
    const key = about.join(" ")
    // A drawn 0 is a fact like others; `||` in place of `??` would draw it anew.
    const fact = this.#facts.get(key) ?? this.#random()
    this.#facts.set(key, fact)
    return fact
  }
}

/** A datatype that nobody knows has no values here. */
function isWithin(value: ValueSet, range: DataRange): boolean {
  // The empty set for unknown datatypes keeps them from making the range undefined, which the
  // assertion below relies on. The complement of such a datatype then holds every value.
  const valuesOf = (name: Iri) =>
    name === rdfs("Literal") ? everything : (valuesOfDatatype(name) ?? new ValueSet(new Map()))
  return value.isWithin(valuesInRange(range, valuesOf)!)
}
