import type { AnnotationLiteral } from "../../protocol/entities.ts"
import type { AnnotationMap } from "./annotationMap.ts"

/** What the page holds of an entity of any kind. */
export interface EntityRecord {
  readonly id: string
  /** Set when it was created or renamed here; the same as `id`. */
  readonly iri?: string
  readonly label: string
  readonly annotations?: AnnotationMap
  readonly annotationLiterals?: readonly AnnotationLiteral[]
  /** What their properties are called, by IRI. */
  readonly annotationNames?: Readonly<Record<string, string>>
}

/** An entity of a kind that stands in a list, never in a tree. */
export interface ListedEntity extends EntityRecord {
  readonly children?: undefined
  readonly hasChildren?: undefined
}
