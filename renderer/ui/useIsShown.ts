import { type RefObject, useInsertionEffect, useRef } from "react"

/**
 * Whether the component still stands: what ends after it was closed has to be told elsewhere, or nowhere. One that is only covered by
 * another page stands.
 */
export function useIsShown(): RefObject<boolean> {
  const isShown = useRef(true)
  // The only kind of effect that does not end when a page is covered.
  useInsertionEffect(() => {
    isShown.current = true
    return () => {
      isShown.current = false
    }
  }, [])
  return isShown
}
