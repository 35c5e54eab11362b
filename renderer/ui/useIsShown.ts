import { type RefObject, useEffect, useRef } from "react"

/** Whether the component still stands: what ends after it was closed has to be told elsewhere, or nowhere. */
export function useIsShown(): RefObject<boolean> {
  const isShown = useRef(true)
  useEffect(() => {
    isShown.current = true
    return () => {
      isShown.current = false
    }
  }, [])
  return isShown
}
