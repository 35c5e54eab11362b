/*
 * Asks the server again and again about the import that the screen waits for, and shows its place
 * in the queue. Once it has left the queue, its processing status decides: two finished answers in
 * a row clear the marks of waiting. The effect starts this anew when the awaited project changes.
 */
import type { ImportStatusRecord } from "../../../../protocol/records.ts"
import { apiClient } from "../../../core/apiClient.ts"
import { fieldIn } from "../../../core/serverAnswers.ts"
import { isReasoningPushConnected } from "../../../editing/reasoning/reasoningJobTopics.ts"
import { humanizeImportMessage } from "../../../files/importMessages.ts"
import type { ScreenGroup } from "../screenGroup.ts"
import type { EditorScreenModel } from "../types.ts"
import { noImport } from "./loadingMarks.ts"
import { fetchProcessingStatus } from "./processingStatus.ts"

interface ImportQueueGroup {
  readonly ofScreen: {
    readonly importStatus: Readonly<Record<string, ImportStatusRecord>>
  }
  readonly operations: {
    /** Follows an import through the server's queue until it is finished or the screen stops waiting for it. */
    followImportQueue(): Promise<void>
  }
}

const poll = 3000
/** While the live connection tells how far the open ontology's import is. */
const toldPoll = 15_000

/** The import that the screen waits for. */
function awaitedImport(model: EditorScreenModel): string | null {
  const isWaiting = model.isProcessingFile || model.isExpectingFileReady || model.isBackgroundLoading
  // A pending import goes before the open ontology, which may be a different one.
  return isWaiting ? (model.pendingImportProjectId ?? model.currentProjectId) : null
}

export const importQueueGroup: ScreenGroup<ImportQueueGroup> = {
  ofScreen: { importStatus: {} },
  operations: (_set, get) => ({
    async followImportQueue() {
      const request = get().startRequest({ name: "importQueue" })
      const projectId = awaitedImport(get())
      if (!projectId) return
      // One answer may come from the import before this one.
      for (let completed = 0; completed < 2; ) {
        // A failed request becomes null and fits neither branch below: the count stays as it is
        // and the loop asks again.
        const position = await apiClient
          .request("GET /api/import-queue/position/{id}", { params: { id: projectId } })
          .catch(() => null)
        if (!request.isCurrent()) return
        if (position?.inQueue) {
          completed = 0
          request.set({
            inImportQueue: true,
            isImportInProgress: true,
            queuePosition: position.position ?? 0,
            totalInQueue: position.totalInQueue ?? 0,
            estimatedWaitTimeMs: position.estimatedWaitMs ?? 0,
            ...(position.message && { loadingStatusMessage: humanizeImportMessage(position.message) }),
          })
        } else if (position?.inQueue === false) {
          request.set({ inImportQueue: false })
          const status = await fetchProcessingStatus(projectId).catch(() => null)
          // Anything but "COMPLETED" starts the count over, a failed request included: finished,
          // failed, finished counts 1, 0, 1.
          completed = fieldIn(status, "status") === "COMPLETED" ? completed + 1 : 0
        }
        const isTold = isReasoningPushConnected() && projectId === get().currentProjectId
        // The second finished answer skips the pause. A pause that ends with false leaves the
        // marks untouched.
        if (completed < 2 && !(await request.pause(isTold ? toldPoll : poll))) return
      }
      // This also clears the marks that `awaitedImport` reads, so it gives null from then on.
      request.set(noImport)
    },
  }),
  effects: [{ reads: model => [awaitedImport(model)], run: model => void model.followImportQueue() }],
}
