import type { AnnotationLiteral } from "../../protocol/entities.ts"
import type { AnnotationMap } from "./annotationMap.ts"

/** One annotation as lists show it. */
export interface AnnotationRow {
  readonly property: string
  readonly value: string
  readonly rowKey: string
  /** What the text alone does not tell, as far as it is known. */
  readonly literal?: AnnotationLiteral
}

/**
 * Every annotation once, in the map's order. Literals tell the language and datatype, and texts apart that are
 * equal but for these.
 */
export function annotationRows(
  annotations: AnnotationMap | null | undefined,
  literals: readonly AnnotationLiteral[] = [],
): readonly AnnotationRow[] {
  const rows = new Map<string, AnnotationRow>()
  for (const [property, held] of Object.entries(annotations ?? {})) {
    for (const value of typeof held === "string" ? [held] : held) {
      const known = literals.filter(literal => literal.property === property && literal.value === value)
      for (const literal of known.length > 0 ? known : [undefined]) {
        const tag = literal?.language ?? literal?.datatype
        const rowKey = `${property}::${value}${tag ? `::${tag}` : ""}`
        if (!rows.has(rowKey)) rows.set(rowKey, { property, value, rowKey, ...(literal && { literal }) })
      }
    }
  }
  return [...rows.values()]
}
