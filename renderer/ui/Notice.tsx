/*
 * Shows a message whose tone picks its icon, its ink and how it is announced. The keys of the icon
 * table define the tones, and the ink table is typed by them, so both change together.
 */
import { CircleAlert, CircleCheck, Info, TriangleAlert } from "lucide-react"
import type { ReactNode } from "react"
import { classNames } from "./classNames.ts"

export const noticeIcons = { info: Info, success: CircleCheck, warning: TriangleAlert, error: CircleAlert }

/** What a message means for its reader, wherever it is shown. */
export type NoticeTone = keyof typeof noticeIcons

/**
 * A tone added to the icons without an ink here does not compile.
 */
export const noticeInks: Record<NoticeTone, string> = {
  info: "text-info",
  success: "text-success",
  warning: "text-warning",
  error: "text-error",
}

/** A message in the place it is about; `actions` say what the user can do. */
export function Notice({
  tone = "info",
  title,
  actions,
  className,
  children,
}: {
  readonly tone?: NoticeTone
  readonly title?: ReactNode
  readonly actions?: ReactNode
  readonly className?: string
  readonly children?: ReactNode
}) {
  // The capital letter matters: JSX takes a lower-case name for an HTML tag.
  const Icon = noticeIcons[tone]
  // An error gets the role "alert", which interrupts a screen reader; the other tones wait their
  // turn as "status".
  return (
    <div
      role={tone === "error" ? "alert" : "status"}
      className={classNames(
        "flex items-center gap-2 rounded border border-line bg-sunken px-3 py-2",
        className,
      )}
    >
      <div className="flex min-w-0 flex-1 items-start gap-2">
        <Icon size={15} aria-hidden className={classNames("mt-0.5 shrink-0", noticeInks[tone])} />
        <div className="min-w-0 flex-1 wrap-break-word">
          {title && <div className="font-medium">{title}</div>}
          {children && <div className="text-muted">{children}</div>}
        </div>
      </div>
      {actions && <div className="flex shrink-0 items-center gap-1">{actions}</div>}
    </div>
  )
}
