import type { ReactNode } from "react"
import { classNames } from "./classNames.ts"

interface FittingLineProps {
  /** Says the same with fewer words. */
  readonly short: ReactNode
  /** All of it, for the eye. */
  readonly title: string
  /** Gives it a height. */
  readonly className: string
  readonly children: ReactNode
}

/**
 * One line that shows its content where there is room for all, else what is short. The browser finds out: a second line
 * is cut off, and what does not fit begins one, so that the short form gets the first for itself.
 */
export function FittingLine({ short, title, className, children }: FittingLineProps) {
  return (
    <span title={title} className={classNames("flex min-w-0 flex-wrap overflow-hidden", className)}>
      <span aria-hidden className="h-full w-0 grow overflow-hidden">
        {short}
      </span>
      <span className="flex h-full shrink-0 grow-9999">{children}</span>
    </span>
  )
}
