import type { ConflictChoices } from "../comparison.ts"
import type { Done } from "./answers.ts"
import type { DraftOperation, Settled } from "./drafts.ts"

/** Requests to publish a private draft, for somebody else to look at first. */
export interface PullRequestRoutes {
  "GET /api/ontology/{shared}/draft-prs": {
    query: { status?: "OPEN" }
    answer: { prs: readonly DraftPullRequest[]; openCount: number }
  }
  "POST /api/ontology/{shared}/draft-prs": {
    body: { userId?: string; username?: string; title?: string; description?: string }
    answer: Done & { pr: DraftPullRequest }
  }
  "GET /api/ontology/{shared}/draft-prs/{prId}/changes": { answer: { drafts: readonly DraftOperation[] } }
  /** Refused with `conflicts`, a `DraftDiff` that holds nothing else, while one has no choice. */
  "POST /api/ontology/{shared}/draft-prs/{prId}/approve": {
    body: {
      reviewerId?: string
      reviewNote?: string
      resolutions?: ConflictChoices
      /** What was reviewed; refused when the author has brought the request up to date since. */
      revision?: string
    }
    answer: Settled
  }
  "POST /api/ontology/{shared}/draft-prs/{prId}/reject": {
    body: { reviewerId?: string; reviewNote?: string }
    answer: Done
  }
  "POST /api/ontology/{shared}/draft-prs/{prId}/update": { body: { userId?: string }; answer: Done }
  "POST /api/ontology/{shared}/draft-prs/{prId}/restore": {
    body: { userId?: string; username?: string }
    /** `leftOut` says why some of it is not there again. */
    answer: Settled & { message: string; leftOut: readonly string[] }
  }
  "POST /api/ontology/{shared}/draft-prs/{prId}/revert": PullRequestStep
  "POST /api/ontology/{shared}/draft-prs/{prId}/reapply": PullRequestStep
}

export type PullRequestStatus = "OPEN" | "APPROVED" | "REJECTED" | "REVERTED"

export interface DraftPullRequest {
  readonly id: string
  readonly title: string
  readonly description?: string
  readonly status: PullRequestStatus
  readonly authorId: string
  readonly authorUsername: string
  readonly createdAt: string
  /** When it was approved, rejected or reverted. */
  readonly reviewedAt?: string
  /** How many operations it holds, and how many the author's draft has by now. */
  readonly changeCount: number
  readonly currentChangeCount: number
  readonly draftChanged: boolean
  readonly needsCopy: boolean
  /** Stands for the draft as it was when it was raised, in requests that name one as `userId`. */
  readonly snapshotKey: string
  /** Another one each time that the author brings the request up to date. */
  readonly revision: string
  readonly reviewNote?: string
  readonly revertReason?: string
  /** When the author took the reverted changes back into the draft. */
  readonly restoredAt?: string
}

/** Takes a merged pull request out of the shared ontology as a whole, or puts it in again. */
interface PullRequestStep {
  query: { dryRun?: boolean }
  body: { userId: string; username: string; reason?: string }
  answer: Partial<Settled> & { message?: string; changeSets?: readonly DraftPrChangeSet[] }
}

/** One change set of a pull request and what reverting or applying it again would do. */
export interface DraftPrChangeSet {
  readonly alreadyUndone?: boolean
  /** False when it cannot be taken back; `reasons` says why. */
  readonly canRevert?: boolean
  readonly reasons?: readonly string[]
  readonly items?: readonly { readonly label?: string }[]
}
