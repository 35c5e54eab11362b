/*
 * Draws a multi-line field in the shared control look, where Enter can confirm rather than break
 * the line.
 */
import type { ComponentProps } from "react"
import { classNames } from "./classNames.ts"
import { controlLook } from "./TextInput.tsx"

export function TextArea({
  mono,
  className,
  rows = 4,
  onConfirm,
  ...rest
}: ComponentProps<"textarea"> & {
  readonly mono?: boolean
  /** For texts that mostly have one line: Enter confirms, Shift+Enter begins a new line. */
  readonly onConfirm?: (field: HTMLTextAreaElement) => void
}) {
  // A caller's `spellCheck`, `dir` or `onKeyDown` replaces the one set here, since `rest` is
  // spread after them.
  return (
    <textarea
      spellCheck={!mono}
      dir={mono ? undefined : "auto"}
      onKeyDown={event => {
        if (!onConfirm || event.key !== "Enter" || event.shiftKey) return
        // Otherwise the browser would also put a line break into the text.
        event.preventDefault()
        onConfirm(event.currentTarget)
      }}
      {...rest}
      rows={rows}
      className={classNames(controlLook, "resize-y px-2 py-1", mono && "font-mono text-sm", className)}
    />
  )
}
