/*
 * Draws a short label in a small tinted box, whose tone picks the text and background classes from
 * one table.
 */
import type { ReactNode } from "react"
import { classNames } from "./classNames.ts"

export type Tone = "neutral" | "accent" | "success" | "warning" | "error" | "info"

/**
 * Being a `Record` over `Tone`, the table does not compile until a new tone has its entry.
 */
const tones: Record<Tone, string> = {
  neutral: "text-muted bg-hover",
  accent: "text-accent bg-accent-tint",
  success: "text-success bg-success/12",
  warning: "text-warning bg-warning/12",
  error: "text-error bg-error/12",
  info: "text-info bg-info/12",
}

export function Badge({
  tone = "neutral",
  isOutlined = false,
  title,
  className,
  children,
}: {
  readonly tone?: Tone
  /** On a row that has the tint itself. */
  readonly isOutlined?: boolean
  readonly title?: string | undefined
  readonly className?: string
  readonly children: ReactNode
}) {
  // `bg-transparent!` is marked important to win over the tone's background: "error" with
  // `isOutlined` keeps the red text and gets a border of that colour, without the tint.
  return (
    <span
      title={title}
      className={classNames(
        "inline-flex h-[18px] [&>svg]:icon-beside shrink-0 items-center gap-1 rounded-sm px-1.5 text-xs font-medium whitespace-nowrap tabular-nums",
        tones[tone],
        isOutlined && "border border-current bg-transparent!",
        className,
      )}
    >
      {children}
    </span>
  )
}
