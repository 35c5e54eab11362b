import type { DatatypeDefinition } from "../../protocol/entities.ts"
import { datatypeDisplayLabel } from "./datatypes.ts"

export const facetOperators = [">=", ">", "<=", "<", "="] as const

/** One condition on the values of a datatype. */
export interface DatatypeFacet {
  readonly id: number
  readonly operator: (typeof facetOperators)[number]
  /** As typed. */
  readonly value: string
}

/** A datatype narrowed by facets, such as "xsd:integer[>= 0, <= 100]"; facets without a value do not count. */
export function facetedRestrictionText(datatypeIri: string, facets: readonly DatatypeFacet[]): string {
  const name = datatypeDisplayLabel(datatypeIri)
  const conditions = facets.flatMap(({ operator, value }) =>
    value.trim() ? `${operator} ${value.trim()}` : [],
  )
  return conditions.length > 0 ? `${name}[${conditions.join(", ")}]` : name
}

/** What kind of definition of a datatype a data range expression is. */
export function definitionTypeOf(expression: string): DatatypeDefinition["definitionType"] {
  // Words inside quotes are values.
  const outsideQuotes = expression.replace(/"(\\.|[^"\\])*"/g, "")
  if (outsideQuotes.includes("[")) return "restriction"
  if (outsideQuotes.includes("{")) return "enumeration"
  return /\bor\b/.test(outsideQuotes) ? "union" : "intersection"
}
