import { useEffect, useRef } from "react"

/** Lets Escape close something small (a tooltip, a menu) without the key reaching the dialog below it. */
export function useDismissedByEscape(open: boolean, dismiss: () => void) {
  const latest = useRef(dismiss)
  latest.current = dismiss
  useEffect(() => {
    if (!open) return
    const onKeyDown = (event: KeyboardEvent) => {
      if (event.key !== "Escape") return
      event.stopPropagation()
      latest.current()
    }
    window.addEventListener("keydown", onKeyDown, true)
    return () => window.removeEventListener("keydown", onKeyDown, true)
  }, [open])
}
