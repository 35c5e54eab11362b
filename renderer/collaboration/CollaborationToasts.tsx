import { useEffect, useEffectEvent } from "react"
import type { NoticeTone } from "../ui/Notice.tsx"
import { ToastCard } from "../ui/ToastCard.tsx"

export interface CollaborationToast {
  readonly id: string
  /** Any other type than the four looks like "info". */
  readonly type: string
  readonly message: string
  /** In milliseconds; 5000 when missing or 0. */
  readonly duration?: number | undefined
  /** Whom the notice is about; drawn when both are given. */
  readonly username?: string | undefined
  readonly color?: string | undefined
}

interface CollaborationToastsProps {
  readonly toasts?: readonly CollaborationToast[]
  /** Called when a toast's time is over or the user closes it; its owner takes it off the list. */
  readonly onDismiss: (id: string) => void
}

/** Notices that close by themselves, in a column that its owner places. */
export function CollaborationToasts({ toasts = [], onDismiss }: CollaborationToastsProps) {
  if (toasts.length === 0) return null
  return (
    <div aria-live="polite" className="pointer-events-none flex flex-col gap-2">
      {toasts.map(toast => (
        <TimedToast key={toast.id} toast={toast} onDismiss={onDismiss} />
      ))}
    </div>
  )
}

const tones: Readonly<Record<string, NoticeTone>> = { success: "success", error: "error", warning: "warning" }

function TimedToast({
  toast: { id, type, message, duration, username, color },
  onDismiss,
}: {
  readonly toast: CollaborationToast
  readonly onDismiss: (id: string) => void
}) {
  const dismiss = useEffectEvent(() => onDismiss(id))
  useEffect(() => {
    const timer = setTimeout(() => dismiss(), duration || 5000)
    return () => clearTimeout(timer)
  }, [duration])

  return (
    <ToastCard
      tone={tones[type] ?? "info"}
      onDismiss={() => onDismiss(id)}
      leading={
        username &&
        color && (
          <span
            aria-hidden
            style={{ background: color }}
            className="flex size-5 shrink-0 items-center justify-center rounded-full text-xs font-semibold text-black/75"
          >
            {username.charAt(0).toUpperCase()}
          </span>
        )
      }
    >
      {message}
    </ToastCard>
  )
}
