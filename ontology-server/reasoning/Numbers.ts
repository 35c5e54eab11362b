/*
 * Turns numbers, and the ranges above or below a number, into concepts, and states how these lie
 * to each other. A new value is compared with the limits recorded on its line, a new limit with
 * the values and limits recorded there, so that later reasoning needs no arithmetic. Both are kept
 * by number, and asking again gives the same concept. Limits on the real line also lead to the
 * nearest integer limit, which calls back into the same method. Reading a literal's text is
 * separate and yields the line and number to ask with.
 */
import type { Iri, Literal } from "../owl/axioms.ts"
import { owl, xsd } from "../owl/vocabulary.ts"
import type { Concepts } from "./Concepts.ts"

export type Comparison = ">=" | ">" | "<=" | "<"

/** Numbers of different lines are never equal. */
export type Line = "real" | "double" | "float"

interface Limit {
  readonly comparison: Comparison
  readonly number: number
  readonly concept: number
}

/** Numbers, and what lies on one side of a number, as concepts. */
export class Numbers {
  readonly #concepts: Concepts
  readonly #datatype: (datatype: Iri) => number
  readonly #values = {
    real: new Map<number, number>(),
    double: new Map<number, number>(),
    float: new Map<number, number>(),
  }
  readonly #limits: Record<Line, Limit[]> = { real: [], double: [], float: [] }

  constructor(concepts: Concepts, datatype: (datatype: Iri) => number) {
    this.#concepts = concepts
    this.#datatype = datatype
  }

  /**
   * The literal counts only when the number is new: a later spelling of a known number gets the
   * concept made for the first.
   */
  value(line: Line, number: number, literal = literalOf(line, number)): number {
    const known = this.#values[line].get(number)
    if (known !== undefined) return known
    const concept = this.#concepts.fresh()
    this.#values[line].set(number, concept)
    this.#concepts.makeValue(concept, literal, true)
    if (line === "real") {
      const integer = this.#datatype(xsd("integer"))
      // Goes by the number and not by its datatype: 5.0 read from a decimal is an integer, while
      // 4.5 is a decimal and kept apart from the integers.
      if (Number.isInteger(number)) this.#concepts.include(concept, integer)
      else {
        this.#concepts.include(concept, this.#datatype(xsd("decimal")))
        this.#concepts.exclude(concept, integer)
      }
    } else this.#concepts.include(concept, this.#datatype(xsd(line)))
    for (const limit of this.#limits[line]) this.#compare(concept, number, limit)
    return concept
  }

  /** All numbers that compare in this way with one. */
  limit(line: Line, comparison: Comparison, number: number): number {
    const limits = this.#limits[line]
    const known = limits.find(limit => limit.comparison === comparison && limit.number === number)
    if (known) return known.concept
    const concept = this.#concepts.fresh()
    const limit: Limit = { comparison, number, concept }
    this.#concepts.include(concept, this.#datatype(line === "real" ? owl("real") : xsd(line)))
    for (const [value, valueConcept] of this.#values[line]) this.#compare(valueConcept, value, limit)
    for (const other of limits) {
      // Two limits in the same direction always contain one another one way round. For a new > 5
      // beside >= 5, 5 fulfils the other, so the new one goes below it; for a new >= 5 beside > 5
      // it does not, so the other goes below the new one.
      if (isLower(limit) !== isLower(other)) this.#enclose(line, limit, other)
      else if (holds(limit.number, other)) this.#concepts.include(concept, other.concept)
      else this.#concepts.include(other.concept, concept)
    }
    // Has to come before tightening, which may ask for another limit: that one finds this one in
    // the list and is related to it.
    limits.push(limit)
    if (line === "real") this.#tighten(limit)
    return concept
  }

  #compare(value: number, number: number, limit: Limit): void {
    if (holds(number, limit)) this.#concepts.include(value, limit.concept)
    else this.#concepts.exclude(value, limit.concept)
  }

  /** What lies above one limit and below another one. */
  #enclose(line: Line, one: Limit, other: Limit): void {
    // At least 5 and at most 5 leaves just the number 5.
    const isPoint = one.number === other.number && !isStrict(one) && !isStrict(other)
    if (isPoint)
      this.#concepts.include(
        this.#concepts.together([one.concept, other.concept]),
        this.value(line, one.number),
      )
    else if (!holds(one.number, other) || !holds(other.number, one))
      this.#concepts.exclude(one.concept, other.concept)
  }

  /** An integer above 4.5 is at least 5. */
  #tighten({ comparison, number, concept }: Limit): void {
    // A strict limit at an integer moves on by one, so > 4 gives 5, while > 4.5 is rounded up to
    // 5. Both end as >= 5.
    const above = Number.isInteger(number) && comparison === ">" ? number + 1 : Math.ceil(number)
    const below = Number.isInteger(number) && comparison === "<" ? number - 1 : Math.floor(number)
    const [nearest, same] = comparison.startsWith(">") ? ([above, ">="] as const) : ([below, "<="] as const)
    // Ends the recursion: >= 5 leads to itself.
    if (nearest === number && same === comparison) return
    // Beyond the safe integers adding one may give the same number again, so such a limit is left
    // as it is.
    if (!Number.isSafeInteger(nearest)) return
    const integer = this.#datatype(xsd("integer"))
    // Holds only together with integer, since 4.7 is above 4.5 but not at least 5.
    this.#concepts.include(this.#concepts.together([integer, concept]), this.limit("real", same, nearest))
  }
}

