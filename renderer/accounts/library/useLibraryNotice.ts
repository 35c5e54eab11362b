import { useCallback, useEffect, useState } from "react"

export type ShowLibraryNotice = (text: string, kind: "success" | "error") => void

interface LibraryNotice {
  readonly text: string
  readonly kind: "success" | "error"
}

const duration = 3000

/** The library's one notice at a time; a new one takes the place of the last. */
export function useLibraryNotice() {
  const [notice, setNotice] = useState<LibraryNotice | null>(null)
  useEffect(() => {
    if (!notice) return
    const timer = setTimeout(() => setNotice(null), duration)
    return () => clearTimeout(timer)
  }, [notice])
  const showLibraryNotice: ShowLibraryNotice = useCallback((text, kind) => setNotice({ text, kind }), [])
  return { notice, showLibraryNotice, closeNotice: useCallback(() => setNotice(null), []) }
}
