import type { AppliedChange } from "../changes.ts"

/** An ontology from a file is brought into another one. */
export interface MergeRoutes {
  /** Compares the file with the target and changes nothing. The body is a form with the file. */
  "POST /api/projects/{id}/merge/analyze": {
    query: MergeTarget
    body: FormData
    answer: MergeAnalysis
  }
  /**
   * The form holds the file, and then what `MergeChoices` name. With the `targetVersion` of an analysis it is refused (409,
   * `changedSinceAnalysis`) when it would take back what was changed since.
   */
  "POST /api/projects/{id}/merge/execute": {
    query: MergeTarget & { outputFileName?: string }
    body: FormData
    answer: MergeResult
  }
  "GET /api/ontology/files/{id}/download": { answer: Blob }
}

/** Without a file name the ontology of the path is meant, else another file of its project. */
interface MergeTarget {
  readonly targetProjectId?: string
  readonly targetFileName?: string
}

/** The `code` of such a refusal. */
export const changedSinceAnalysis = "CHANGED_SINCE_ANALYSIS"

export type MergeStrategy = "SIMPLE_UNION" | "REPLACE_DUPLICATES" | "KEEP_BOTH" | "MANUAL_RESOLUTION"

export type ConflictAction = "KEEP_SOURCE" | "KEEP_TARGET" | "MERGE" | "RENAME_SOURCE" | "SKIP"

/** By `{entityIRI}::{entityType}`. */
export type ConflictResolutions = Readonly<
  Record<string, { readonly action: ConflictAction; readonly renameSuffix?: string }>
>

export interface MergeConflict {
  readonly entityIRI: string
  readonly entityType: string
  /** The second stands alone, and for the whole file: merging it would add nothing. */
  readonly conflictType: "DIFFERENT_DEFINITION" | "IDENTICAL_FILE_UPLOAD"
  readonly severity: "HIGH" | "MEDIUM" | "LOW"
  readonly sourceDefinition: string
  readonly targetDefinition: string
}

/** By IRI: the entities one level beneath, as far as they lead to a conflict. */
export type Beneath = Readonly<Record<string, readonly string[]>>

export interface MergeAnalysis {
  /** Of what the file was compared with. */
  readonly targetVersion: number
  readonly sourceClassCount: number
  readonly sourcePropertyCount: number
  readonly sourceIndividualCount: number
  readonly targetClassCount: number
  readonly targetPropertyCount: number
  readonly targetIndividualCount: number
  readonly conflicts: readonly MergeConflict[]
  readonly classHierarchy: Beneath
  readonly propertyHierarchy: Beneath
}

export interface MergeCopy {
  readonly kind: string
  readonly newIri: string
  readonly label: string
}

export interface MergeResult {
  readonly axiomsAdded: number
  readonly axiomsReplaced: number
  readonly entitiesRenamed: number
  readonly conflictsResolved: number
  readonly durationMs: number
  readonly copies: readonly MergeCopy[]
  readonly reimportSkipped: false
  /** Of the ontology that holds the result. */
  readonly targetProjectId: string
  /** Missing for a new file, and when nothing was changed. */
  readonly change?: AppliedChange | undefined
}
