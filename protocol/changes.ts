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
   * All entities that the changed axioms name, and the root of the tree where something enters or leaves the top
   * level. Missing when there are very many: anything may differ.
   */
  readonly iris?: readonly string[]
}
