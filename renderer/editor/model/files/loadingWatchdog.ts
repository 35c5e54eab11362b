/*
 * Watches over an opening from outside: while the overlay is up for a project's file, it asks the
 * server every three seconds how far the file is. The effect starts a run when the awaited file
 * changes. A run ends the overlay when the server reports an error, knows no such file twice, or
 * has the file ready twice without the overlay having gone, and at the latest when time is up.
 */
import { apiClient } from "../../../core/apiClient.ts"
import { isDesktopApp } from "../../../core/hostEnvironment.ts"
import { failureStatus, fieldIn, textIn } from "../../../core/serverAnswers.ts"
import type { ScreenGroup } from "../screenGroup.ts"
import type { EditorScreenModel } from "../types.ts"
import { isOverlayUp } from "./loadingMarks.ts"
import { isProjectFileId } from "./opening.ts"
import { fetchProcessingStatus } from "./processingStatus.ts"

interface LoadingWatchdogGroup {
  readonly operations: {
    /** Sees to it that the loading overlay of a project's file ends, whatever becomes of the opening. */
    loadingWatchdog(): Promise<void>
  }
}

const poll = 3000

const timedOutHere =
  "Loading timed out. OWLAPI could not open this file in time. Try again or choose another file."
const timedOut = "Loading timed out. The ontology may be too large or the server is busy. Please try again."
const missing =
  "This file could not be found on the server. The upload may not have completed — please try again."
const unreadable = "Failed to load ontology. Please check the file and try again."

/** The file for which the overlay is up. */
function awaitedFile(model: EditorScreenModel): string | null {
  // An id without two hyphens gives null, so such an ontology is not watched.
  return isOverlayUp(model) && model.currentProjectId && isProjectFileId(model.currentProjectId)
    ? model.currentProjectId
    : null
}

export const loadingWatchdogGroup: ScreenGroup<LoadingWatchdogGroup> = {
  operations: (_set, get) => ({
    async loadingWatchdog() {
      // Started before the check, so that a run without an awaited file also takes over the name
      // "watchdog" from the run before.
      const request = get().startRequest({ name: "watchdog" })
      if (!awaitedFile(get())) return
      // An opening that is not stuck ends the overlay itself, with its class tree.
      let isOverdue = false
      // The first call only notes that the file is ready and returns false, which leaves the
      // opening one more poll to show its tree. Ready at 3 s and again at 6 s, the overlay goes at
      // 6 s. Nothing resets the note within a run.
      const open = (loadingStatusMessage: string): boolean => {
        const wasOverdue = isOverdue
        isOverdue = true
        if (!wasOverdue) return false
        request.set({
          readyToBrowse: true,
          loadingStatusMessage,
          isLoadingOntology: false,
          isProcessingFile: false,
          isExpectingFileReady: false,
        })
        return true
      }
      // Set once per run: three minutes on the desktop, ten elsewhere. It is checked after a
      // pause, so the end can come a poll late.
      const deadline = Date.now() + (isDesktopApp() ? 180_000 : 600_000)
      let isMissing = false
      while (await request.pause(poll)) {
        if (Date.now() >= deadline) {
          get().reportLoadFailure(isDesktopApp() ? timedOutHere : timedOut)
          return
        }
        if (isDesktopApp()) {
          const params = { id: request.projectId }
          // A failed cache request counts as not ready, and the processing status is asked
          // instead.
          const cache = await request
            .answer(apiClient.request("GET /api/ontology/cache-status/{id}", { params }))
            .catch(() => null)
          if (cache?.owlapiReady === true) {
            if (open("OWLAPI ready — opening editor…")) return
            continue
          }
        }
        try {
          const answer = await request.answer(fetchProcessingStatus(request.projectId))
          isMissing = false
          const status = fieldIn(answer, "status")
          if (status === "ERROR") return get().reportLoadFailure(textIn(answer, "error") ?? unreadable)
          if (status === "COMPLETED" && open("Ready to browse — class tree and annotations available")) return
        } catch (error) {
          // Right after the choice of a file the server may not know of it yet.
          if (failureStatus(error) !== 404) continue
          // Any status answer clears the mark, but other failures do not: 404, 500, 404 is
          // reported as missing.
          if (isMissing) return get().reportLoadFailure(missing)
          isMissing = true
        }
      }
    },
  }),
  effects: [{ reads: model => [awaitedFile(model)], run: model => void model.loadingWatchdog() }],
}
