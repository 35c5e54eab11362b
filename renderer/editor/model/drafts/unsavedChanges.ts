import { onPageEvent } from "../../../../protocol/pageEvents.ts"
import { localStore } from "../../../core/browserStorage.ts"
import { subscribeCommittedChanges } from "../../../core/committedChanges.ts"
import { isDesktopApp } from "../../../core/hostEnvironment.ts"
import { userScopedKey } from "../../../core/session/sessionCleanup.ts"
import { draftTrackingService } from "../../../editing/drafts/draftTrackingService.ts"
import { isExchange } from "../../../editing/drafts/exchanges.ts"
import { invalidateReasonerSnapshots } from "../../../editing/reasoning/reasonerSnapshots.ts"
import { forgetConflicts } from "../../../entities/classes/conflictIriCache.ts"
import { isPublicEditing, showsCopy } from "../access.ts"
import { currentUserId } from "../readParameters.ts"
import type { ScreenGroup } from "../screenGroup.ts"
import type { EditorScreenModel } from "../types.ts"

interface UnsavedChangesGroup {
  readonly ofOntology: {
    readonly hasUnsavedChanges: boolean
    /** Whether publishing the draft would meet changes of others. */
    readonly conflictStatus: "idle" | "checking" | "conflict" | "clean"
  }
  readonly operations: {
    /** Notes that the user has edited the open ontology. Edits that are announced do this by themselves. */
    markAsUnsaved(): void
  }
}

/** The announcement and the handler of one edit come together. */
const sameEdit = 200
const settleTime = 1500
const conflictCheckDelay = 3000
const markerLife = 24 * 60 * 60 * 1000

export const unsavedChangesGroup: ScreenGroup<UnsavedChangesGroup> = {
  ofOntology: { hasUnsavedChanges: false, conflictStatus: "idle" },
  operations: (set, get) => {
    let lastMark = { projectId: "", at: 0 }

    async function countLater(): Promise<void> {
      if (await get().startRequest().pause(settleTime)) await get().updateDraftCount()
    }

    async function checkConflicts(): Promise<void> {
      // There the user has the only copy.
      if (isDesktopApp()) return set({ conflictStatus: "clean" })
      if (isPublicEditing(get())) return
      const request = get().startRequest({ name: "conflictCheck" })
      request.set({ conflictStatus: "checking" })
      if (!(await request.pause(conflictCheckDelay))) return
      const userId = currentUserId(get())
      const preview = await request
        .answer(draftTrackingService.getPublishPreview(request.projectId, userId))
        .catch(() => null)
      const found = preview && (preview.conflicts?.length ? "conflict" : "clean")
      request.set({ conflictStatus: found ?? "idle" })
    }

    return {
      markAsUnsaved() {
        const { currentProjectId: projectId, cancelRequest } = get()
        if (!projectId) return
        if (!isPublicEditing(get())) {
          // A count that is on its way may not know of this edit. Whoever leaves before the next one is asked, too.
          cancelRequest("draftCount")
          set(({ draftCount }) => ({ hasUnsavedChanges: true, draftCount: Math.max(1, draftCount) }))
        }
        const now = Date.now()
        if (lastMark.projectId === projectId && now - lastMark.at < sameEdit) return
        lastMark = { projectId, at: now }
        invalidateReasonerSnapshots({ projectId })
        forgetConflicts()
        get().followEdit()
        if (!isPublicEditing(get())) void countLater()
        void checkConflicts()
      },
    }
  },
  effects: [
    {
      reads: model => [model.currentProjectId],
      run({ currentProjectId, markAsUnsaved }, store) {
        const endings = [
          subscribeCommittedChanges(({ projectId, opTypes, isRemote, draft }) => {
            if (projectId !== currentProjectId || opTypes.includes("rollback")) return
            const { followEdit, updateDraftCount, refreshOpenPrCount, cancelRequest } = store.getState()
            // What a reasoner has found is overtaken, whoever made the edit.
            if (isRemote) return showsCopy(store.getState(), draft) ? followEdit() : undefined
            if (!isExchange(opTypes)) return markAsUnsaved()
            // The conflicts that were found, or are being looked for, may be settled.
            cancelRequest("conflictCheck")
            store.setState({ conflictStatus: "idle" })
            followEdit()
            void refreshOpenPrCount()
            if (!isPublicEditing(store.getState())) void updateDraftCount()
          }),
          onPageEvent("ontologyRollback", ({ projectId }) => {
            if (projectId === currentProjectId) markAsUnsaved()
          }),
          onPageEvent("remoteEditReceived", ({ draft }) => {
            // Nobody has looked whether the user's draft goes together with that.
            if (!draft && store.getState().conflictStatus === "clean")
              store.setState({ conflictStatus: "idle" })
          }),
        ]
        return () => {
          for (const end of endings) end()
        }
      },
    },
    {
      reads: model => [model.currentProjectId],
      run({ currentProjectId }, store) {
        // When the window closes, the desktop shell asks about unsaved work in this ontology.
        if (isDesktopApp()) window.__KELVARIN_PROJECT_ID__ = currentProjectId
        if (currentProjectId && hasDraftMarker(currentProjectId)) store.setState({ hasUnsavedChanges: true })
      },
    },
  ],
}

/** Whether "Save" has something to do: edits of the ontology, or source text that it does not know yet. */
export function isUnsaved(model: EditorScreenModel): boolean {
  return model.hasUnsavedChanges || model.hasUnsavedCodeViewChanges
}

/** Other tools leave a marker when they write a draft; an old or unreadable one is removed. */
function hasDraftMarker(projectId: string): boolean {
  const key = userScopedKey(`draft_${projectId}`)
  if (localStore.get(key) === null) return false
  const marker = localStore.getJson(key)
  const isFresh =
    typeof marker === "object" &&
    marker !== null &&
    "timestamp" in marker &&
    Date.now() - Number(marker.timestamp) < markerLife
  if (!isFresh) localStore.remove(key)
  return isFresh
}
