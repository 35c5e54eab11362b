import type { ReactNode } from "react"
import { useSubmission } from "../editing/useSubmission.ts"
import { Button } from "../ui/Button.tsx"
import { DialogFrame } from "../ui/DialogFrame.tsx"
import { Notice } from "../ui/Notice.tsx"
import { whileOpen } from "../ui/whileOpen.tsx"

interface SimpleConfirmDialogProps {
  readonly onClose: () => void
  /** When it returns a promise, the dialog stays until that succeeds. */
  readonly onConfirm: () => unknown
  /** Makes the dialog a question between saving and discarding. */
  readonly onCancel?: () => void
  readonly title: string
  readonly message: ReactNode
  readonly confirmLabel?: string
  readonly cancelLabel?: string
  /** For a confirmation that cannot be taken back. */
  readonly danger?: boolean
  /** Enter confirms at once: for what undo brings back. */
  readonly isUndoable?: boolean | undefined
}

/** A question with two answers. */
export const SimpleConfirmDialog = whileOpen(OpenDialog)

function OpenDialog({
  onClose,
  onConfirm,
  onCancel,
  title,
  message,
  confirmLabel = onCancel ? "Save" : "Confirm",
  cancelLabel = onCancel ? "Discard" : "Cancel",
  danger = false,
  isUndoable = false,
}: SimpleConfirmDialogProps) {
  const { isRunning, failure, lateAnswer, submit } = useSubmission(onClose)
  return (
    <DialogFrame
      title={title}
      role="alertdialog"
      lateAnswer={lateAnswer}
      width="small"
      hasCross={false}
      onClose={onClose}
      footer={
        <>
          <Button
            onClick={() => {
              onCancel?.()
              onClose()
            }}
          >
            {cancelLabel}
          </Button>
          <Button
            autoFocus={isUndoable}
            look={danger ? "danger" : "primary"}
            busy={isRunning}
            onClick={() => submit(onConfirm)}
          >
            {confirmLabel}
          </Button>
        </>
      }
    >
      <p className="wrap-break-word whitespace-pre-line text-muted">{message}</p>
      {failure && <Notice tone="error">{failure}</Notice>}
    </DialogFrame>
  )
}
