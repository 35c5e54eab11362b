import { editorCommands } from "../commands.ts"
import type { ScreenGroup } from "../screenGroup.ts"
import type { EditorScreenModel } from "../types.ts"

export interface LeavingGroup {
  readonly operations: {
    /** Goes back to the project's files, after a question when unsaved work would be left behind. */
    handleBackToProjects(): void
    /** Saves all unsaved work; tells whether nothing of it is left. */
    saveWork(): Promise<boolean>
  }
}

export const leavingGroup: ScreenGroup<LeavingGroup> = {
  operations: (_set, get) => ({
    handleBackToProjects() {
      const { onBackToProjects, leaveSafely } = get()
      if (onBackToProjects) leaveSafely(onBackToProjects)
    },

    async saveWork() {
      if (get().hasUnsavedCodeViewChanges && !(await get().saveCodeView())) return false
      if (canSave(get())) await get().handleSave()
      return !hasUnsavedWork(get())
    },
  }),
  effects: [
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
  ],
}

export const canSave = editorCommands.save.isEnabled

/** Edits that are neither saved nor published, or source text that is not even sent. */
export function hasUnsavedWork(model: EditorScreenModel): boolean {
  return (model.hasUnsavedChanges && model.draftCount > 0) || model.hasUnsavedCodeViewChanges
}
