import { announceAppliedMutation } from "../../../core/committedChanges.ts"
import type { ScreenGroup } from "../screenGroup.ts"

/** What writes much of an ontology at once, past the page's own requests. */
type BulkWrite = "projectRestored" | "spreadsheetImport" | "rollback"

interface BulkWriteGroup {
  readonly operations: {
    /** Has the whole screen follow such a write. */
    refreshAfterBulkWrite(reason: BulkWrite): void
  }
}

export const bulkWriteGroup: ScreenGroup<BulkWriteGroup> = {
  operations: (set, get) => ({
    refreshAfterBulkWrite(reason) {
      const { currentProjectId, copy } = get()
      if (!currentProjectId) return
      // The class tree was perhaps read a moment ago, before this write.
      set({ lastClassRefreshAt: 0 })
      announceAppliedMutation(currentProjectId, [{ type: reason }], undefined, copy.isDraft)
    },
  }),
}
