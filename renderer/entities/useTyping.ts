import { type InputEvent, useEffect, useState } from "react"
import { isTextField } from "../editing/textFields.ts"

/** Whether the user types into a field of what is given `handlers`. */
export function useTyping() {
  const [field, setField] = useState<HTMLElement | null>(null)

  useEffect(() => {
    if (!field) return
    // A field that goes with Enter or Escape is never left.
    const observer = new MutationObserver(() => {
      if (!field.isConnected) setField(null)
    })
    observer.observe(document.body, { childList: true, subtree: true })
    return () => observer.disconnect()
  }, [field])

  const handlers = {
    onInput: ({ target }: InputEvent) => {
      if (isTextField(target)) setField(target)
    },
    onBlur: () => setField(null),
  }
  return { isTyping: field !== null, handlers }
}
