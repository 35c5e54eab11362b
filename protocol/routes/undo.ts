import type { AppliedChange } from "../changes.ts"
import type { Done } from "./answers.ts"

/** The history of applied changes. A step that cannot be taken is refused with an `UndoRefusal`. */
export interface UndoRoutes {
  "GET /api/ontology/{pid}/undo/queue": {
    query: LeftOut & { count?: number }
    answer: {
      steps: readonly UndoStep[]
      /** Why the step after them cannot be undone. */
      blocked?: { label?: string; reason?: string }
      serverTime: string
    }
  }
  "GET /api/ontology/{pid}/undo/next": {
    query: LeftOut & { opId?: string }
    answer: UndoRedoState & { serverTime: string }
  }
  "POST /api/ontology/{pid}/undo": { query: StepQuery & { expectedChangeId?: string }; answer: StepAnswer }
  "POST /api/ontology/{pid}/redo": { query: StepQuery & { expectedAuditId?: string }; answer: StepAnswer }
  "POST /api/ontology/{pid}/change-sets/{changeSetId}/undo": {
    query: { dryRun?: boolean }
    body: { userId?: string; username?: string }
    answer: ChangeSetStep
  }
  "POST /api/ontology/{pid}/change-sets/{changeSetId}/redo": {
    query: { dryRun?: boolean }
    body: { userId?: string; username?: string }
    answer: ChangeSetStep
  }
}

interface LeftOut {
  /** Ids of change sets, with commas between: the asker's other ones come before these. */
  readonly leftOut?: string
}

interface StepQuery extends LeftOut {
  /** The same one sent again is applied once and gets the first answer. */
  readonly opId?: string
  /** The user agreed to undo somebody else's change, or other people's changes on top. */
  readonly confirmTarget?: boolean
  readonly confirmOther?: boolean
  /** The newest one of these that the user knows of: to what came later they have not agreed. */
  readonly newestOnTop?: string
}

export type StepAnswer =
  | (Done & {
      readonly auditId: string
      readonly state: UndoRedoState
      /** Missing when this answers a request that was sent again: anything may differ. */
      readonly change?: AppliedChange
    })
  | { readonly inProgress: true }

/** One applied change set that can be undone, or an undone one that can be applied again. */
export interface UndoStep {
  readonly changeId: string
  readonly changeSetId?: string
  readonly auditId?: string
  readonly label?: string
  /** How many single changes it holds; one when absent. */
  readonly changeCount?: number
  readonly timestamp?: string
  readonly entityIRI?: string
  readonly source?: string
  readonly affected?: string
  readonly restoring?: string
}

/** What the next undo or redo would do. */
export interface UndoPreview {
  readonly available: boolean
  readonly label?: string
  readonly changeId?: string
  readonly changeSetId?: string
  readonly auditId?: string
  readonly entityIRI?: string
  /** Who made or undid it, when that was not the asker. */
  readonly username?: string
  readonly dependents?: readonly { readonly username?: string }[]
  /** Why there is nothing any more, when others have changed the same. */
  readonly lost?: string
}

export interface UndoRedoState {
  readonly undo: UndoPreview
  readonly redo: UndoPreview
}

/** Why the server refuses a step, and what would let it through. */
export interface UndoRefusal {
  readonly othersOnTop?: readonly {
    readonly changeId?: string
    readonly changeSetId?: string
    readonly label?: string
    readonly username?: string
    /** The asker has made it, and left it out before. */
    readonly isOwn?: boolean
  }[]
  /** The change belongs to a pull request that is reverted or applied again as a whole. */
  readonly revertPr?: { readonly prId?: string; readonly title?: string; readonly mode?: string }
  /** The step itself is someone else's change. */
  readonly foreignTarget?: {
    readonly username?: string
    readonly label?: string
    readonly changes?: number
  }
}

/** What undoing or redoing one change set did, or would do in a dry run. */
export interface ChangeSetStep extends Done {
  readonly dryRun: boolean
  readonly direction: "UNDO" | "REDO"
  readonly applied: readonly { readonly label: string }[]
  readonly skipped: readonly { readonly reason: string }[]
  readonly alreadyReverted: boolean
  readonly auditId?: string
  readonly change?: AppliedChange
}
