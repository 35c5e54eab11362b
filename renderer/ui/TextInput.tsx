/*
 * Draws a one-line input, and wraps it in a positioned box only when an icon or a trailing element
 * has to lie over it. Its looks are plain class strings, so other controls such as `TextArea` can
 * wear them too.
 */
import type { ComponentProps, ReactNode } from "react"
import { classNames } from "./classNames.ts"

const everyControl = classNames(
  "control rounded border text-ink focus:border-accent focus:outline-1 focus:outline-accent focus:outline-offset-0",
  "aria-invalid:border-error disabled:opacity-50 read-only:text-muted",
)

/** Fields of forms. */
export const controlLook = `${everyControl} border-field-line bg-sunken hover:border-muted`

/** Search fields, and choices in toolbars. */
export const quietLook = `${everyControl} border-transparent bg-hover hover:border-line-strong`

interface TextInputProps extends ComponentProps<"input"> {
  readonly icon?: ReactNode
  /** Something small at the right end, such as a clear button. */
  readonly trailing?: ReactNode
  /** For IRIs and expressions. */
  readonly mono?: boolean
  /** Not a field of a form. */
  readonly isQuiet?: boolean
}

export function TextInput({
  icon,
  trailing,
  mono,
  isQuiet,
  className,
  type = "text",
  ...rest
}: TextInputProps) {
  // `className` goes to the outermost element: to the input when it stands alone, else to the
  // wrapper, so that a width sizes the whole.
  const input = (
    <input
      autoComplete="off"
      dir={mono ? undefined : "auto"}
      spellCheck={false}
      {...rest}
      type={type}
      className={classNames(
        isQuiet ? quietLook : controlLook,
        "h-7 px-2 text-ellipsis",
        mono && "font-mono text-sm",
        icon ? "pl-7" : undefined,
        trailing ? "pr-7" : undefined,
        !icon && !trailing && className,
      )}
    />
  )
  // React sees two different elements here, so a field that goes from one shape to the other is
  // mounted anew.
  if (!icon && !trailing) return input
  return (
    <div className={classNames("control relative", className)}>
      {icon && (
        <span className="pointer-events-none absolute inset-y-0 left-2 flex items-center text-faint">
          {icon}
        </span>
      )}
      {input}
      {trailing && <span className="absolute inset-y-0 right-1 flex items-center">{trailing}</span>}
    </div>
  )
}
