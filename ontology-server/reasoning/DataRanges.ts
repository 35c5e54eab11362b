import type { DataRange, Facet, Iri, Literal } from "../owl/axioms.ts"
import { owl, rdf, xsd } from "../owl/vocabulary.ts"
import type { Concepts } from "./Concepts.ts"
import { type Comparison, Numbers, readNumber } from "./Numbers.ts"

/** Datatypes that lie below another one. */
const wider: ReadonlyMap<Iri, Iri> = new Map([
  [owl("rational"), owl("real")],
  [xsd("decimal"), owl("rational")],
  [xsd("integer"), xsd("decimal")],
  [xsd("string"), rdf("PlainLiteral")],
  [rdf("langString"), rdf("PlainLiteral")],
  [xsd("normalizedString"), xsd("string")],
  [xsd("token"), xsd("normalizedString")],
  [xsd("language"), xsd("token")],
  [xsd("Name"), xsd("token")],
  [xsd("NCName"), xsd("Name")],
  [xsd("NMTOKEN"), xsd("token")],
  [xsd("dateTimeStamp"), xsd("dateTime")],
])

/** Integers from the first number up to the second one, which is out. */
const integersBetween: ReadonlyMap<Iri, readonly [from: number | undefined, to: number | undefined]> =
  new Map([
    [xsd("nonNegativeInteger"), [0, undefined]],
    [xsd("positiveInteger"), [1, undefined]],
    [xsd("nonPositiveInteger"), [undefined, 1]],
    [xsd("negativeInteger"), [undefined, 0]],
    [xsd("long"), [-(2 ** 63), 2 ** 63]],
    [xsd("int"), [-(2 ** 31), 2 ** 31]],
    [xsd("short"), [-(2 ** 15), 2 ** 15]],
    [xsd("byte"), [-(2 ** 7), 2 ** 7]],
    [xsd("unsignedLong"), [0, 2 ** 64]],
    [xsd("unsignedInt"), [0, 2 ** 32]],
    [xsd("unsignedShort"), [0, 2 ** 16]],
    [xsd("unsignedByte"), [0, 2 ** 8]],
  ])

/** No value belongs to two of these. */
const separate: ReadonlySet<Iri> = new Set([
  owl("real"),
  rdf("PlainLiteral"),
  rdf("XMLLiteral"),
  ...["double", "float", "boolean", "hexBinary", "base64Binary", "anyURI", "dateTime"].map(xsd),
])

/** Whether a text of the type `xsd:string` belongs to them is not worked out. */
const kindsOfText: ReadonlySet<Iri> = new Set(
  ["normalizedString", "token", "language", "Name", "NCName", "NMTOKEN"].map(xsd),
)

const comparisons: ReadonlyMap<Iri, Comparison> = new Map([
  [xsd("minInclusive"), ">="],
  [xsd("minExclusive"), ">"],
  [xsd("maxInclusive"), "<="],
  [xsd("maxExclusive"), "<"],
])

/** Data ranges as concepts, like class expressions. */
export class DataRanges {
  readonly #concepts: Concepts
  readonly #numbers: Numbers
  readonly #separate: number[] = []
  readonly #parts = new Set<string>()

  constructor(concepts: Concepts) {
    this.#concepts = concepts
    this.#numbers = new Numbers(concepts, datatype => this.#datatype(datatype))
  }

  /** The concept of all values in the range and no others; undefined where rules cannot say that. */
  recognize(range: DataRange): number | undefined {
    this.#note(range)
    return this.conceptOf(range)
  }

