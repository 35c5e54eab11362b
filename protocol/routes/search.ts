import type { ClassNode, EntityName } from "../entities.ts"
import type { Done, NotReady } from "./answers.ts"
import type { Scope } from "./classes.ts"
import type { ReasonerType } from "./reasoning.ts"

export type SearchType =
  "CLASS" | "OBJECT_PROPERTY" | "DATA_PROPERTY" | "ANNOTATION_PROPERTY" | "DATATYPE" | "INDIVIDUAL"

export interface SearchRoutes {
  "GET /api/ontology/search/{pid}": { query: SearchQuery; answer: (Done & SearchResult) | NotReady }
}

export interface SearchQuery {
  readonly q: string
  /** Search types joined by ",". */
  readonly types?: string
  readonly limit?: number
  readonly scope?: Scope
  readonly annotations?: boolean
  readonly regex?: boolean
  readonly hideDeprecated?: boolean
  readonly hideBuiltins?: boolean
  readonly caseSensitive?: boolean
  readonly wholeWords?: boolean
  readonly ignoreWhitespace?: boolean
  readonly searchIris?: boolean
  readonly showAll?: boolean
  /** An annotation property by whose values trees name entities, beside their labels. */
  readonly nameProperty?: string
  /** Also asks for the classes that lead from the root to those found. */
  readonly ways?: boolean
  /** In the tree that this reasoner has found, not in the stated one. */
  readonly reasonerType?: ReasonerType
}

export interface SearchResult {
  readonly groups: Readonly<Partial<Record<SearchType, readonly SearchHit[]>>>
  /** Some type has more hits than were asked for. */
  readonly truncated: boolean
  readonly warming: false
  /** The classes above the hits, with their depth in the tree. */
  readonly classAncestors: readonly { readonly id: string; readonly depth: number }[]
  /** The classes found and those that lead to them; only when asked for. */
  readonly classWays?: readonly PlacedClass[]
}

export interface PlacedClass extends ClassNode {
  /** Under which classes it stands: owl:Thing above the top level. */
  readonly parents: readonly string[]
  /** All its subclasses are among those that come along. */
  readonly isWhole?: boolean
}

export interface SearchHit extends EntityName {
  readonly matches: readonly SearchMatch[]
}

export interface SearchMatch {
  readonly kind: "label" | "iri" | "annotation"
  readonly property?: string
  readonly propertyLabel?: string
  readonly value: string
  /** Pairs of offsets into the value: from the first letter to behind the last. */
  readonly ranges: readonly (readonly [number, number])[]
}
