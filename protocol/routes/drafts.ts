import type { MutationBatch } from "../mutations.ts"
import type { Done } from "./answers.ts"

/**
 * Saving, publishing and private drafts. A server with one shared copy of each ontology answers only the questions
 * about the state of drafts.
 */
export interface DraftRoutes {
  "POST /api/ontology/save/{pid}": {
    query: { force?: boolean; merge?: boolean }
    body: DraftResolutions
    answer: Done & { appliedDrafts: number }
  }

  "GET /api/ontology/{pid}/drafts": { answer: { drafts: readonly unknown[] } }
  "POST /api/ontology/{pid}/drafts": { body: MutationBatch; answer: Done }
  "DELETE /api/ontology/{pid}/drafts": { answer: { success?: boolean; message?: string } }
  "DELETE /api/ontology/{pid}/drafts/applied": { answer: Done }
  "GET /api/ontology/{pid}/drafts/stats": { answer: DraftStats }
  "GET /api/ontology/{pid}/drafts/publish-preview": { answer: PublishPreview }
  "POST /api/ontology/{pid}/drafts/apply": {
    query: { force?: boolean; merge?: boolean }
    body: DraftResolutions
    answer: Done
  }

  "POST /api/ontology/{pid}/draft/copy": {
    body: { userId: string }
    answer: DraftCopyInfo & { success: boolean; reason?: string }
  }
  "GET /api/ontology/{pid}/draft/copy/status": { answer: { status: DraftCopyStatus } }
  "GET /api/ontology/{pid}/draft/settings": { answer: DraftSettings }
  "PUT /api/ontology/{pid}/draft/settings": {
    body: { userId: string; requireDraftForMembers: boolean }
    answer: Done
  }
  "GET /api/ontology/{pid}/draft/pull-status": { answer: { pending: boolean } }

  "GET /api/ontology/{pid}/draft-prs": {
    query: { status?: "OPEN" }
    answer: { prs: readonly unknown[]; openCount: number }
  }
  "POST /api/ontology/{pid}/draft-prs/{prId}/revert": PullRequestStep
  "POST /api/ontology/{pid}/draft-prs/{prId}/reapply": PullRequestStep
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

/** Takes a merged pull request out of the shared ontology as a whole, or puts it in again. */
interface PullRequestStep {
  query: { dryRun?: boolean }
  body: { userId: string; username: string; reason?: string }
  answer: { message?: string; changeSets?: readonly DraftPrChangeSet[] }
}

/** One change set of a pull request and what reverting or applying it again would do. */
export interface DraftPrChangeSet {
  readonly alreadyUndone?: boolean
  /** False when it cannot be taken back; `reasons` says why. */
  readonly canRevert?: boolean
  readonly reasons?: readonly string[]
  readonly items?: readonly { readonly label?: string }[]
}
