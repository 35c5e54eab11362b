import type { AppliedChange } from "../changes.ts"
import type { ConflictChoices, DraftDiff, PullAnalysis } from "../comparison.ts"
import type { MutationBatch } from "../mutations.ts"
import type { Done, Edited } from "./answers.ts"

/**
 * Private drafts, and what goes from them into the shared ontology and back. The desktop has neither: there only the questions
 * about the state of drafts are answered.
 */
export interface DraftRoutes {
  "POST /api/ontology/save/{shared}": Publishing

  "GET /api/ontology/{shared}/drafts": { answer: { drafts: readonly DraftOperation[] } }
  "POST /api/ontology/{shared}/drafts": { body: MutationBatch; answer: Edited }
  "DELETE /api/ontology/{shared}/drafts": { answer: Settled & { message: string } }
  "DELETE /api/ontology/{shared}/drafts/applied": { answer: Done }
  "GET /api/ontology/{shared}/drafts/stats": { answer: DraftStats }
  "GET /api/ontology/{shared}/drafts/full-diff": { query: { userId?: string }; answer: DraftDiff }
  "GET /api/ontology/{shared}/drafts/publish-preview": { query: { userId?: string }; answer: PublishPreview }
  "POST /api/ontology/{shared}/drafts/apply": Publishing

  "POST /api/ontology/{shared}/draft/copy": {
    body: { userId: string }
    answer: DraftCopyInfo & { success: boolean; reason?: string }
  }
  "GET /api/ontology/{shared}/draft/copy/status": { answer: { status: DraftCopyStatus } }
  "GET /api/ontology/{shared}/draft/settings": { answer: DraftSettings }
  "PUT /api/ontology/{shared}/draft/settings": {
    body: { userId: string; requireDraftForMembers: boolean }
    answer: Done
  }
  "GET /api/ontology/{shared}/draft/pull-status": { answer: { pending: boolean } }

  "POST /api/ontology/{shared}/pull-from-public/analyze": { answer: PullAnalysis }
  "POST /api/ontology/{shared}/pull-from-public/apply": {
    body: { resolutions?: ConflictChoices }
    answer: Settled
  }
}

/** An answer to what changes a draft, the shared ontology or both. */
export interface Settled extends Done {
  /** What differs since in either of them; missing when nothing does. */
  readonly change?: AppliedChange
}

/** Refused with `conflicts` while one has no choice. */
interface Publishing {
  query: { force?: boolean; merge?: boolean }
  /** Only when merging. */
  body: DraftResolutions
  answer: Settled & { appliedDrafts: number }
}

/** What a user did in a draft, for people who read about it. */
export interface DraftOperation {
  readonly id: string
  readonly operationType: string
  /** Only the fields that apply. */
  readonly operationData: Readonly<Record<string, unknown>> & { readonly mergeSummary?: MergeSummary }
}

/** What a merge has brought. */
export interface MergeSummary {
  /** The name of the merged file. */
  readonly description?: string
  readonly kinds?: readonly MergedKind[]
}

/** Names of entities of one kind; the counts tell more than the names where those were too many to keep. */
export interface MergedKind {
  readonly kind: string
  readonly added?: readonly string[]
  readonly changed?: readonly string[]
  readonly removed?: readonly string[]
  readonly copies?: readonly string[]
  readonly addedCount?: number
  readonly changedCount?: number
  readonly removedCount?: number
  readonly copiesCount?: number
}

/** How each conflict between a draft and the shared ontology is settled, by entity. */
export type DraftResolutions = Readonly<Record<string, unknown>>

export interface DraftStats {
  readonly unappliedDrafts?: number
  readonly totalDrafts?: number
}

export interface PublishPreview {
  readonly conflictType?: string
  readonly mainChangedSinceDraft?: boolean
  readonly conflicts?: readonly {
    readonly entityIRI: string
    readonly entityLabel?: string
    readonly changedBy?: string
  }[]
}

export interface DraftCopyInfo {
  readonly tripleCount?: number
  readonly mainRevisionAtCopy?: number
}

export type DraftCopyStatus = "READY" | "COPYING" | "FAILED" | "NOT_FOUND"

export interface DraftSettings {
  readonly requireDraftForMembers: boolean
  readonly isOwner: boolean
  readonly shared: boolean
}
