/*
 * Pushes a negation inwards through a class expression by swapping each construct for its dual:
 * "and" with "or", "some" with "only", "at least" with "at most". It recurses through operands and
 * object fillers, while data fillers go to a helper that negates ranges. What has no dual here,
 * such as a named class, stays behind a complement.
 */
import type { ClassExpression, DataRange } from "../../owl/axioms.ts"
import { owl } from "../../owl/vocabulary.ts"

/** Everything that does not belong to the expression, with "not" only in front of what cannot be said without it. */
export function oppositeOf(expression: ClassExpression): ClassExpression {
  const not: ClassExpression = { type: "ObjectComplementOf", operand: expression }
  if (typeof expression === "string") return not
  switch (expression.type) {
    case "ObjectComplementOf":
      // The operand comes back as it stands, so negations further inside it are not rewritten.
      return expression.operand
    case "ObjectIntersectionOf":
      return { type: "ObjectUnionOf", operands: expression.operands.map(oppositeOf) }
    case "ObjectUnionOf":
      return { type: "ObjectIntersectionOf", operands: expression.operands.map(oppositeOf) }
    case "ObjectSomeValuesFrom":
      // Not "some link to an A" means "only links to what is not A"; the spread keeps the
      // property.
      return { ...expression, type: "ObjectAllValuesFrom", filler: oppositeOf(expression.filler) }
    case "ObjectAllValuesFrom":
      return { ...expression, type: "ObjectSomeValuesFrom", filler: oppositeOf(expression.filler) }
    case "ObjectMinCardinality":
      // "At least 3" becomes "at most 2". "At least 0" holds for everything, so its opposite is
      // empty, and the count never drops to -1.
      return expression.cardinality === 0
        ? owl("Nothing")
        : { ...expression, type: "ObjectMaxCardinality", cardinality: expression.cardinality - 1 }
    case "ObjectMaxCardinality":
      return { ...expression, type: "ObjectMinCardinality", cardinality: expression.cardinality + 1 }
    case "ObjectExactCardinality":
      // Not "exactly 2" is "at most 1 or at least 3"; for 0 the first part becomes "Nothing".
      return {
        type: "ObjectUnionOf",
        operands: [
          oppositeOf({ ...expression, type: "ObjectMinCardinality" }),
          oppositeOf({ ...expression, type: "ObjectMaxCardinality" }),
        ],
      }
    case "DataSomeValuesFrom":
      return { ...expression, type: "DataAllValuesFrom", filler: outside(expression.filler) }
    case "DataAllValuesFrom":
      return { ...expression, type: "DataSomeValuesFrom", filler: outside(expression.filler) }
    case "DataMinCardinality":
      return expression.cardinality === 0
        ? owl("Nothing")
        : { ...expression, type: "DataMaxCardinality", cardinality: expression.cardinality - 1 }
    case "DataMaxCardinality":
      return { ...expression, type: "DataMinCardinality", cardinality: expression.cardinality + 1 }
    default:
      return not
  }
}

function outside(range: DataRange): DataRange {
  // Taking off an existing complement keeps double negation from piling up in data ranges.
  return typeof range === "object" && range.type === "DataComplementOf"
    ? range.operand
    : { type: "DataComplementOf", operand: range }
}
