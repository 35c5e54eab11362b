import { useEffect, useState } from "react"
import { type Toast, ToastStack } from "../../ui/ToastStack.tsx"
import { newOperationId } from "../hostEnvironment.ts"
import { notificationService } from "../notificationService.ts"

const DEFAULT_DURATION = 8000

/** Shows the notices that no screen shows itself. */
export function UnseenToasts() {
  const [toasts, setToasts] = useState<readonly Toast[]>([])
  const dismiss = (id: string) => setToasts(shown => shown.filter(toast => toast.id !== id))

  useEffect(() => {
    const timers = new Set<ReturnType<typeof setTimeout>>()
    const unsubscribe = notificationService.onUnseenToast(({ type, title, message, duration }) => {
      const id = newOperationId()
      // One success takes the place of the one before: a row of quick edits would cover the screen.
      setToasts(shown => [
        ...shown.filter(({ tone }) => type !== "success" || tone !== "success"),
        { id, tone: type, title, message },
      ])
      const timer = setTimeout(() => {
        timers.delete(timer)
        setToasts(shown => shown.filter(toast => toast.id !== id))
      }, duration ?? DEFAULT_DURATION)
      timers.add(timer)
    })
    return () => {
      unsubscribe()
      timers.forEach(clearTimeout)
    }
  }, [])

  return <ToastStack toasts={toasts} onDismiss={dismiss} />
}
