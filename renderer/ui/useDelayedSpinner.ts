import { useEffect, useRef, useState } from "react"

/** Shows work only when it takes a while, and then long enough to be seen, so that nothing flickers. */
export function useDelayedSpinner(isBusy: boolean, { showDelayMs = 150, minVisibleMs = 350 } = {}): boolean {
  const [isVisible, setIsVisible] = useState(false)
  const shownAt = useRef<number | null>(null)
  const latest = useRef(isBusy)
  latest.current = isBusy

  useEffect(() => {
    if (isBusy === isVisible) return
    const sinceShown = shownAt.current === null ? minVisibleMs : performance.now() - shownAt.current
    const delay = isBusy ? showDelayMs : Math.max(0, minVisibleMs - sinceShown)
    const timer = setTimeout(() => {
      // The work may have ended just now, before this timer could be cleared.
      if (latest.current !== isBusy) return
      shownAt.current = isBusy ? performance.now() : null
      setIsVisible(isBusy)
    }, delay)
    return () => clearTimeout(timer)
  }, [isBusy, isVisible, showDelayMs, minVisibleMs])

  return isVisible
}
