/*
 * Keeps the dashboard's list of toasts and the single confirmation that can be open. A
 * confirmation is opened by `showConfirm` with an action, or by `showConfirmDialog` as a promise
 * of yes or no, and ends through `confirm` or `cancelConfirm`.
 */
import { useCallback, useRef, useState } from "react"
import type { CollaborationToast } from "../collaboration/CollaborationToasts.tsx"
import type { NoticeTone } from "../ui/Notice.tsx"
import type { ConfirmKind } from "./ConfirmModal.tsx"

export interface ConfirmRequest {
  readonly title: string
  readonly message: string
  readonly confirmText: string
  readonly cancelText?: string
  readonly type: ConfirmKind
  /** The dialog stays until the action has ended. */
  readonly onConfirm: () => void | Promise<void>
}

export type ShowToast = (message: string, type?: NoticeTone) => void
export type ShowConfirm = (request: ConfirmRequest) => void

/** The confirmation on screen, and whether its action runs. */
interface OpenConfirm {
  readonly request: ConfirmRequest
  readonly isRunning: boolean
  /** Told when the user leaves without confirming, or another confirmation takes the place. */
  readonly onRefused?: () => void
}

/** The dashboard's short notices and its one confirmation. */
export function useDashboardNotices() {
  const [toasts, setToasts] = useState<readonly CollaborationToast[]>([])
  const [confirmModal, setConfirmModal] = useState<OpenConfirm | null>(null)
  // The same value as the state, but readable at once: callbacks would otherwise see the
  // confirmation of an earlier render, and two quick presses could both start the action.
  const current = useRef<OpenConfirm | null>(null)

  // Every change goes through here, so that ref and state don't drift apart.
  const show = useCallback((next: OpenConfirm | null) => {
    current.current = next
    setConfirmModal(next)
  }, [])

  const showToast: ShowToast = useCallback((message, type = "info") => {
    // The random part keeps two toasts of the same millisecond apart, as dismissing goes by id.
    const id = `${Date.now()}-${Math.random()}`
    setToasts(shown => [...shown, { id, message, type, duration: 4000 }])
  }, [])

  const dismissToast = useCallback((id: string) => {
    setToasts(shown => shown.filter(toast => toast.id !== id))
  }, [])

  const showConfirm: ShowConfirm = useCallback(
    request => {
      current.current?.onRefused?.()
      show({ request, isRunning: false })
    },
    [show],
  )

  const showConfirmDialog = useCallback(
    (title: string, message: string, confirmText = "OK") =>
      new Promise<boolean>(resolve => {
        // Answers the replaced dialog with false; its caller would otherwise wait forever.
        current.current?.onRefused?.()
        const onConfirm = () => resolve(true)
        show({
          request: { title, message, confirmText, cancelText: "Cancel", type: "warning", onConfirm },
          isRunning: false,
          onRefused: () => resolve(false),
        })
      }),
    [show],
  )

  /** Runs the action once, however often the button is pressed, and then closes its own dialog. */
  const confirm = useCallback(async () => {
    const asked = current.current
    if (!asked || asked.isRunning) return
    const running = { ...asked, isRunning: true }
    show(running)
    try {
      await asked.request.onConfirm()
    } finally {
      // The action may have opened another confirmation meanwhile. Comparing with this very object
      // leaves that one open. It also runs after a failure, which still reaches the caller.
      if (current.current === running) show(null)
    }
  }, [show])

  const cancelConfirm = useCallback(() => {
    // An action under way can't be called back, so its dialog stays.
    if (current.current?.isRunning) return
    current.current?.onRefused?.()
    show(null)
  }, [show])

  return {
    toasts,
    showToast,
    dismissToast,
    confirmModal,
    showConfirm,
    showConfirmDialog,
    confirm,
    cancelConfirm,
  }
}
