import { TriangleAlert } from "lucide-react"
import { useRef } from "react"
import { SimpleConfirmDialog } from "../../dialogs/SimpleConfirmDialog.tsx"
import { Button } from "../../ui/Button.tsx"
import { ModalFrame } from "../../ui/ModalFrame.tsx"
import { useEditorScreen, useEditorScreenStore } from "../model/EditorScreenContext.ts"

/** The one question that handlers ask before they do what cannot be seen coming. */
export function Confirmation() {
  const store = useEditorScreenStore()
  const request = useEditorScreen(model => model.confirmDialog)
  const isConfirmed = useRef(false)
  return (
    <SimpleConfirmDialog
      isOpen
      title={request.title}
      message={request.message}
      confirmLabel={request.confirmLabel ?? "Delete"}
      cancelLabel={request.cancelLabel ?? "Cancel"}
      danger={!request.isHarmless}
      onConfirm={() => {
        isConfirmed.current = true
        request.onConfirm?.()
      }}
      onClose={() => {
        if (!isConfirmed.current) request.onCancel?.()
        // What was confirmed may ask the next question.
        if (store.getState().confirmDialog === request) {
          store.setState({ confirmDialog: { ...request, isOpen: false } })
        }
      }}
    />
  )
}

export function DeleteFile() {
  const store = useEditorScreenStore()
  const { fileName } = useEditorScreen(model => model.deleteFileConfirm)
  return (
    <SimpleConfirmDialog
      isOpen
      danger
      title="Delete File"
      message={`Are you sure you want to delete "${fileName}"? This action cannot be undone.`}
      confirmLabel="Delete"
      cancelLabel="Cancel"
      onConfirm={() => void store.getState().deleteProjectFile()}
      onClose={() => store.setState({ deleteFileConfirm: { isOpen: false, projectId: "", fileName: "" } })}
    />
  )
}

export function LeaveQuestion() {
  const store = useEditorScreenStore()
  const { onLeave } = useEditorScreen(model => model.leaveDialog)
  const stay = () => store.setState({ leaveDialog: { isOpen: false } })
  return (
    <ModalFrame
      title="Unsaved Changes"
      icon={<TriangleAlert size={16} className="mt-0.5 text-warning" />}
      role="alertdialog"
      width="small"
      hasCross={false}
      closesOnBackdrop={false}
      onClose={stay}
      footer={
        <>
          <Button onClick={stay}>Stay</Button>
          <Button look="warning" onClick={onLeave}>
            Leave
          </Button>
        </>
      }
    >
      <p className="text-muted">
        You have unsaved changes. Are you sure you want to leave? Your changes will be lost.
      </p>
    </ModalFrame>
  )
}
