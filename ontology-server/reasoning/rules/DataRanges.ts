import type { DataRange, Iri, Literal } from "../../owl/axioms.ts"
import { rdfs } from "../../owl/vocabulary.ts"
import { type Concepts, VALUE } from "./Concepts.ts"
import { type DataValue, readValue, valuesOfDatatype } from "./dataValues.ts"
import type { ValueSet } from "./ValueSet.ts"
import { valuesInRange } from "./valuesInRange.ts"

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
    return valuesInRange(range, valuesOfDatatype, (literal, isLimit) => this.#read(literal, isLimit))
  }

  #read(literal: Literal, isLimit: boolean): DataValue | undefined {
    const value = readValue(literal)
    if (value) this.#concepts.noteLiteral(value, literal, isLimit)
    return value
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
