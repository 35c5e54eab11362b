import { announceAppliedMutation } from "../../../core/committedChanges.ts"
import { isDraftRequestMode } from "../../../core/draftRequests.ts"
import type { ScreenGroup } from "../screenGroup.ts"

/** What writes much of an ontology at once, past the typed edits. */
export type BulkWrite =
  "codeViewSave" | "codeAssistantApply" | "projectRestored" | "spreadsheetImport" | "rollback"

export interface BulkWriteGroup {
  readonly operations: {
    /** Has the whole screen follow such a write. */
    refreshAfterBulkWrite(reason: BulkWrite, changeSetId?: string): void
  }
}

export const bulkWriteGroup: ScreenGroup<BulkWriteGroup> = {
  operations: (set, get) => ({
    refreshAfterBulkWrite(reason, changeSetId) {
      const { currentProjectId } = get()
      if (!currentProjectId) return
      // The class tree was perhaps read a moment ago, before this write.
      set({ lastClassRefreshAt: 0 })
      announceAppliedMutation(currentProjectId, [{ type: reason }], changeSetId, isDraftRequestMode())
    },
  }),
}
