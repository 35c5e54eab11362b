/*
 * Draws a full-width button with an arrow; the caller holds the open state and draws the opened
 * content itself, outside the button.
 */
import { ChevronDown, ChevronRight } from "lucide-react"
import type { ReactNode } from "react"
import { classNames } from "../../ui/classNames.ts"

/** A line that opens what is below it. */
export function Disclosure({
  isOpen,
  onToggle,
  isDisabled = false,
  children,
}: {
  readonly isOpen: boolean
  readonly onToggle: () => void
  /** There is nothing below. */
  readonly isDisabled?: boolean
  readonly children: ReactNode
}) {
  // When disabled, the arrow is invisible but keeps its width, so the text still lines up with
  // other rows, and aria-expanded is left out because nothing can expand.
  const Arrow = isOpen ? ChevronDown : ChevronRight
  return (
    <button
      type="button"
      aria-expanded={isDisabled ? undefined : isOpen}
      disabled={isDisabled}
      onClick={onToggle}
      className={classNames(
        "flex min-h-7 w-full min-w-0 items-center gap-1.5 px-2 py-0.5 text-left not-disabled:hover:bg-hover",
      )}
    >
      <Arrow size={13} aria-hidden className={classNames("shrink-0 text-faint", isDisabled && "invisible")} />
      {children}
    </button>
  )
}
