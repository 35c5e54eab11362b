import { cloneElement, type ReactElement, type ReactNode, useEffect, useId, useRef, useState } from "react"
import { createPortal } from "react-dom"
import { placeBeside } from "./placeBeside.ts"

interface TooltipProps {
  readonly text: ReactNode
  readonly shortcut?: string | undefined
  /** One element that takes the pointer and the focus. */
  readonly children: ReactElement<Record<string, unknown>>
}

const delayMs = 450

/**
 * A dialog that closes gives the focus back, and uncovers what the pointer still rests on: what is there was just used,
 * and its name would only lie over its neighbours.
 */
const lastInput = { movesFocus: false, pressedAt: "" }
window.addEventListener(
  "keydown",
  ({ key }) => {
    lastInput.movesFocus = key === "Tab" || key.startsWith("Arrow")
  },
  true,
)
window.addEventListener(
  "pointerdown",
  event => {
    lastInput.pressedAt = placeOf(event)
  },
  true,
)

interface Pointed {
  readonly clientX: number
  readonly clientY: number
}

function placeOf({ clientX, clientY }: Pointed): string {
  return `${clientX} ${clientY}`
}

/** Names its child after a short rest of the pointer, or at once when the keyboard reaches it. */
export function Tooltip({ text, shortcut, children }: TooltipProps) {
  const id = useId()
  const timer = useRef<ReturnType<typeof setTimeout>>(undefined)
  const [anchor, setAnchor] = useState<DOMRect | null>(null)
  const hide = () => {
    clearTimeout(timer.current)
    setAnchor(null)
  }
  useEffect(() => {
    if (!anchor) return
    // Whoever types looks elsewhere, perhaps at what the tooltip covers.
    const onKeyDown = () => setAnchor(null)
    window.addEventListener("keydown", onKeyDown, true)
    return () => window.removeEventListener("keydown", onKeyDown, true)
  }, [anchor])
  if (!text) return children

  const show = (element: Element, delay: number) => {
    clearTimeout(timer.current)
    if (isOnlyTouched()) return
    timer.current = setTimeout(() => {
      if (element.isConnected) setAnchor(element.getBoundingClientRect())
    }, delay)
  }
  const also = (name: string, run: (event: Pointed & { currentTarget: Element }) => void) => ({
    [name]: (event: Pointed & { currentTarget: Element }) => {
      const own = children.props[name]
      if (typeof own === "function") own(event)
      run(event)
    },
  })

  return (
    <>
      {cloneElement(children, {
        // What its own place says about it is worth more than its name once more.
        ...(anchor && { "aria-describedby": children.props["aria-describedby"] ?? id }),
        ...also(
          "onPointerEnter",
          event => placeOf(event) !== lastInput.pressedAt && show(event.currentTarget, delayMs),
        ),
        ...also("onPointerLeave", hide),
        ...also("onPointerDown", hide),
        ...also(
          "onFocus",
          event =>
            event.currentTarget.matches(":focus-visible") &&
            lastInput.movesFocus &&
            show(event.currentTarget, 0),
        ),
        ...also("onBlur", hide),
      })}
      {anchor &&
        createPortal(
          <div
            id={id}
            role="tooltip"
            ref={element => placeBeside(element, anchor)}
            className="pointer-events-none fixed z-[9000] max-w-80 rounded border border-line-strong bg-raised px-2 py-1 text-sm text-ink shadow-raised"
          >
            {text}
            {shortcut && <span className="ml-2 text-faint">{shortcut}</span>}
          </div>,
          document.body,
        )}
    </>
  )
}

/** What was tapped there counts as hovered and focused until the next tap: its name would lie over its neighbours. */
function isOnlyTouched(): boolean {
  return window.matchMedia?.("(any-hover: none)").matches ?? false
}
