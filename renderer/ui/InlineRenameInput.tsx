import { useLayoutEffect, useRef, useState } from "react"
import { classNames } from "./classNames.ts"
import { selectFileStem } from "./selectFileStem.ts"

interface InlineRenameInputProps {
  readonly initialValue: string
  /** What is being typed, for screen readers. */
  readonly label?: string
  /** The text is a file's name, whose ending should stay. */
  readonly isFileName?: boolean
  readonly onConfirm: (text: string) => void
  readonly onCancel: () => void
  readonly className?: string
}

/** Renames a row in place: Enter or leaving the field confirms a new text, Escape gives up. */
export function InlineRenameInput({
  initialValue,
  label = "New label",
  isFileName = false,
  onConfirm,
  onCancel,
  className,
}: InlineRenameInputProps) {
  const [text, setText] = useState(initialValue)
  const field = useRef<HTMLInputElement>(null)
  // The field vanishes after Enter and Escape and loses the focus: only the first outcome counts.
  const isSettled = useRef(false)
  const [focusBefore] = useState(() => document.activeElement)

  useLayoutEffect(() => {
    if (!field.current) return
    if (isFileName) selectFileStem(field.current)
    else field.current.select()
  }, [isFileName])

  const settle = (confirmed: boolean) => {
    if (isSettled.current) return
    isSettled.current = true
    const trimmed = text.trim()
    if (confirmed && trimmed && text !== initialValue) onConfirm(trimmed)
    else onCancel()
  }

  return (
    <input
      ref={field}
      // biome-ignore lint/a11y/noAutofocus: the user just asked to type here
      autoFocus
      aria-label={label}
      value={text}
      spellCheck={false}
      dir="auto"
      onChange={event => setText(event.target.value)}
      onClick={event => event.stopPropagation()}
      onDoubleClick={event => event.stopPropagation()}
      onBlur={() => settle(true)}
      onKeyDown={event => {
        event.stopPropagation()
        if (event.key !== "Enter" && event.key !== "Escape") return
        event.nativeEvent.stopImmediatePropagation()
        event.preventDefault()
        settle(event.key === "Enter")
        if (focusBefore instanceof HTMLElement) focusBefore.focus()
      }}
      className={classNames(
        "h-5 min-w-0 flex-1 rounded-sm border border-accent bg-sunken px-1 outline-none",
        className,
      )}
    />
  )
}
