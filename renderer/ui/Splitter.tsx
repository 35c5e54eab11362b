import { type PointerEvent, useRef } from "react"
import { classNames } from "./classNames.ts"

interface SplitterProps {
  /** What the splitter does: its tooltip and accessible name. */
  readonly label: string
  /** The size of the panel before the splitter, or after it with `reversed`. */
  readonly size: number
  readonly min: number
  readonly max: number
  readonly onResize: (size: number) => void
  /** "vertical" stands between columns, "horizontal" between rows. */
  readonly orientation?: "vertical" | "horizontal"
  readonly reversed?: boolean
  readonly className?: string
}

const keyStep = 16

/** The movable line between two panels, by pointer or by arrow keys. */
export function Splitter({
  label,
  size,
  min,
  max,
  onResize,
  orientation = "vertical",
  reversed = false,
  className,
}: SplitterProps) {
  const drag = useRef<{ readonly from: number; readonly size: number } | null>(null)
  const vertical = orientation === "vertical"
  const direction = reversed ? -1 : 1
  const place = (event: PointerEvent) => (vertical ? event.clientX : event.clientY)
  const resize = (wanted: number) => onResize(Math.min(max, Math.max(min, Math.round(wanted))))
  /** Where room is short, the panel after the splitter is smaller than wanted: it moves on from there. */
  const shownSize = (splitter: Element) => {
    const panel = reversed ? splitter.nextElementSibling : null
    return Math.min(size, (vertical ? panel?.clientWidth : panel?.clientHeight) || size)
  }
  const end = () => {
    drag.current = null
  }

  return (
    <div
      role="separator"
      aria-label={label}
      title={label}
      aria-orientation={orientation}
      aria-valuenow={size}
      aria-valuemin={min}
      aria-valuemax={max}
      tabIndex={0}
      onPointerDown={event => {
        if (event.button !== 0) return
        event.preventDefault()
        event.currentTarget.setPointerCapture(event.pointerId)
        drag.current = { from: place(event), size: shownSize(event.currentTarget) }
      }}
      onPointerMove={event => {
        if (drag.current) resize(drag.current.size + direction * (place(event) - drag.current.from))
      }}
      onPointerUp={end}
      onPointerCancel={end}
      onKeyDown={event => {
        const keys = vertical ? ["ArrowLeft", "ArrowRight"] : ["ArrowUp", "ArrowDown"]
        const step = keys.indexOf(event.key)
        if (step < 0) return
        event.preventDefault()
        resize(shownSize(event.currentTarget) + direction * (step === 0 ? -keyStep : keyStep))
      }}
      className={classNames(
        "relative z-10 shrink-0 touch-none bg-line transition-colors hover:bg-accent active:bg-accent",
        "before:absolute before:content-['']",
        vertical
          ? "w-px cursor-col-resize before:inset-y-0 before:-inset-x-1"
          : "h-px cursor-row-resize before:inset-x-0 before:-inset-y-1",
        className,
      )}
    />
  )
}
