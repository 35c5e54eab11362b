/*
 * Edits the preferences for creating entities by way of a draft in the store. While
 * unsavedEntityPreferences is set, it is shown in place of the saved preferences.
 */
import { useEntityPreferences } from "../../core/entityPreferences.tsx"
import { EntityCreationPreferencesDialog } from "../../dialogs/EntityCreationPreferencesDialog.tsx"
import { useEditorScreen, useEditorScreenStore } from "../model/EditorScreenContext.ts"
import type { ScreenDialog } from "./ScreenDialog.ts"

export const entityPreferences: ScreenDialog = {
  outlivesOntology: true,
  Dialog({ onClose }) {
    const store = useEditorScreenStore()
    const { preferences, updatePreferences } = useEntityPreferences()
    const unsaved = useEditorScreen(model => model.unsavedEntityPreferences)
    return (
      <EntityCreationPreferencesDialog
        isOpen
        preferences={unsaved ?? preferences}
        onChange={changed => store.setState({ unsavedEntityPreferences: changed })}
        onSave={changed => {
          // The comparison is with the saved preferences, not with the draft. If either pattern
          // differs, the current project's id is recorded as patternOntology, or an empty string
          // without a project; otherwise the changed preferences are passed on as they are.
          const { currentProjectId } = store.getState()
          const isOther = changed.iriGenerationPattern !== preferences.iriGenerationPattern
          const isNew = isOther || changed.customPattern !== preferences.customPattern
          updatePreferences(isNew ? { ...changed, patternOntology: currentProjectId ?? "" } : changed)
        }}
        onClose={onClose}
      />
    )
  },
}
