import type { TextNames } from "./classItem.ts"
import type { ListedEntity } from "./entityRecord.ts"

export type DatatypeItem = ListedEntity

/** One stored definition of a datatype. */
export interface DatatypeDefinition {
  readonly id: string
  readonly datatypeIri: string
  /** A built-in datatype's name or a data range in Manchester syntax. */
  readonly expression: string
  readonly names?: TextNames
  readonly definitionType: "builtin" | "restriction" | "enumeration" | "union" | "intersection"
}
