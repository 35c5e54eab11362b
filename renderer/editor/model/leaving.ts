import type { OperationGroup } from "./createEditorScreenStore.ts"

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