function literalOf(line: Line, number: number): Literal {
  const datatype = line === "real" ? (Number.isInteger(number) ? "integer" : "decimal") : line
  return { value: `${number}`, datatype: xsd(datatype) }
}

function isLower({ comparison }: Limit): boolean {
  return comparison.startsWith(">")
}

function isStrict({ comparison }: Limit): boolean {
  return comparison.length === 1
}

function holds(number: number, { comparison, number: limit }: Limit): boolean {
  switch (comparison) {
    case ">=":
      return number >= limit
    case ">":
      return number > limit
    case "<=":
      return number <= limit
    case "<":
      return number < limit
  }
}

/** The number that a text of the datatype stands for; undefined for other datatypes, and where it has too many digits. */
export function readNumber(
  text: string,
  datatype: Iri,
): { readonly line: Line; readonly number: number } | undefined {
  const trimmed = text.trim()
  if (datatype === xsd("double") || datatype === xsd("float")) {
    // INF and NaN do not fit the pattern and come back as undefined.
    if (!/^[+-]?(\d+\.?\d*|\.\d+)(e[+-]?\d+)?$/i.test(trimmed)) return undefined
    const isFloat = datatype === xsd("float")
    // Rounds to the nearest 32-bit number, so that texts for the same float meet in one value:
    // 16777217 becomes 16777216.
    const number = isFloat ? Math.fround(Number(trimmed)) : Number(trimmed)
    return { line: isFloat ? "float" : "double", number }
  }
  // No exponent is allowed here, and neither is a fraction such as 1/2, though rational is among
  // the types.
  if (!realTypes.has(datatype) || !/^[+-]?(\d+\.?\d*|\.\d+)$/.test(trimmed)) return undefined
  // Leaves the digits that count: +0012.500 becomes 125, and 0.001 becomes 001, where zeros after
  // the point still count.
  const digits = trimmed
    .replace(/^[+-]?0*/, "")
    .replace(/\.?0*$/, "")
    .replace(".", "")
  // A double keeps 15 significant digits; with more, two different numbers could become one and be
  // taken as equal.
  return digits.length > 15 ? undefined : { line: "real", number: Number(trimmed) }
}

const realTypes: ReadonlySet<Iri> = new Set([
  owl("real"),
  owl("rational"),
  ...(
    "decimal integer nonNegativeInteger positiveInteger nonPositiveInteger negativeInteger long int short byte " +
    "unsignedLong unsignedInt unsignedShort unsignedByte"
  )
    .split(" ")
    .map(xsd),
])
