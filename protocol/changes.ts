import type { EntityCounts } from "./routes/opening.ts"

/** The lists of the editor that a change can make out of date; "properties" are those of objects and of data. */
export type ListName =
  "classes" | "properties" | "annotationProperties" | "individuals" | "datatypes" | "header"

/**
 * One applied step and what differs since. Every answer to an edit carries it, so that the page reads that again and
 * nothing else.
 */
export interface AppliedChange {
  readonly changeSetId: string
  /** New at each apply, undo and redo: tells a page which changes it knows already. */
  readonly auditId: string
  readonly direction: "APPLY" | "UNDO" | "REDO"
  readonly user: { readonly id: string; readonly name: string }
  readonly label: string
  /** The source version after this step. */
  readonly version: number
  /** Lists in which something has come, gone, moved or got another name. */
  readonly lists: readonly ListName[]
  /**
   * All entities that the changed axioms name, or that expressions write otherwise since. Missing when there are very
   * many: anything may differ. Words such as rdfs:label, which mark every other statement, count only where something is
   * said about them.
   */
  readonly iris?: readonly string[]
  /**
   * The classes, owl:Thing among them, below which the tree differs: a subclass has come or gone, or its row shows
   * something else. Missing when it may differ anywhere.
   */
  readonly parents?: readonly string[]
  /** How many entities there are now. */
  readonly counts: EntityCounts
  /** What people should know about how the ontology is kept. */
  readonly warnings?: readonly string[]
}
