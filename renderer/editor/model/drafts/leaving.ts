import type { OperationGroup } from "../createEditorScreenStore.ts"
import type { ScreenEffect } from "../effects.ts"
import type { EditorScreenModel } from "../types.ts"

export interface LeavingOperations {
  /** Goes back to the project's files, after a question when unsaved work would be left behind. */
  handleBackToProjects(): void
}

export const leavingOperations: OperationGroup<LeavingOperations> = (_set, get) => ({
  handleBackToProjects() {
    const { onBackToProjects, leaveSafely } = get()
    if (onBackToProjects) leaveSafely(onBackToProjects)
  },
})

function hasUnsavedWork({ hasUnsavedChanges, draftCount }: EditorScreenModel): boolean {
  return hasUnsavedChanges && draftCount > 0
}

export const leavingEffects: readonly ScreenEffect[] = [
  {
    // The browser's Back button asks too: with unsaved work it first leads to a second entry for the same place.
    reads: model => [hasUnsavedWork(model)],
    run(model, store) {
      if (!hasUnsavedWork(model)) return
      const stay = () => window.history.pushState(null, "", window.location.href)
      const stopAsking = () => window.removeEventListener("popstate", onPopState)
      const onPopState = () => {
        stay()
        store.getState().leaveSafely(() => {
          stopAsking()
          window.history.go(-2)
        })
      }
      stay()
      window.addEventListener("popstate", onPopState)
      return stopAsking
    },
  },
]
