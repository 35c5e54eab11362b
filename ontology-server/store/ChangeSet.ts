import type { Iri } from "../owl/axioms.ts"

/** What the user did, as change notes, feeds and histories tell it; only the fields that apply. */
export interface RecordedOperation {
  readonly operationType: string
  readonly operationData: Readonly<Record<string, unknown>>
}

/** One edit, of whatever kind: applied as a whole, undone as a whole. */
export interface ChangeSet {
  readonly id: string
  readonly time: string
  readonly user: { readonly id: string; readonly name: string }
  /** For the user: "Create class Pizza". */
  readonly label: string
  /** Where it was made: "Editor", "Code View" … */
  readonly source: string
  readonly entityIri?: Iri
  readonly entityLabel?: string
  readonly operations: readonly RecordedOperation[]
  /** Axioms added and removed. */
  readonly changeCount: number
}

/** What whoever makes an edit says about it. */
export interface ChangeNote {
  readonly user: { readonly id: string; readonly name: string }
  readonly label: string
  readonly operations: readonly RecordedOperation[]
  readonly entityIri?: Iri
  /** "Editor" when left out. */
  readonly source?: string
  /** When the change set has an id already; else it gets a new one. */
  readonly id?: string
}

/** A line of an ontology's change log. Each of the first three carries the axioms that it added and removed. */
export type LogRecord =
  | ({ readonly type: "change"; readonly auditId: string } & ChangeSet)
  | {
      readonly type: "undo" | "redo"
      readonly id: string
      readonly auditId: string
      readonly time: string
      readonly user: ChangeSet["user"]
      readonly opId?: string
    }
  /** The stored file holds everything up to the step with this audit id. */
  | { readonly type: "saved"; readonly auditId: string; readonly time: string }
