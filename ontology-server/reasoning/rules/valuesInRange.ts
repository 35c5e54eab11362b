/*
 * Works out the set of values that a data range describes by walking down its parts and joining
 * their sets. Named datatypes come from the caller's `valuesOf`, and literals from `read`, which
 * the caller can replace. A single part without a set leaves the whole range undefined.
 */
import type { DataRange, Iri, Literal } from "../../owl/axioms.ts"
import { type DataValue, otherValues, readValue, valuesWithin } from "./dataValues.ts"
import { ValueSet } from "./ValueSet.ts"

/** All values in a data range; undefined where a part is not understood. */
export function valuesInRange(
  range: DataRange,
  valuesOf: (datatype: Iri) => ValueSet | undefined,
  read: (literal: Literal, isLimit: boolean) => DataValue | undefined = readValue,
): ValueSet | undefined {
  const inside = (part: DataRange) => valuesInRange(part, valuesOf, read)
  if (typeof range === "string") return valuesOf(range)
  switch (range.type) {
    case "DataIntersectionOf":
      return joined(range.operands.map(inside), (one, other) => one.and(other))
    case "DataUnionOf":
      return joined(range.operands.map(inside), (one, other) => one.or(other))
    case "DataComplementOf": {
      const values = inside(range.operand)
      return values && otherValues(values)
    }
    case "DataOneOf": {
      const values = range.values.map(literal => {
        const value = read(literal, false)
        return value && ValueSet.of(value.region, value.point)
      })
      // Without literals the range holds nothing, so the empty set is given here, not undefined.
      return joined(values, (one, other) => one.or(other), new ValueSet(new Map()))
    }
    case "DatatypeRestriction":
      // Sometimes a limit is all that is left.
      for (const { value } of range.facets) read(value, true)
      return joined([inside(range.datatype), ...range.facets.map(valuesWithin)], (one, other) =>
        one.and(other),
      )
  }
}

/**
 * Folds from the left. Once a set is undefined it stays so to the end, as `join` runs only when
 * both sides are there.
 */
function joined(
  sets: readonly (ValueSet | undefined)[],
  join: (one: ValueSet, other: ValueSet) => ValueSet,
  none?: ValueSet,
): ValueSet | undefined {
  if (sets.length === 0) return none
  const [first, ...others] = sets
  return others.reduce((one, other) => one && other && join(one, other), first)
}
