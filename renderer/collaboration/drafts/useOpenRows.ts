import { useState } from "react"

/** Which rows of a list the user has opened. */
export function useOpenRows() {
  const [open, setOpen] = useState<ReadonlySet<string>>(new Set())
  return {
    isOpen: (key: string) => open.has(key),
    toggle(key: string) {
      const next = new Set(open)
      if (!next.delete(key)) next.add(key)
      setOpen(next)
    },
  }
}
