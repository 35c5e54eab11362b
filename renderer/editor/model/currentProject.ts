import type { OperationGroup } from "./createEditorScreenStore.ts"
import { closedEditDialogs } from "./dialogs.ts"
import { sectionsLoading } from "./files/loadingMarks.ts"
import { emptyOntology, treeRoots } from "./startFields.ts"

export interface CurrentProjectOperations {
  /**
   * Turns the screen to another ontology. Nothing of the former one stays: no answer under way, no tree
   * or list, no open dialog that could write into the new one.
   */
  setCurrentProjectId(next: string | null | ((previous: string | null) => string | null)): void
}

export const currentProjectOperations: OperationGroup<CurrentProjectOperations> = (set, get) => ({
  setCurrentProjectId(next) {
    const previous = get().currentProjectId
    const projectId = typeof next === "function" ? next(previous) : next
    if (projectId === previous) return
    get().cancelAllRequests()
    set({
      ...emptyOntology,
      ...closedEditDialogs,
      currentProjectId: projectId,
      expandedNodes: treeRoots,
      loadFailure: null,
      fileLoadInFlight: false,
      ...sectionsLoading(projectId !== null),
      loadingStatusMessage: projectId === null ? "" : "Loading ontology…",
    })
  },
})
