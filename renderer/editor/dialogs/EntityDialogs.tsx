import { ChangeIriDialog } from "../../dialogs/ChangeIriDialog.tsx"
import { DeleteClassDialog } from "../../dialogs/DeleteClassDialog.tsx"
import { mutationService } from "../../editing/mutationService.ts"
import { useEditorScreen, useEditorScreenStore } from "../model/EditorScreenContext.ts"

export function ChangeIri() {
  const store = useEditorScreenStore()
  const target = useEditorScreen(model => model.changeIriTarget)
  return (
    <ChangeIriDialog
      isOpen
      currentIri={target?.id ?? ""}
      entityLabel={target?.label}
      onSave={store.getState().changeEntityIri}
      onClose={() => store.setState({ changeIriDialogOpen: false, changeIriTarget: null })}
    />
  )
}

export function DeleteClass() {
  const store = useEditorScreenStore()
  const { iri, label } = useEditorScreen(model => model.deleteClassDialog)
  return (
    <DeleteClassDialog
      isOpen
      label={label}
      fetchDescendants={async () => {
        const { currentProjectId } = store.getState()
        return currentProjectId
          ? mutationService.getDescendants(currentProjectId, iri)
          : { iris: [], truncated: false }
      }}
      onConfirm={(withDescendants, descendants) =>
        void store.getState().handleDeleteClasses(withDescendants ? [iri, ...descendants] : [iri])
      }
      onClose={() => store.setState({ deleteClassDialog: { isOpen: false, iri: "", label: "" } })}
    />
  )
}
