/*
 * Connects two reasoner dialogs to the store: the settings, which stay open when another ontology
 * is opened, and the explanation of an inconsistency, which closes with its ontology.
 */
import { ReasonerSettingsDialog } from "../../dialogs/ReasonerSettingsDialog.tsx"
import { InconsistencyExplanationModal } from "../../entities/explanations/InconsistencyExplanationModal.tsx"
import { useEditorScreen } from "../model/EditorScreenContext.ts"
import type { ScreenDialog } from "./ScreenDialog.ts"

export const reasonerSettings: ScreenDialog = {
  outlivesOntology: true,
  Dialog({ onClose }) {
    const settings = useEditorScreen(model => ({
      selectedReasoner: model.selectedReasoner,
      isSynced: model.isReasonerSynced,
      onSelectReasoner: model.selectReasoner,
      onToggleSync: model.toggleReasonerSync,
    }))
    return <ReasonerSettingsDialog isOpen {...settings} onClose={onClose} />
  },
}

export const inconsistency: ScreenDialog = {
  Dialog({ onClose }) {
    // Neither data nor an error means that the answer is still awaited, so loading is derived from
    // the two and needs no flag of its own.
    const { data, error } = useEditorScreen(model => model.inconsistencyExplanation)
    const cancelRequest = useEditorScreen(model => model.cancelRequest)
    return (
      <InconsistencyExplanationModal
        isOpen
        loading={!data && !error}
        {...{ data, error }}
        onClose={() => {
          // Closing also gives up the request, so that nobody waits for an explanation no longer
          // wanted.
          cancelRequest("inconsistency")
          onClose()
        }}
      />
    )
  },
}
