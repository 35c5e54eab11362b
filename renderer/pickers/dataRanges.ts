import type { DatatypeDefinition } from "../../protocol/entities.ts"
import { datatypeDisplayLabel } from "../ontology/datatypes.ts"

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

/** What kind of definition a picked datatype or a data range in Manchester syntax makes. */
export function definitionTypeOf(
  expression: string,
  kind: "builtin" | "expression",
): DatatypeDefinition["definitionType"] {
  if (kind === "builtin") return "builtin"
  // Words inside quotes are values.
  const outsideQuotes = expression.replace(/"(\\.|[^"\\])*"/g, "")
  if (outsideQuotes.includes("[")) return "restriction"
  if (outsideQuotes.includes("{")) return "enumeration"
  return /(^|\s)or(\s|$)/i.test(outsideQuotes) ? "union" : "intersection"
}
