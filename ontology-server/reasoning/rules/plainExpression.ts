/*
 * Rewrites class expressions into a smaller set of constructs and splits them into their parts.
 * The rewriting works on the outermost level only, leaving fillers and the operands of longer
 * lists untouched, whereas the two splitting functions descend through nested unions or
 * intersections. Of these only the one for intersections rewrites each part on its way down.
 */
import type { ClassExpression } from "../../owl/axioms.ts"
import { owl } from "../../owl/vocabulary.ts"

/** Says the same in fewer kinds of expression: values and exact numbers are put another way, and numbers as "some" and "not". */
export function plainExpression(expression: ClassExpression): ClassExpression {
  if (typeof expression === "string") return expression
  switch (expression.type) {
    case "ObjectOneOf":
      return expression.individuals.length === 0 ? owl("Nothing") : expression
    case "ObjectUnionOf":
    case "ObjectIntersectionOf": {
      const [only, ...others] = expression.operands
      // With no operands, a union has no members, while an intersection asks for nothing and so
      // holds everything.
      if (only === undefined) return owl(expression.type === "ObjectUnionOf" ? "Nothing" : "Thing")
      // A lone operand stands for the whole and is rewritten in turn, as it may itself be a count
      // or a value.
      return others.length === 0 ? plainExpression(only) : expression
    }
    case "ObjectHasValue": {
      const { property, value } = expression
      return {
        type: "ObjectSomeValuesFrom",
        property,
        filler: { type: "ObjectOneOf", individuals: [value] },
      }
    }
    case "DataHasValue": {
      const { property, value } = expression
      return { type: "DataSomeValuesFrom", property, filler: { type: "DataOneOf", values: [value] } }
    }
    case "ObjectMinCardinality":
      if (expression.cardinality === 0) return owl("Thing")
      // "At least 1" is the same as "some"; from 2 on the count has to stay.
      return expression.cardinality === 1 ? { ...expression, type: "ObjectSomeValuesFrom" } : expression
    case "DataMinCardinality":
      if (expression.cardinality === 0) return owl("Thing")
      return expression.cardinality === 1 ? { ...expression, type: "DataSomeValuesFrom" } : expression
    case "ObjectMaxCardinality":
      if (expression.cardinality > 0) return expression
      // "At most 0" means there is no such link at all, so it becomes "not some".
      return { type: "ObjectComplementOf", operand: { ...expression, type: "ObjectSomeValuesFrom" } }
    case "DataMaxCardinality":
      if (expression.cardinality > 0) return expression
      return { type: "ObjectComplementOf", operand: { ...expression, type: "DataSomeValuesFrom" } }
    case "ObjectExactCardinality":
      // The two bounds are not rewritten here; conjuncts does that when it splits them, so
      // "exactly 1" ends as "some" and "at most 1".
      return {
        type: "ObjectIntersectionOf",
        operands: [
          { ...expression, type: "ObjectMinCardinality" },
          { ...expression, type: "ObjectMaxCardinality" },
        ],
      }
    case "DataExactCardinality":
      return {
        type: "ObjectIntersectionOf",
        operands: [
          { ...expression, type: "DataMinCardinality" },
          { ...expression, type: "DataMaxCardinality" },
        ],
      }
    default:
      return expression
  }
}

/** "A or B" has examples of two kinds. */
export function alternatives(expression: ClassExpression): readonly ClassExpression[] {
  if (typeof expression === "string") return [expression]
  // Nested unions are flattened, and a union without operands gives an empty list.
  if (expression.type === "ObjectUnionOf") return expression.operands.flatMap(alternatives)
  return [expression]
}

/** What belongs to "A and B" belongs to each of them. */
export function conjuncts(expression: ClassExpression): readonly ClassExpression[] {
  // Rewriting first exposes hidden intersections: "exactly 0" splits into "Thing" and "not some".
  const plain = plainExpression(expression)
  return typeof plain === "object" && plain.type === "ObjectIntersectionOf"
    ? plain.operands.flatMap(conjuncts)
    : [plain]
}
