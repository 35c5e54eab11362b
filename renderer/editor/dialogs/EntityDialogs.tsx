import { ChangeIriDialog } from "../../dialogs/ChangeIriDialog.tsx"
import { DeleteClassDialog } from "../../dialogs/DeleteClassDialog.tsx"
import { mutationService } from "../../editing/mutationService.ts"
import { useEditorScreen } from "../model/EditorScreenContext.ts"
import type { ScreenDialog } from "./ScreenDialog.ts"

export const changeIri: ScreenDialog<{ readonly id: string; readonly label: string }> = {
  Dialog({ request: { id, label }, onClose }) {
    const changeEntityIri = useEditorScreen(model => model.changeEntityIri)
    return (
      <ChangeIriDialog
        isOpen
        currentIri={id}
        entityLabel={label}
        onSave={changeEntityIri}
        onClose={onClose}
      />
    )
  },
}

export const deleteClass: ScreenDialog<{ readonly iri: string; readonly label: string }> = {
  Dialog({ request: { iri, label }, onClose }) {
    const { projectId, handleDeleteClasses } = useEditorScreen(model => ({
      projectId: model.currentProjectId,
      handleDeleteClasses: model.handleDeleteClasses,
    }))
    return (
      <DeleteClassDialog
        isOpen
        label={label}
        fetchDescendants={async () =>
          projectId ? mutationService.getDescendants(projectId, iri) : { iris: [], truncated: false }
        }
        onConfirm={(withDescendants, descendants) =>
          void handleDeleteClasses(withDescendants ? [iri, ...descendants] : [iri])
        }
        onClose={onClose}
      />
    )
  },
}
