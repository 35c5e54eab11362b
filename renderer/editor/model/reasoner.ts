/*
 * Holds what the chosen reasoner infers, with one tree or list for each kind of entity, and the
 * name of that reasoner. Its single effect watches for invalidated snapshots as long as the screen
 * runs and clears up after it.
 */
import {
  cancelReasonerSnapshots,
  invalidateReasonerSnapshots,
  watchReasonerSnapshotInvalidation,
} from "../../editing/reasoning/reasonerSnapshots.ts"
import type { ClassItem } from "../../entities/classItem.ts"
import type { DatatypeItem } from "../../entities/datatypeItem.ts"
import type { IndividualItem } from "../../entities/individualItem.ts"
import type { PropertyItem } from "../../entities/propertyItem.ts"
import type { ScreenGroup } from "./screenGroup.ts"

/** The tree or list of each kind of entity as the chosen reasoner sees it. */
export interface ReasonerGroup {
  readonly ofOntology: {
    /**
     * Empty until a reasoner's findings are written here, as are the five below.
     */
    readonly inferredClassHierarchy: readonly ClassItem[]
    readonly inferredObjectPropertyHierarchy: readonly PropertyItem[]
    readonly inferredDataPropertyHierarchy: readonly PropertyItem[]
    readonly inferredAnnotationPropertyHierarchy: readonly PropertyItem[]
    readonly inferredIndividuals: readonly IndividualItem[]
    readonly inferredDatatypes: readonly DatatypeItem[]
  }
  readonly ofScreen: { readonly selectedReasoner: string }
}

export const reasonerGroup: ScreenGroup<ReasonerGroup> = {
  ofOntology: {
    inferredClassHierarchy: [],
    inferredObjectPropertyHierarchy: [],
    inferredDataPropertyHierarchy: [],
    inferredAnnotationPropertyHierarchy: [],
    inferredIndividuals: [],
    inferredDatatypes: [],
  },
  ofScreen: { selectedReasoner: "HermiT" },
  effects: [
    {
      reads: () => [],
      run() {
        const stopWatching = watchReasonerSnapshotInvalidation()
        return () => {
          // The snapshots are kept outside this store and would outlast the screen. Watching ends
          // first, then work under way is cancelled, and last the snapshots themselves are
          // invalidated.
          stopWatching()
          cancelReasonerSnapshots()
          invalidateReasonerSnapshots()
        }
      },
    },
  ],
}
