import { useEffect, useState } from "react"
import { noticeTitles } from "../../protocol/hostMessages.ts"
import { subscribeCommittedChanges } from "../core/committedChanges.ts"
import { newOperationId } from "../core/hostEnvironment.ts"
import { notificationService } from "../core/notificationService.ts"
import { type Toast, ToastStack } from "../ui/ToastStack.tsx"

const defaultDuration = 8000

/** Shows notices in a corner of the page. */
export function PageToasts() {
  const [toasts, setToasts] = useState<readonly Toast[]>([])
  const dismiss = (id: string) => setToasts(shown => shown.filter(toast => toast.id !== id))

  useEffect(() => {
    const timers = new Set<ReturnType<typeof setTimeout>>()
    const unsubscribe = notificationService.onToast(
      ({ type, title, message, duration, during, actions }, isTold) => {
        // A system may keep its notifications to itself: why an edit failed must not go unseen, and one takes the place of the other
        // before long work has ended. Buttons work here only. All else is told in one place.
        if (isTold && (type === "success" || type === "info") && !during && !actions) return
        const id = newOperationId()
        // Otherwise a row of quick edits would cover the screen.
        const isOutdated = (toast: Toast) =>
          toast.tone === type && (type === "success" || type === "info" || toast.message === message)
        setToasts(shown => [
          ...shown.filter(toast => !isOutdated(toast)),
          { id, tone: type, title, message, actions },
        ])
        const end = () => setToasts(shown => shown.filter(toast => toast.id !== id))
        if (during) {
          during.then(end, end)
          return
        }
        const timer = setTimeout(() => {
          timers.delete(timer)
          end()
        }, duration ?? defaultDuration)
        timers.add(timer)
      },
    )
    // What an edit has done is no longer true when it is taken back.
    const unfollow = subscribeCommittedChanges(({ direction, isRemote }) => {
      if (direction !== "UNDO" || isRemote) return
      setToasts(shown => shown.filter(({ title }) => title !== noticeTitles.info))
    })
    return () => {
      unsubscribe()
      unfollow()
      timers.forEach(clearTimeout)
    }
  }, [])

  return <ToastStack toasts={toasts} onDismiss={dismiss} />
}