  /** The same for a range that others only have to lie in. */
  conceptOf(range: DataRange): number | undefined {
    if (typeof range === "string") return kindsOfText.has(range) ? undefined : this.#datatype(range)
    switch (range.type) {
      case "DataIntersectionOf": {
        const parts = this.#recognizeAll(range.operands)
        return parts && this.#concepts.together(parts)
      }
      case "DataUnionOf": {
        const parts = this.#recognizeAll(range.operands)
        return parts && this.#concepts.anyOf(parts)
      }
      case "DataOneOf":
        return this.#concepts.anyOf(range.values.map(value => this.#literal(value)))
      case "DatatypeRestriction": {
        const limits = range.facets.map(facet => this.#limit(facet))
        const datatype = this.recognize(range.datatype)
        if (datatype === undefined || !limits.every(limit => limit !== undefined)) return undefined
        return this.#concepts.together([datatype, ...limits])
      }
      default:
        return undefined
    }
  }

  /** States that a concept lies in the range. False when only a part of that can be said. */
  imply(concept: number, range: DataRange): boolean {
    if (typeof range === "string") return this.#concepts.include(concept, this.#datatype(range))
    switch (range.type) {
      case "DataIntersectionOf":
        return range.operands.map(operand => this.imply(concept, operand)).every(isWhole => isWhole)
      case "DataUnionOf":
        return range.operands.length === 1 && this.imply(concept, range.operands[0]!)
      case "DataOneOf":
        return range.values.length === 1 && this.#concepts.include(concept, this.#literal(range.values[0]!))
      case "DataComplementOf": {
        const operand = this.recognize(range.operand)
        return operand !== undefined && this.#concepts.exclude(concept, operand)
      }
      case "DatatypeRestriction": {
        this.imply(concept, range.datatype)
        const limits = range.facets.map(facet => this.#limit(facet))
        for (const limit of limits) if (limit !== undefined) this.#concepts.include(concept, limit)
        return limits.every(limit => limit !== undefined)
      }
    }
  }

  /** States that two ranges are the same. */
  equate(one: DataRange, other: DataRange): boolean {
    const concepts = [this.recognize(one), this.recognize(other)] as const
    const isBelow = concepts[0] !== undefined && this.imply(concepts[0], other)
    return concepts[1] !== undefined && this.imply(concepts[1], one) && isBelow
  }

  /**
   * Notes ranges that may add up to another one: what is true or false is a boolean, and what is below 5 or from 5 on is a number.
   * More follows from that than rules with a single conclusion say.
   */
  #note(range: DataRange): void {
    if (typeof range === "string" && !integersBetween.has(range)) return
    const key = JSON.stringify(range)
    const isPart =
      typeof range === "string" ||
      range.type === "DatatypeRestriction" ||
      (range.type === "DataOneOf" && range.values.some(({ datatype }) => datatype === xsd("boolean")))
    if (isPart && !this.#parts.has(key)) this.#parts.add(key)
  }

  /** How many such ranges were recognized: from the second one on there may be more to say. */
  get partCount(): number {
    return this.#parts.size
  }

  #recognizeAll(ranges: readonly DataRange[]): number[] | undefined {
    const parts = ranges.map(range => this.recognize(range))
    return parts.every(part => part !== undefined) ? parts : undefined
  }

  #datatype(datatype: Iri): number {
    return this.#concepts.known(`data ${datatype}`, concept => {
      const limits = integersBetween.get(datatype)
      const above = wider.get(datatype)
      if (limits) {
        const [from, to] = limits
        const parts = [this.#datatype(xsd("integer"))]
        if (from !== undefined) parts.push(this.#numbers.limit("real", ">=", from))
        if (to !== undefined) parts.push(this.#numbers.limit("real", "<", to))
        this.#concepts.include(this.#concepts.together(parts), concept)
        for (const part of parts) this.#concepts.include(concept, part)
      } else if (above) this.#concepts.include(concept, this.#datatype(above))
      // Text in a language is no plain text.
      if (datatype === rdf("langString")) this.#concepts.exclude(concept, this.#datatype(xsd("string")))
      if (!separate.has(datatype)) return
      for (const other of this.#separate) this.#concepts.exclude(concept, other)
      this.#separate.push(concept)
    })
  }

  #literal(literal: Literal): number {
    const { value, language, datatype = xsd("string") } = literal
    const known = language ? undefined : readNumber(value, datatype)
    if (known) return this.#numbers.value(known.line, known.number, literal)
    const type = language ? rdf("langString") : datatype
    const isText = datatype === xsd("string")
    const isBoolean = datatype === xsd("boolean")
    const text = isBoolean ? value.trim().replace("1", "true").replace("0", "false") : value
    return this.#concepts.known(`value ${type} ${language?.toLowerCase() ?? ""} ${text}`, concept => {
      // Other values may be written in several ways: nothing is said about whether two of them are the same.
      this.#concepts.makeValue(concept, literal, isText || isBoolean)
      this.#concepts.include(concept, this.#datatype(type))
    })
  }

  #limit({ facet, value: { value, datatype = xsd("string") } }: Facet): number | undefined {
    const comparison = comparisons.get(facet)
    const known = readNumber(value, datatype)
    return comparison && known && this.#numbers.limit(known.line, comparison, known.number)
  }
}
