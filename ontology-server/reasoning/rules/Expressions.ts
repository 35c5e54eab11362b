import type { ClassExpression, DataRange } from "../../owl/axioms.ts"
import type { Concepts } from "./Concepts.ts"
import { DataRanges } from "./DataRanges.ts"
import { inverseOf } from "./Properties.ts"
import { plainExpression } from "./plainExpression.ts"

/** To have at most a million of something is no limit. */
const countless = 1_000_000

type Restriction = Extract<ClassExpression, { filler: unknown }>
type DataRestriction = Extract<Restriction, { filler: DataRange }>

/** Class expressions as concepts: what follows from them on one side, what they follow from on the other. */
export class Expressions {
  readonly dataRanges: DataRanges
  readonly #concepts: Concepts
  /** Whether the rules for a concept say all that its expression says. */
  readonly #isWhole = new Map<number, boolean>()

  constructor(concepts: Concepts) {
    this.#concepts = concepts
    this.dataRanges = new DataRanges(concepts)
  }

  /** States that everything in one expression is in another one. False when only a part of that can be said. */
  include(lower: ClassExpression, upper: ClassExpression): boolean {
    const concept = this.recognize(lower)
    return concept !== undefined && this.imply(concept, upper)
  }

  /**
   * The concept that every member of an expression belongs to, and nothing else. Undefined where that takes more than rules
   * with a single conclusion, as for "not" and "only".
   */
  recognize(expression: ClassExpression): number | undefined {
    const concepts = this.#concepts
    const plain = plainExpression(expression)
    if (typeof plain === "string") return concepts.class(plain)
    switch (plain.type) {
      case "ObjectIntersectionOf": {
        const parts = this.#recognizeAll(plain.operands)
        return parts && concepts.together(parts)
      }
      case "ObjectUnionOf": {
        const parts = this.#recognizeAll(plain.operands)
        return parts && concepts.anyOf(parts)
      }
      case "ObjectOneOf":
        return concepts.anyOf(plain.individuals.map(individual => concepts.individual(individual)))
      case "ObjectHasSelf":
        return concepts.self(concepts.properties.numberOf(plain.property))
      case "ObjectSomeValuesFrom":
      case "DataSomeValuesFrom": {
        const property = this.#propertyOf(plain)
        const filler = this.#recognizeFiller(plain)
        if (property === undefined || filler === undefined) return undefined
        return concepts.along(filler, inverseOf(property))
      }
      case "ObjectMinCardinality": {
        const property = this.#propertyOf(plain)
        const filler = this.#recognizeFiller(plain)
        if (property === undefined || filler === undefined || !concepts.areSimple([property]))
          return undefined
        return concepts.counted("atLeast", property, filler, plain.cardinality)
      }
      default:
        return undefined
    }
  }

  /** States that a concept lies below an expression. False when only a part of that can be said. */
  imply(concept: number, expression: ClassExpression): boolean {
    const concepts = this.#concepts
    const plain = plainExpression(expression)
    if (typeof plain === "string") return concepts.include(concept, concepts.class(plain))
    switch (plain.type) {
      case "ObjectIntersectionOf":
        return plain.operands.map(operand => this.imply(concept, operand)).every(isWhole => isWhole)
      case "ObjectUnionOf":
        return plain.operands.length === 1 && this.imply(concept, plain.operands[0]!)
      case "ObjectOneOf": {
        const [only, ...others] = plain.individuals
        return others.length === 0 && concepts.include(concept, concepts.individual(only!))
      }
      case "ObjectComplementOf": {
        const operand = this.recognize(plain.operand)
        return operand !== undefined && concepts.exclude(concept, operand)
      }
      case "ObjectHasSelf":
        return concepts.include(concept, concepts.self(concepts.properties.numberOf(plain.property)))
      case "ObjectSomeValuesFrom":
      case "DataSomeValuesFrom":
        return this.#link(concept, plain)
      case "ObjectMinCardinality":
      case "DataMinCardinality":
        return this.#link(concept, plain, (property, filler) =>
          concepts.several(property, filler, plain.cardinality),
        )
      case "ObjectAllValuesFrom":
      case "DataAllValuesFrom": {
        const property = this.#propertyOf(plain)
        return property !== undefined && this.#implyFiller(concepts.along(concept, property), plain)
      }
      case "ObjectMaxCardinality":
      case "DataMaxCardinality": {
        if (plain.cardinality >= countless) return true
        const property = this.#propertyOf(plain)
        const filler = this.#recognizeFiller(plain)
        if (property === undefined || filler === undefined) return false
        if (plain.cardinality === 1) concepts.limit(concept, property, filler)
        else if (isOfData(plain)) return false
        else concepts.include(concept, concepts.counted("atMost", property, filler, plain.cardinality))
        return concepts.areSimple([property])
      }
      default:
        return false
    }
  }

  #recognizeAll(expressions: readonly ClassExpression[]): number[] | undefined {
    const parts = expressions.map(expression => this.recognize(expression))
    return parts.every(part => part !== undefined) ? parts : undefined
  }

  #link(
    concept: number,
    restriction: Restriction,
    linked = (property: number, filler: number) => this.#concepts.some(property, filler),
  ): boolean {
    const property = this.#propertyOf(restriction)
    if (property === undefined) return false
    const filler = this.#filler(restriction)
    this.#concepts.include(concept, linked(property, filler))
    return this.#isWhole.get(filler) ?? true
  }

  /** A concept that lies below the filler. */
  #filler(restriction: Restriction): number {
    const { filler } = restriction
    const known = isOfData(restriction) || isName(filler) ? this.#recognizeFiller(restriction) : undefined
    return (
      known ??
      this.#concepts.known(`in ${JSON.stringify(filler)}`, concept =>
        this.#isWhole.set(concept, this.#implyFiller(concept, restriction)),
      )
    )
  }

  #recognizeFiller(restriction: Restriction): number | undefined {
    return isOfData(restriction)
      ? this.dataRanges.recognize(restriction.filler)
      : this.recognize(restriction.filler)
  }

  #implyFiller(concept: number, restriction: Restriction): boolean {
    return isOfData(restriction)
      ? this.dataRanges.imply(concept, restriction.filler)
      : this.imply(concept, restriction.filler)
  }

  /** Undefined for the top properties: little can be said of what links everything with everything. */
  #propertyOf(restriction: Restriction): number | undefined {
    const { properties } = this.#concepts
    const property = isOfData(restriction)
      ? properties.dataNumberOf(restriction.property)
      : properties.numberOf(restriction.property)
    return properties.isTop(property) ? undefined : property
  }
}

function isOfData(restriction: Restriction): restriction is DataRestriction {
  return restriction.type.startsWith("Data")
}

/** Whether it stands for a concept of its own: a name or a single individual. */
function isName(filler: ClassExpression | DataRange): boolean {
  return typeof filler === "string" || (filler.type === "ObjectOneOf" && filler.individuals.length === 1)
}
