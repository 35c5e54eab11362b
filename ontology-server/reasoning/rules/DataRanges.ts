import type { DataRange, Iri, Literal } from "../../owl/axioms.ts"
import { rdfs } from "../../owl/vocabulary.ts"
import { type Concepts, VALUE } from "./Concepts.ts"
import { type DataValue, otherValues, readValue, valuesOfDatatype, valuesWithin } from "./dataValues.ts"
import { ValueSet } from "./ValueSet.ts"

/** Data ranges as concepts, like class expressions. Most stand for a set of values, of which `ValueRules` knows all that follows. */
export class DataRanges {
  readonly #concepts: Concepts

  constructor(concepts: Concepts) {
    this.#concepts = concepts
  }

  /** The concept of all values in the range and no others; undefined where rules cannot say that. */
  recognize(range: DataRange): number | undefined {
    if (range === rdfs("Literal")) return VALUE
    const values = this.#valuesOf(range)
    if (values) return this.#concepts.valuesIn(values)
    if (typeof range === "string") return this.#defined(range)
    switch (range.type) {
      case "DataIntersectionOf": {
        const parts = this.#recognizeAll(range.operands)
        return parts && this.#concepts.together(parts)
      }
      case "DataUnionOf": {
        const parts = this.#recognizeAll(range.operands)
        return parts && this.#concepts.anyOf(parts)
      }
      default:
        return undefined
    }
  }

  /** States that a concept lies in the range. False when only a part of that can be said. */
  imply(concept: number, range: DataRange): boolean {
    if (range === rdfs("Literal")) return true
    const values = this.#valuesOf(range)
    if (values) return this.#concepts.include(concept, this.#concepts.valuesIn(values))
    if (typeof range === "string") return this.#concepts.include(concept, this.#defined(range))
    switch (range.type) {
      case "DataIntersectionOf":
        return range.operands.map(operand => this.imply(concept, operand)).every(isWhole => isWhole)
      case "DataOneOf": {
        const [only, ...others] = range.values
        if (only && others.length === 0) this.#concepts.include(concept, this.#unread(only))
        return false
      }
      case "DataComplementOf": {
        const operand = this.recognize(range.operand)
        return operand !== undefined && this.#concepts.exclude(concept, operand)
      }
      case "DatatypeRestriction":
        this.imply(concept, range.datatype)
        return false
      default:
        return false
    }
  }

  /** States that a datatype stands for a range. */
  equate(datatype: Iri, range: DataRange): boolean {
    const concept = this.#defined(datatype)
    const other = this.recognize(range)
    return this.imply(concept, range) && other !== undefined && this.#concepts.include(other, concept)
  }

  #recognizeAll(ranges: readonly DataRange[]): number[] | undefined {
    const parts = ranges.map(range => this.recognize(range))
    return parts.every(part => part !== undefined) ? parts : undefined
  }

  /** Undefined where a part is not understood, or left to the ontology. */
  #valuesOf(range: DataRange): ValueSet | undefined {
    if (typeof range === "string") return valuesOfDatatype(range)
    switch (range.type) {
      case "DataIntersectionOf":
        return this.#join(range.operands, (one, other) => one.and(other))
      case "DataUnionOf":
        return this.#join(range.operands, (one, other) => one.or(other))
      case "DataComplementOf": {
        const values = this.#valuesOf(range.operand)
        return values && otherValues(values)
      }
      case "DataOneOf": {
        const values = range.values.map(literal => {
          const value = this.#read(literal)
          return value && ValueSet.of(value.region, value.point)
        })
        return joined(values, (one, other) => one.or(other), new ValueSet(new Map()))
      }
      case "DatatypeRestriction":
        // Sometimes a limit is all that is left.
        for (const { value } of range.facets) this.#read(value, true)
        return joined([this.#valuesOf(range.datatype), ...range.facets.map(valuesWithin)], (one, other) =>
          one.and(other),
        )
    }
  }

  #read(literal: Literal, isLimit = false): DataValue | undefined {
    const value = readValue(literal)
    if (value) this.#concepts.noteLiteral(value, literal, isLimit)
    return value
  }

  #join(
    ranges: readonly DataRange[],
    join: (one: ValueSet, other: ValueSet) => ValueSet,
  ): ValueSet | undefined {
    return joined(
      ranges.map(range => this.#valuesOf(range)),
      join,
    )
  }

  #defined(datatype: Iri): number {
    return this.#concepts.known(`data ${datatype}`)
  }

  /** A value that may be the same as others which are written differently. */
  #unread({ value, language = "", datatype = "" }: Literal): number {
    return this.#concepts.known(`value ${datatype} ${language} ${value}`, concept =>
      this.#concepts.values.set(concept, { value, datatype }),
    )
  }
}

function joined(
  sets: readonly (ValueSet | undefined)[],
  join: (one: ValueSet, other: ValueSet) => ValueSet,
  none?: ValueSet,
): ValueSet | undefined {
  if (sets.length === 0) return none
  const [first, ...others] = sets
  return others.reduce((one, other) => one && other && join(one, other), first)
}
