/*
 * Asks three kinds of question: a general one whose words and callbacks come with the request, one
 * before a file is deleted, and one before the user leaves unsaved work. The first two fill in a
 * ready-made confirm dialog, while the last builds its own frame, since it has up to three answers
 * and its text depends on the state of the work. That state comes from the editor's store and from
 * the unfinished-work module; both are subscribed, so the question adapts while it is open.
 */
import { TriangleAlert } from "lucide-react"
import { useRef, useSyncExternalStore } from "react"
import { isDesktopApp } from "../../core/hostEnvironment.ts"
import { SimpleConfirmDialog } from "../../dialogs/SimpleConfirmDialog.tsx"
import { forgetTypedNotes } from "../../entities/typedNotes.ts"
import { Button } from "../../ui/Button.tsx"
import { DialogFrame } from "../../ui/DialogFrame.tsx"
import { isTyped, isUnanswered, watchUnfinishedWork } from "../../ui/unfinishedWork.ts"
import { canSave } from "../model/drafts/leaving.ts"
import { useEditorScreen, useEditorScreenStore } from "../model/EditorScreenContext.ts"
import type { ScreenDialog } from "./ScreenDialog.ts"

interface ConfirmRequest {
  readonly title: string
  readonly message: string
  /** When it returns a promise, the question stays until that succeeds. */
  readonly onConfirm: () => unknown
  readonly onCancel?: () => void
  readonly confirmLabel?: string
  readonly cancelLabel?: string
  /** Undo brings it back, so that Enter may confirm. */
  readonly isUndoable?: boolean
  /** What is confirmed takes nothing away. */
  readonly isHarmless?: boolean
}

/** The one question that handlers ask before they do what cannot be seen coming. */
export const confirm: ScreenDialog<ConfirmRequest> = {
  Dialog({ request, onClose }) {
    // A ref and not state, because onClose has to see the new value at once, without waiting for a
    // render. Closing after a confirmation then skips onCancel, while closing in another way runs
    // it.
    const isConfirmed = useRef(false)
    return (
      <SimpleConfirmDialog
        isOpen
        title={request.title}
        message={request.message}
        confirmLabel={request.confirmLabel ?? "Delete"}
        cancelLabel={request.cancelLabel ?? "Cancel"}
        danger={!request.isHarmless}
        isUndoable={request.isUndoable}
        onConfirm={() => {
          isConfirmed.current = true
          return request.onConfirm()
        }}
        onClose={() => {
          if (!isConfirmed.current) request.onCancel?.()
          onClose()
        }}
      />
    )
  },
}

export const deleteFile: ScreenDialog<{ readonly projectId: string; readonly fileName: string }> = {
  outlivesOntology: true,
  Dialog({ request: { fileName }, onClose }) {
    const deleteProjectFile = useEditorScreen(model => model.deleteProjectFile)
    return (
      <SimpleConfirmDialog
        isOpen
        danger
        title="Delete File"
        message={`Are you sure you want to delete "${fileName}"? This action cannot be undone.`}
        confirmLabel="Delete"
        cancelLabel="Cancel"
        onConfirm={() => void deleteProjectFile()}
        onClose={onClose}
      />
    )
  },
}

export const leave: ScreenDialog<{ readonly onLeave: () => void }> = {
  outlivesOntology: true,
  Dialog({ request: { onLeave }, onClose }) {
    // Unsaved code view changes make the work saveable on every host; without them, only the
    // desktop app can offer a save, and only if canSave agrees. In the browser without such
    // changes isDraftOnly holds, which selects the text about the draft.
    const { saveWork, isSaveable, isDraftOnly } = useEditorScreen(model => ({
      saveWork: model.saveWork,
      isDraftOnly: !isDesktopApp() && !model.hasUnsavedCodeViewChanges,
      isSaveable: model.hasUnsavedCodeViewChanges || (isDesktopApp() && canSave(model)),
    }))
    const store = useEditorScreenStore()
    // Subscribing matters here: when the outstanding edit is answered while the question is open,
    // the text changes and the Save button can appear.
    const isLate = useSyncExternalStore(watchUnfinishedWork, isUnanswered)
    const isLost = useSyncExternalStore(watchUnfinishedWork, () => isTyped(store))
    // The question closes before the save begins, and onLeave runs only if saveWork resolves to a
    // truthy value. After a save that does not succeed, the user stays in the editor.
    const saveAndLeave = async () => {
      onClose()
      if (await saveWork()) onLeave()
    }
    // The texts have a fixed precedence: an unanswered edit comes before typed text, and typed
    // text before the draft. If isLate and isLost both hold, the first text is shown; either of
    // them alone is enough to hide Save.
    return (
      <DialogFrame
        title="Unsaved Changes"
        icon={<TriangleAlert size={16} className="mt-0.5 text-warning" />}
        role="alertdialog"
        width="small"
        hasCross={false}
        closesOnBackdrop={false}
        onClose={onClose}
        footer={
          <>
            <Button onClick={onClose}>Stay</Button>
            <Button
              onClick={() => {
                onClose()
                // Leaving without a save gives up typed notes as well, and does so before onLeave
                // runs. The path through Save has no such step, as its button is hidden while
                // isTyped reports something.
                forgetTypedNotes()
                onLeave()
              }}
            >
              Leave
            </Button>
            {isSaveable && !isLate && !isLost && (
              <Button look="primary" onClick={() => void saveAndLeave()}>
                Save
              </Button>
            )}
          </>
        }
      >
        <p className="text-muted">
          {isLate
            ? "Your last edit has not been answered yet. It may be lost when you leave now."
            : isLost
              ? "What you have typed is not saved. It is lost when you leave."
              : isDraftOnly
                ? "Your changes are kept in your draft. Others see them once they are published."
                : "Your changes are kept, but not yet saved to the file."}
        </p>
      </DialogFrame>
    )
  },
}
