import { X } from "lucide-react"
import { classNames } from "./classNames.ts"
import { IconButton } from "./IconButton.tsx"
import { type NoticeTone, noticeIcons, noticeInks } from "./Notice.tsx"

export interface Toast {
  readonly id: string
  readonly tone: NoticeTone
  readonly title?: string
  readonly message: string
}

/** Short-lived notices in the corner, the newest at the bottom. How long they stay is their owner's business. */
export function ToastStack({
  toasts,
  onDismiss,
}: {
  readonly toasts: readonly Toast[]
  readonly onDismiss: (id: string) => void
}) {
  return (
    <div
      aria-live="polite"
      className="pointer-events-none fixed right-4 bottom-4 z-[9500] flex w-80 flex-col gap-2"
    >
      {toasts.map(toast => {
        const Icon = noticeIcons[toast.tone]
        return (
          <div
            key={toast.id}
            role={toast.tone === "error" ? "alert" : "status"}
            className="pointer-events-auto flex items-start gap-2 rounded border border-line-strong bg-raised py-2 pr-1 pl-3 shadow-raised"
          >
            <Icon size={15} aria-hidden className={classNames("mt-0.5 shrink-0", noticeInks[toast.tone])} />
            <div className="max-h-40 min-w-0 flex-1 overflow-y-auto wrap-break-word">
              {toast.title && <div className="font-medium">{toast.title}</div>}
              <div className={toast.title ? "text-muted" : undefined}>{toast.message}</div>
            </div>
            <IconButton
              label="Dismiss"
              size="small"
              icon={<X size={13} />}
              onClick={() => onDismiss(toast.id)}
            />
          </div>
        )
      })}
    </div>
  )
}
