/*
 * Hands the phase, triple count and failure reason from the store to a progress dialog that is
 * rendered at all times, so these values decide what it shows.
 */
import { DraftCopyProgressDialog } from "../../collaboration/drafts/DraftCopyProgressDialog.tsx"
import { useEditorScreen, useEditorScreenStore } from "../model/EditorScreenContext.ts"

/** Opens by itself while the user's private copy is made. */
export function DraftCopyProgress() {
  const store = useEditorScreenStore()
  const copy = useEditorScreen(model => ({
    phase: model.draftCopyPhase,
    tripleCount: model.draftCopyTripleCount,
    failureReason: model.draftCopyFailureReason,
  }))
  return <DraftCopyProgressDialog {...copy} onCancel={store.getState().dismissDraftCopyDialog} />
}
