import { editorCommands } from "../commands.ts"
import type { ScreenGroup } from "../screenGroup.ts"
import type { EditorScreenModel } from "../types.ts"

interface LeavingGroup {
  readonly ofOntology: {
    /** The user has said so on the way back; the file that comes next does not ask again. */
    readonly isLeaveAgreed: boolean
  }
  readonly operations: {
    /** Goes back to the project's files, after a question when unsaved work would be left behind. */
    handleBackToProjects(): void
    /** Saves all unsaved work; tells whether nothing of it is left. */
    saveWork(): Promise<boolean>
  }
}

/** How long the browser may take for a step back. */
const backTime = 1000

export const leavingGroup: ScreenGroup<LeavingGroup> = {
  ofOntology: { isLeaveAgreed: false },
  operations: (set, get) => ({
    handleBackToProjects() {
      const { onBackToProjects, leaveSafely } = get()
      if (onBackToProjects) leaveSafely(onBackToProjects)
    },

    async saveWork() {
      if (get().hasUnsavedCodeViewChanges && !(await get().saveCodeView())) {
        // What is wrong with the text is shown beside it.
        set({ activeEditorTab: "CodeView" })
        return false
      }
      if (get().hasUnsavedChanges && canSave(get())) await get().handleSave()
      return !hasUnsavedWork(get())
    },
  }),
  effects: [
    {
      // The browser's Back button asks too: unsaved work gives the place a second entry, to which that leads first.
      reads: () => [],
      run(_model, store) {
        let placeWithSecond: string | null = null
        const secure = () => {
          const model = store.getState()
          // After "Leave" the address is ahead of the ontology that is still open.
          if (model.isLeaveAgreed || !hasUnsavedWork(model) || placeWithSecond === window.location.href)
            return
          placeWithSecond = window.location.href
          window.history.pushState(null, "", placeWithSecond)
        }
        const onPopState = () => {
          if (placeWithSecond !== window.location.href) return
          placeWithSecond = null
          if (!hasUnsavedWork(store.getState())) return window.history.back()
          secure()
          store.getState().leaveSafely(() => {
            const place = window.location.href
            placeWithSecond = null
            store.setState({ isLeaveAgreed: true })
            window.history.go(-2)
            // Whoever came straight here has nothing to go back to.
            setTimeout(() => {
              if (window.location.href === place) store.setState({ isLeaveAgreed: false })
            }, backTime)
          })
        }
        window.addEventListener("popstate", onPopState)
        const unsubscribe = store.subscribe(secure)
        secure()
        return () => {
          window.removeEventListener("popstate", onPopState)
          unsubscribe()
        }
      },
    },
  ],
}

export const canSave = editorCommands.save.isEnabled

/** Edits that are neither saved nor published, or source text that is not even sent. */
export function hasUnsavedWork(model: EditorScreenModel): boolean {
  return (model.hasUnsavedChanges && model.draftCount > 0) || model.hasUnsavedCodeViewChanges
}
