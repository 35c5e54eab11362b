import type { Done } from "./answers.ts"

/** Who else is there, and the feed of applied changes. */
export interface CollaborationRoutes {
  /** Asked before a live connection is opened (`liveTopics.ts`). */
  "GET /ws/info": {
    answer: { websocket: boolean; cookie_needed: boolean; origins: readonly string[]; entropy: number }
  }
  "GET /api/collab-graph/{projectId}/active-users": { answer: { users: readonly ListedUser[] } }

  "GET /api/ontology/{pid}/changes/recent": { query: { count?: number }; answer: ChangeList }
  "GET /api/ontology/{pid}/changes/history": { query: { limit?: number }; answer: ChangeList }
  "GET /api/ontology/{pid}/changes/entity": { query: { entityIRI: string }; answer: ChangeList }
  "GET /api/ontology/{pid}/changes/stats": { answer: Done & { statistics: ChangeRecord } }
  "GET /api/ontology/{pid}/changes/{changeId}/details": { answer: Done & { change: ChangeRecord } }
  "POST /api/ontology/{pid}/changes/rollback": { body: RollbackRequest; answer: ChangeActionResult }
  "POST /api/ontology/{pid}/changes/{changeId}/subchanges/{subChangeId}/rollback": {
    body: Actor
    answer: SubChangeRollbackResult
  }
  "POST /api/ontology/{pid}/changes/{changeId}/approve": { body: Actor; answer: ChangeActionResult }
  "POST /api/ontology/{pid}/changes/{changeId}/reject": { body: Actor; answer: ChangeActionResult }
  "POST /api/ontology/{pid}/changes/{changeId}/comments": {
    body: Actor & { text: string }
    answer: ChangeActionResult
  }
}

/** Somebody who has an ontology open. */
export interface ListedUser {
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

/** An entry of the feed, as the server writes it. */
export type ChangeRecord = Readonly<Record<string, unknown>>

interface ChangeList {
  readonly success: boolean
  readonly changes: readonly ChangeRecord[]
}

/** Refusals come as such an answer, too. */
export interface ChangeActionResult {
  readonly success: boolean
  readonly error?: string
  readonly message?: string
}

export interface SubChangeRollbackResult extends ChangeActionResult {
  readonly alreadyReverted?: boolean
  readonly revertedBy?: string
  readonly revertedAt?: string
  readonly entityIRI?: string
}

/** Which change of the feed to take back. */
export interface RollbackRequest {
  readonly changeId: string
  readonly changeType: string
  readonly action: "added" | "deleted" | "modified"
  readonly entityIRI?: string
  readonly entityLabel?: string
  readonly oldValue?: unknown
  readonly newValue?: unknown
}
