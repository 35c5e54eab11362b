import { useEffect, useState } from "react"

/** Turns true only once the flag has held for a moment, so that quick work does not flash on the screen. */
export function useLasting(flag: boolean, delay = 250): boolean {
  const [lasts, setLasts] = useState(false)
  useEffect(() => {
    if (!flag) return
    const timer = setTimeout(() => setLasts(true), delay)
    return () => {
      clearTimeout(timer)
      setLasts(false)
    }
  }, [flag, delay])
  return flag && lasts
}
