import type { AnnotationLiteral } from "../../protocol/entities.ts"
import type { AnnotationMap } from "../ontology/annotationMap.ts"

/** One annotation as lists show it. */
export interface AnnotationRow {
  readonly property: string
  readonly value: string
  readonly rowKey: string
  /** What the text alone does not tell, as far as it is known. */
  readonly literal?: AnnotationLiteral
}

const anyUri = "http://www.w3.org/2001/XMLSchema#anyURI"

/** False for an IRI and for a node without a name, which come with the datatype that stands for IRIs. */
export function isTextLiteral({ datatype, valueType }: Partial<AnnotationLiteral>): boolean {
  return valueType === "literal" || datatype !== anyUri
}

/** How a value is marked that is no literal; the datatype of a literal. */
export function valueKind(literal: Partial<AnnotationLiteral>): string | undefined {
  if (isTextLiteral(literal)) return literal.datatype
  return literal.value?.startsWith("_:") ? "unnamed node" : "IRI"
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
        const tag = literal?.language ?? (literal && valueKind(literal))
        const rowKey = `${property}::${value}${tag ? `::${tag}` : ""}`
        if (!rows.has(rowKey)) rows.set(rowKey, { property, value, rowKey, ...(literal && { literal }) })
      }
    }
  }
  return [...rows.values()]
}

/** The rows in the order of those before them, where one of a property has taken the place of another. */
export function keepPlaces(
  before: readonly AnnotationRow[],
  rows: readonly AnnotationRow[],
): readonly AnnotationRow[] {
  const keysBefore = before.map(({ rowKey }) => rowKey)
  const keys = rows.map(({ rowKey }) => rowKey)
  const gone = before.filter(({ rowKey }) => !keys.includes(rowKey))
  const added = rows.filter(({ rowKey }) => !keysBefore.includes(rowKey))
  const isEdit = gone.length === 1 && added.length === 1 && gone[0]?.property === added[0]?.property
  if (!isEdit && added.length + gone.length > 0) return rows
  const placeOf = (row: AnnotationRow) => keysBefore.indexOf((row === added[0] ? gone[0] : row)?.rowKey ?? "")
  return rows.toSorted((one, other) => placeOf(one) - placeOf(other))
}
