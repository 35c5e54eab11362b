import type {
  Annotations,
  ClassDetails,
  ClassNode,
  EntityName,
  IndividualItem,
  UsageEntry,
} from "../entities.ts"
import type { NotReady } from "./answers.ts"
import type { EntityCounts } from "./opening.ts"

/** Which classes a tree shows: those of the ontology, or those of its imports too. */
export type Scope = "active" | "closure"

export interface ClassRoutes {
  "GET /api/ontology/classes/top-level/{pid}": {
    query: { limit?: number; offset?: number; scope?: Scope }
    answer: TopLevelClasses | NotReady
  }
  "GET /api/ontology/classes/children/{pid}": {
    query: { parentIri: string; scope?: Scope }
    answer: { data: readonly ClassNode[] } | NotReady
  }
  "GET /api/ontology/classes/descendants/{pid}": {
    /** Without `withDefined` those are left out that stand there only because of their definition. */
    query: { parentIri: string; withDefined?: boolean }
    answer: { iris: readonly string[]; truncated: boolean }
  }
  "GET /api/ontology/classes/all/{pid}": {
    query: { limit?: number }
    answer: { data: readonly EntityName[] } | NotReady
  }
  "GET /api/ontology/classes/annotations/{pid}": {
    query: { classIri: string }
    answer: EntityName & Annotations
  }
  "GET /api/ontology/classes/details/{pid}": { query: { classIri: string }; answer: ClassDetails }
  "GET /api/ontology/classes/instances/{pid}": {
    query: { classIri: string }
    answer: { data: readonly ClassInstance[] } | NotReady
  }
  "GET /api/ontology/classes/instance-counts/{pid}": {
    answer: { data: Readonly<Record<string, InstanceCount>> } | NotReady
  }
  "GET /api/ontology/classes/usage/{pid}": {
    query: { classIri: string }
    answer: { data: readonly UsageEntry[] }
  }
  /** The text that one annotation property gives each entity. */
  "POST /api/ontology/annotations/batch/{pid}": {
    body: { propertyIri: string; iris: readonly string[] }
    answer: { data: Readonly<Record<string, string>> }
  }
}

export interface TopLevelClasses extends EntityCounts {
  readonly classes: readonly ClassNode[]
  /** There are more of them. */
  readonly truncated: boolean
  readonly topLevelTotal: number
  readonly hierarchyReady: true
  /** Whoever asks the server for what has changed since names it. */
  readonly sourceVersion: number
  /** In a draft with changes: how new the shared ontology is. */
  readonly sharedVersion?: number
}

interface ClassInstance extends Pick<IndividualItem, "id" | "iri" | "label" | "types"> {
  readonly isInferred: boolean
}

export interface InstanceCount {
  readonly direct: number
  readonly inferred: number
  readonly total: number
}
