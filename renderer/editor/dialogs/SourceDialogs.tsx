/*
 * Deals with source text that could not be saved. One dialog tells a failure from a conflict and
 * offers to retry, reload or compare; the other shows the comparison and hands the merged choice
 * back to the store. The texts depend on whether the open copy is a draft.
 */
import {
  CompareSourcesDialog,
  type ComparisonWords,
  ofEditors,
} from "../../codeView/CompareSourcesDialog.tsx"
import { SaveFailedDialog } from "../../codeView/SaveFailedDialog.tsx"
import type { LatestComparison } from "../model/codeView/codeViewMerging.ts"
import { useEditorScreen } from "../model/EditorScreenContext.ts"
import type { ScreenDialog } from "./ScreenDialog.ts"

interface SourceNotSaved {
  /** Null when others have changed the ontology meanwhile. */
  readonly error: string | null
  /**
   * Called after the dialog has closed.
   */
  readonly onRetry: () => void
}

export const sourceNotSaved: ScreenDialog<SourceNotSaved> = {
  Dialog({ request: { error, onRetry }, onClose }) {
    // Here fetch is the store's function for the code view and hides the browser's own.
    const { format, compare, replace, fetch } = useEditorScreen(model => ({
      format: model.codeViewFormat,
      compare: model.compareWithLatest,
      replace: model.replaceSourceSafely,
      fetch: model.fetchCodeViewContent,
    }))
    // Builds a handler that closes first and acts second, so whatever the action opens appears
    // without this dialog in the way.
    const then = (run: () => void) => () => {
      onClose()
      run()
    }
    // A null error is the conflict, any string a failure, even an empty one. Reloading passes its
    // fetch to replaceSourceSafely as a callback instead of running it at once.
    return (
      <SaveFailedDialog
        error={error ?? ""}
        isConflict={error === null}
        onClose={onClose}
        onRetry={then(onRetry)}
        onReload={then(() => replace(() => void fetch(format, true)))}
        onCompare={then(() => void compare())}
      />
    )
  },
}

export const compareSources: ScreenDialog<LatestComparison> = {
  Dialog({ request, onClose }) {
    // Only the draft flag is read from the copy, to choose the wording.
    const { editMerged, isDraft } = useEditorScreen(model => ({
      editMerged: model.editMergedSource,
      isDraft: model.copy.isDraft,
    }))
    return (
      <CompareSourcesDialog
        comparison={request}
        words={isDraft ? ofDraft : ofEditors}
        onClose={onClose}
        onApply={mine => {
          // The request is the very comparison on show, so the choices are merged with the state
          // they were made on.
          editMerged(request, mine)
          onClose()
        }}
      />
    )
  },
}

/** Nobody else edits a draft: its user has, in another place. */
const ofDraft: ComparisonWords = {
  ...ofEditors,
  title: "Compare with Your Draft",
  subtitle:
    "This text and your draft were changed in different places. Both are kept unless you choose otherwise.",
  conflict: "changed in this text and in the draft",
  authors: { me: "Changed in this text", others: "Changed in the draft", both: "Changed in both" },
  mine: "This text",
  latest: "Your draft",
}
