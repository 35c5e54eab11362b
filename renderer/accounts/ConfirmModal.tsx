/*
 * Asks the user to confirm or cancel an action, in a small alert dialog. It holds no state: the
 * caller's `isOpen` decides whether anything is drawn, and both buttons only call back. The `type`
 * picks the icon and the look of the confirming button, and `isBusy` reaches both buttons while
 * the action runs.
 */
import { Info, TriangleAlert } from "lucide-react"
import { Button } from "../ui/Button.tsx"
import { DialogFrame } from "../ui/DialogFrame.tsx"

export type ConfirmKind = "danger" | "warning" | "info"

interface ConfirmModalProps {
  readonly isOpen: boolean
  readonly title: string
  readonly message: string
  readonly onConfirm: () => void
  readonly onCancel: () => void
  readonly confirmText?: string
  readonly cancelText?: string | undefined
  /** Any other text looks like "warning". */
  readonly type?: string
  /** The confirmed action runs. */
  readonly isBusy?: boolean
}

/**
 * The keys double as the list of known kinds, since `isKind` looks them up here.
 */
const looks = {
  danger: { icon: <TriangleAlert size={18} className="text-error" />, button: "danger" },
  warning: { icon: <TriangleAlert size={18} className="text-warning" />, button: "warning" },
  info: { icon: <Info size={18} className="text-info" />, button: "primary" },
} as const

/**
 * Own keys only: with `in`, a text such as "toString" would pass and give a look without an icon.
 */
function isKind(type: string): type is ConfirmKind {
  return Object.hasOwn(looks, type)
}

/** The dashboard's confirmation; whoever opened it closes it. */
export function ConfirmModal({
  isOpen,
  title,
  message,
  onConfirm,
  onCancel,
  confirmText = "Confirm",
  cancelText = "Cancel",
  type = "warning",
  isBusy = false,
}: ConfirmModalProps) {
  if (!isOpen) return null
  // "delete", for example, is no key of `looks` and falls back to "warning".
  const look = looks[isKind(type) ? type : "warning"]
  return (
    <DialogFrame
      title={title}
      icon={look.icon}
      role="alertdialog"
      width="small"
      onClose={onCancel}
      footer={
        <>
          <Button onClick={onCancel} disabled={isBusy}>
            {cancelText}
          </Button>
          <Button look={look.button} busy={isBusy} onClick={onConfirm}>
            {confirmText}
          </Button>
        </>
      }
    >
      <p className="wrap-break-word text-muted">{message}</p>
    </DialogFrame>
  )
}
