import {
  compareSources,
  mergeSources,
  type SourceComparison,
  type SourceDifference,
} from "../../../../protocol/compareSources.ts"
import { SourceText } from "../../../codeView/SourceText.ts"
import { apiClient } from "../../../core/apiClient.ts"
import { apiErrorText } from "../../../core/apiErrorText.ts"
import { notificationService } from "../../../core/notificationService.ts"
import type { ScreenGroup } from "../screenGroup.ts"
import type { EditorScreenModel } from "../types.ts"

/** An edited text beside the ontology's latest one. */
export interface LatestComparison extends SourceComparison {
  readonly latest: SourceText
  readonly sourceVersion: number
  /** When the latest text was asked for: others may have gone on since. */
  readonly askedAt: number
}

/** Brings the user's edits of the source together with those that others have made meanwhile. */
interface CodeViewMergingGroup {
  readonly operations: {
    compareWithLatest(): Promise<void>
    /** Goes on editing the latest text, with the given differences as the user had them. */
    editMergedSource(comparison: LatestComparison, mine: ReadonlySet<SourceDifference>): void
  }
}

export const codeViewMergingGroup: ScreenGroup<CodeViewMergingGroup> = {
  operations: (set, get) => ({
    async compareWithLatest() {
      const request = get().startRequest({ name: "codeViewComparison" })
      const { codeViewFormat: format, codeViewBase: base } = get()
      try {
        const answer = await request.answer(
          apiClient.request("GET /api/ontology/{pid}/content", {
            copy: request.copy,
            query: { format, forceRefresh: "false" },
            signal: request.signal,
          }),
        )
        const { codeViewContent: mine, codeViewFormat } = get()
        if (!answer || !base || !mine || codeViewFormat !== format) return
        if (!answer.success) throw new Error(answer.error)
        const { content, sourceVersion } = answer
        get().openDialog("compareSources", {
          ...compareSources(base.text, mine.text, content),
          latest: new SourceText(content),
          sourceVersion,
          askedAt: request.startedAt,
        })
      } catch (error) {
        notificationService.error(
          "Comparison Failed",
          apiErrorText(error, "Could not read the latest version. Your edits are kept."),
        )
      }
    },

    editMergedSource(comparison, mine) {
      const { latest, sourceVersion, askedAt } = comparison
      const merged = mergeSources(comparison, difference => mine.has(difference))
      let other: Partial<EditorScreenModel> = {
        codeViewBase: latest,
        codeViewSourceVersion: sourceVersion,
        codeViewStale: get().codeViewChangedAt > askedAt,
      }
      // Whoever takes this back has a text again that does not know what others have done.
      const changeOrigin = () => {
        const { codeViewBase, codeViewSourceVersion, codeViewStale } = get()
        set(other)
        other = { codeViewBase, codeViewSourceVersion, codeViewStale }
      }
      get().handleCodeViewEdit(get().changeWholeSource(merged, changeOrigin))
      changeOrigin()
      set({ hasUnsavedCodeViewChanges: merged !== latest.text, preSaveIssues: [] })
    },
  }),
}
