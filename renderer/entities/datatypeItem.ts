import type { AnnotationLiteral, AnnotationMap } from "./annotationMap.ts"

export interface DatatypeItem {
  readonly id: string
  readonly iri?: string
  readonly label: string
  readonly annotations?: AnnotationMap
  readonly annotationLiterals?: readonly AnnotationLiteral[]
  /** It stands in a list, never in a tree. */
  readonly children?: undefined
  readonly hasChildren?: undefined
}

/** One stored definition of a datatype. */
export interface DatatypeDefinition {
  readonly id: string
  readonly datatypeIri: string
  /** A built-in datatype's name or a data range in Manchester syntax. */
  readonly expression: string
  readonly definitionType: "builtin" | "restriction" | "enumeration" | "union" | "intersection"
}
