/*
 * Draws a short statement in the colour of its tone, with an optional icon beside it; the error
 * tone also makes it an alert, which screen readers announce.
 */
import type { ReactNode } from "react"
import { classNames } from "../../ui/classNames.ts"

/**
 * The keys are also the allowed values of tone, so a new entry here widens that type.
 */
const inks = { muted: "text-muted", success: "text-success", warning: "text-warning", error: "text-error" }

/** How something stands, with its sign. */
export function Mark({
  tone = "muted",
  icon,
  children,
}: {
  readonly tone?: keyof typeof inks
  readonly icon?: ReactNode
  readonly children: ReactNode
}) {
  return (
    <p
      role={tone === "error" ? "alert" : undefined}
      className={classNames(
        "flex min-w-0 items-start gap-1.5 [&>svg]:mt-[3px] [&>svg]:icon-beside [&>svg]:shrink-0",
        inks[tone],
      )}
    >
      {icon}
      <span className="min-w-0 wrap-anywhere">{children}</span>
    </p>
  )
}
