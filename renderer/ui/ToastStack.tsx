import { useRef } from "react"
import { ErrorBoundary } from "./ErrorBoundary.tsx"
import type { NoticeTone } from "./Notice.tsx"
import { TextButton } from "./TextButton.tsx"
import { ToastCard } from "./ToastCard.tsx"
import { useFreePlace } from "./useFreePlace.ts"

export interface Toast {
  readonly id: string
  readonly tone: NoticeTone
  readonly title?: string
  readonly message: string
  readonly actions?: readonly { readonly label: string; readonly run: () => void }[] | undefined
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
      className="pointer-events-none fixed z-[9500] flex w-80 flex-col gap-2 max-lg:w-max max-lg:max-w-80"
    >
      {toasts.map(({ id, tone, title, message, actions = [] }) => (
        // A notice that cannot be drawn takes nothing else with it.
        <ErrorBoundary key={id} onFailure={() => onDismiss(id)}>
          <ToastCard tone={tone} title={title} onDismiss={() => onDismiss(id)}>
            {message}
            {actions.map(({ label, run }) => (
              <TextButton
                key={label}
                className="block"
                onClick={() => {
                  onDismiss(id)
                  run()
                }}
              >
                {label}
              </TextButton>
            ))}
          </ToastCard>
        </ErrorBoundary>
      ))}
    </div>
  )
}
