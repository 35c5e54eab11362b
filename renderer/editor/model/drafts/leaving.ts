import { onPageEvent } from "../../../../protocol/pageEvents.ts"
import { feedbackRouteFromLocation } from "../../../core/addresses/feedbackRoutes.ts"
import { isDesktopApp } from "../../../core/hostEnvironment.ts"
import { dialogsSaved } from "../../../editing/typedAhead.ts"
import { allAnswered, isTyped, isUnanswered, watchUnfinishedWork } from "../../../ui/unfinishedWork.ts"
import { editorCommands } from "../commands.ts"
import type { EditorScreenStore } from "../createEditorScreenStore.ts"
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
    /**
     * Runs the action as soon as all that was confirmed is answered, and after a question when something would be left behind. What
     * has failed keeps the user here.
     */
    leaveSafely(onLeave: () => void): void
    /**
     * Saves source text, and in the desktop application the file; tells whether nothing of it is left. What lies in a private draft stays
     * there.
     */
    saveWork(): Promise<boolean>
  }
}

/** How long the browser may take for a step back. */
const backTime = 1000
/** After so long people want to know why they are still here. */
const noticedWait = 1500

export const leavingGroup: ScreenGroup<LeavingGroup> = {
  ofOntology: { isLeaveAgreed: false },
  operations: (set, get, store) => ({
    leaveSafely(onLeave) {
      if (get().isLeaveAgreed || !isUnfinished(store)) return onLeave()
      const ask = () => get().openDialog("leave", { onLeave })
      if (!isUnanswered()) return ask()
      const waiting = get().startRequest({ name: "leave" })
      let isAsked = false
      void waiting.pause(noticedWait).then(isWaiting => {
        isAsked = isWaiting
        if (isWaiting) ask()
      })
      void Promise.all([allAnswered(), dialogsSaved()]).then(areMade => {
        // Whoever was asked meanwhile may have decided already.
        if (!waiting.isCurrent() || (isAsked && !get().dialogs.leave)) return
        get().cancelRequest("leave")
        get().closeDialog("leave")
        if (!areMade.includes(false)) get().leaveSafely(onLeave)
      })
    },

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
      if (!isDesktopApp()) return !get().hasUnsavedCodeViewChanges
      if (canSave(get())) await get().handleSave()
      return !isWorkLeft(get())
    },
  }),
  effects: [
    {
      // The browser's Back button asks too: unsaved work gives the place a second entry, to which that leads first.
      reads: () => [],
      run(_model, store) {
        let placeWithSecond: string | null = null
        // A report lies over the editor, with an entry of its own: the way back from there leaves nothing.
        let isCovered = false
        const secure = () => {
          const model = store.getState()
          // After "Leave" the address is ahead of the ontology that is still open.
          if (model.isLeaveAgreed || !isUnfinished(store) || placeWithSecond === window.location.href) return
          if (feedbackRouteFromLocation()) return
          placeWithSecond = window.location.href
          // A reload finds the file by what the entry knows.
          window.history.pushState(window.history.state, "", placeWithSecond)
        }
        const onPopState = () => {
          const wasCovered = isCovered
          isCovered = feedbackRouteFromLocation() !== null
          if (wasCovered) return secure()
          if (placeWithSecond !== window.location.href) return
          placeWithSecond = null
          if (!isUnfinished(store)) return window.history.back()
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
        const endings = [
          onPageEvent("navigate-feedback", () => {
            isCovered = true
          }),
          store.subscribe(secure),
          watchUnfinishedWork(secure),
        ]
        secure()
        return () => {
          window.removeEventListener("popstate", onPopState)
          for (const end of endings) end()
        }
      },
    },
  ],
}

export const canSave = editorCommands.save.isEnabled

/** Whether anything would be left behind or lost. */
export function isUnfinished(store: EditorScreenStore): boolean {
  return isUnanswered() || isTyped() || isWorkLeft(store.getState())
}

/** Edits that are neither saved nor published, or source text that is not even sent. All of it is kept. */
function isWorkLeft(model: EditorScreenModel): boolean {
  return (model.hasUnsavedChanges && model.draftCount > 0) || model.hasUnsavedCodeViewChanges
}
