/*
 * Draws one notice as a card, with icon and ink looked up by its tone. It holds no state and no
 * timer: its button only calls `onDismiss`, and the owner has to take the card away.
 */
import { X } from "lucide-react"
import type { ReactNode } from "react"
import { classNames } from "./classNames.ts"
import { IconButton } from "./IconButton.tsx"
import { type NoticeTone, noticeIcons, noticeInks } from "./Notice.tsx"

/** One short-lived notice. */
export function ToastCard({
  tone,
  title,
  leading,
  onDismiss,
  children,
}: {
  readonly tone: NoticeTone
  readonly title?: string | undefined
  /** Something before the icon, such as whom the notice is about. */
  readonly leading?: ReactNode
  readonly onDismiss: () => void
  readonly children: ReactNode
}) {
  const Icon = noticeIcons[tone]
  // Screen readers announce an alert at once but let a status wait. `pointer-events-auto` undoes
  // the `pointer-events-none` of `ToastStack`, without which clicks would pass through the card.
  return (
    <div
      role={tone === "error" ? "alert" : "status"}
      data-takes-clicks
      className="pointer-events-auto flex items-start gap-2 rounded border border-line-strong bg-raised py-2 pr-1 pl-3 shadow-raised"
    >
      {leading}
      <Icon size={15} aria-hidden className={classNames("mt-0.5 shrink-0", noticeInks[tone])} />
      <div className="max-h-40 min-w-0 flex-1 overflow-y-auto wrap-break-word">
        {title && <div className="font-medium">{title}</div>}
        <div className={title ? "text-muted" : undefined}>{children}</div>
      </div>
      <IconButton label="Dismiss" size="small" icon={<X size={13} />} onClick={onDismiss} />
    </div>
  )
}
