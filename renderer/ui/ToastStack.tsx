import { useRef } from "react"
import type { NoticeTone } from "./Notice.tsx"
import { ToastCard } from "./ToastCard.tsx"
import { useFreePlace } from "./useFreePlace.ts"

export interface Toast {
  readonly id: string
  readonly tone: NoticeTone
  readonly title?: string
  readonly message: string
}

/** Short-lived notices in the corner or beside its buttons, the newest at the bottom. How long they stay is their owner's business. */
export function ToastStack({
  toasts,
  onDismiss,
}: {
  readonly toasts: readonly Toast[]
  readonly onDismiss: (id: string) => void
}) {
  const stack = useRef<HTMLDivElement>(null)
  useFreePlace(stack, "bottom", toasts)
  return (
    <div
      ref={stack}
      aria-live="polite"
      className="pointer-events-none fixed z-[9500] flex w-80 flex-col gap-2"
    >
      {toasts.map(({ id, tone, title, message }) => (
        <ToastCard key={id} tone={tone} title={title} onDismiss={() => onDismiss(id)}>
          {message}
        </ToastCard>
      ))}
    </div>
  )
}
