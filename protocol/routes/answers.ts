import type { AppliedChange } from "../changes.ts"

/** The answer where "done" is all there is to say; a handler then returns nothing. */
export interface Done {
  readonly success: true
}

/** The answer to an edit; one that changes nothing has no change set. */
export interface Edited extends Done {
  readonly changeSetId?: string
  readonly change?: AppliedChange
}

/** In place of a list: the ontology is still being read, ask again. */
export interface NotReady {
  readonly warming: true
  readonly hierarchyReady: false
}
