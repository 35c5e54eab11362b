import type { AppliedChange } from "../changes.ts"
import type { ComparedKind } from "../comparison.ts"
import type { LiveTopics, PresenceReport } from "../liveTopics.ts"
import type { Done } from "./answers.ts"

/** Who else is there, and what was changed in the ontology that everybody sees. */
export interface CollaborationRoutes {
  /** Asked before a live connection is opened (`liveTopics.ts`). */
  "GET /ws/info": {
    answer: { websocket: boolean; cookie_needed: boolean; origins: readonly string[]; entropy: number }
  }
  "GET /api/collab-graph/{projectId}/active-users": { answer: { users: readonly ListedUser[] } }

  /** What a live connection would have told since a version. */
  "GET /api/ontology/{shared}/changes/missed": {
    query: { since: number }
    answer: { edits: readonly LiveTopics["/topic/ontology/{pid}"][] }
  }

  "GET /api/ontology/{shared}/changes/recent": { query: { count?: number }; answer: ChangeList }
  "GET /api/ontology/{shared}/changes/history": { query: { limit?: number }; answer: ChangeList }
  "GET /api/ontology/{shared}/changes/entity": { query: { entityIRI: string }; answer: ChangeList }
  "GET /api/ontology/{shared}/changes/stats": { answer: Done & { statistics: { readonly total: number } } }
  "GET /api/ontology/{shared}/changes/{changeId}/details": { answer: Done & { change: ChangeDetails } }
  "POST /api/ontology/{shared}/changes/rollback": { body: RollbackRequest; answer: ChangeActionResult }
  "POST /api/ontology/{shared}/changes/{changeId}/subchanges/{subChangeId}/rollback": {
    body: Actor
    answer: SubChangeRollbackResult
  }
  "POST /api/ontology/{shared}/changes/{changeId}/comments": {
    body: Actor & { text: string }
    answer: ChangeActionResult
  }

  "GET /api/ontology/{shared}/changes/synced": {
    query: { status?: ReviewStatus }
    answer: { changes: readonly SyncedChange[] }
  }
  "POST /api/ontology/{shared}/changes/{changeId}/approve": { body: Actor; answer: ReviewAnswer }
  "POST /api/ontology/{shared}/changes/{changeId}/reject": { body: Actor; answer: ReviewAnswer }

  "GET /api/collaboration/history/{id}": {
    query: { limit?: number }
    answer: readonly EditHistoryEntry[]
  }
}

/** Somebody who has an ontology open. */
export interface ListedUser extends Pick<PresenceReport, "cursorPosition" | "selectedNodes"> {
  readonly userId: string
  readonly username: string
  readonly color: string
  /** In milliseconds since 1970. */
  readonly lastActivity: number
}

interface Actor {
  readonly userId: string
  readonly username: string
}

/** With this the `entityIRI` of a change begins that is about no single entity, such as a merge. */
export const ofWholeOntology = "urn:kelvarin:merge:"

/** An entry of the feed: one change set. */
export interface TrackedChange {
  readonly id: string
  /** In the server's words, such as "createClass". */
  readonly changeType?: string
  /** Begins with "ROLLBACK_" when something was rolled back. */
  readonly operationType?: string
  readonly entityIRI?: string
  readonly entityLabel?: string
  readonly entityType?: ComparedKind
  /** Stands in when there is no `entityType`. */
  readonly changeCategory?: string
  readonly username?: string
  readonly timestamp?: string | number
  /** Only when something was put in the place of something else. */
  readonly oldValue?: string
  readonly newValue?: string
  readonly reverted?: boolean
  readonly revertedBy?: string
  readonly revertedAt?: string | number
  /** How many people's remarks there are about it, such as requests to modify it. */
  readonly commentCount?: number
  /** One for each axiom, when there are several. */
  readonly subChanges?: readonly TrackedSubChange[]
  /** There are more than `subChanges` lists. */
  readonly hasMoreSubChanges?: boolean
}

export interface TrackedSubChange {
  readonly id: string
  readonly predicate?: string
  readonly annotationProperty?: string
  /** False for a statement that was removed. */
  readonly addition?: boolean
  readonly reverted?: boolean
  readonly revertedBy?: string
}

export interface ChangeDetails extends TrackedChange {
  readonly comments: readonly ChangeComment[]
}

export interface ChangeComment extends Actor {
  readonly text: string
  readonly timestamp: string
}

interface ChangeList {
  readonly success: boolean
  readonly changes: readonly TrackedChange[]
}

/** Refusals come as such an answer, too. */
export interface ChangeActionResult {
  readonly success: boolean
  readonly error?: string
  readonly message?: string
  /** What differs since. */
  readonly change?: AppliedChange
}

export interface SubChangeRollbackResult extends ChangeActionResult {
  readonly alreadyReverted?: boolean
  readonly revertedBy?: string
  readonly revertedAt?: string
  readonly entityIRI?: string
}

/** Which change of the feed to take back. The other fields only describe it. */
export interface RollbackRequest {
  readonly changeId: string
  readonly changeType: string
  readonly action: "added" | "deleted" | "modified"
  readonly entityIRI?: string
  readonly entityLabel?: string
  readonly oldValue?: unknown
  readonly newValue?: unknown
}

export type ReviewStatus = "PENDING" | "APPROVED" | "REJECTED"

interface ReviewAnswer extends Done {
  readonly change?: AppliedChange
}

export type EditWord = "CREATE" | "DELETE" | "ADD" | "REMOVE" | "UPDATE" | "ANNOTATION"

/** A change that somebody has made in the ontology that everybody sees, and that others look at afterwards. */
export interface SyncedChange {
  readonly id: string
  readonly userId?: string
  readonly username?: string
  readonly status?: ReviewStatus
  /** An `EditWord`; other servers have more. */
  readonly operationType?: string
  readonly entityIRI?: string
  readonly entityLabel?: string
  readonly entityType?: string
  readonly description?: string
  /** It can no longer be taken back. */
  readonly hasConflict?: boolean
  /** Other servers send a date as a list: year, month, day and so on. */
  readonly timestamp?: string | number | readonly number[]
  readonly newValue?: string
}

/** One recorded operation. */
export interface EditHistoryEntry {
  /** An `EditWord`; other servers have more. */
  readonly type?: string
  /** The IRI of the entity. */
  readonly nodeId?: string
  /** What was changed about it, such as "label". */
  readonly property?: string
  readonly previousValue?: unknown
  readonly value?: unknown
  readonly userId?: string
  readonly username?: string
  readonly serverTimestamp?: string | number
  readonly timestamp?: string | number
}
