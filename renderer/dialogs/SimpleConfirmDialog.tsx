import type { ReactNode } from "react"
import { Button } from "../ui/Button.tsx"
import { ModalFrame } from "../ui/ModalFrame.tsx"

interface SimpleConfirmDialogProps {
  readonly isOpen: boolean
  readonly onClose: () => void
  readonly onConfirm: () => void
  /** Makes the dialog a question between saving and discarding. */
  readonly onCancel?: () => void
  readonly title: string
  readonly message: ReactNode
  readonly confirmLabel?: string
  readonly cancelLabel?: string
  /** For a confirmation that cannot be taken back. */
  readonly danger?: boolean
}

/** A question with two answers. */
export function SimpleConfirmDialog({
  isOpen,
  onClose,
  onConfirm,
  onCancel,
  title,
  message,
  confirmLabel = onCancel ? "Save" : "Confirm",
  cancelLabel = onCancel ? "Discard" : "Cancel",
  danger = false,
}: SimpleConfirmDialogProps) {
  if (!isOpen) return null
  const answer = (action: (() => void) | undefined) => () => {
    action?.()
    onClose()
  }
  return (
    <ModalFrame
      title={title}
      role="alertdialog"
      width="small"
      hasCross={false}
      onClose={onClose}
      footer={
        <>
          <Button onClick={answer(onCancel)}>{cancelLabel}</Button>
          <Button look={danger ? "danger" : "primary"} onClick={answer(onConfirm)}>
            {confirmLabel}
          </Button>
        </>
      }
    >
      <p className="wrap-break-word whitespace-pre-line text-muted">{message}</p>
    </ModalFrame>
  )
}
