import type { ComponentProps, ReactNode } from "react"
import { classNames } from "./classNames.ts"

export const controlLook = classNames(
  "control rounded border border-field-line bg-sunken text-ink",
  "hover:border-muted focus:border-accent focus:outline-1 focus:outline-accent focus:outline-offset-0",
  "aria-invalid:border-error disabled:opacity-50 read-only:text-muted",
)

interface TextInputProps extends ComponentProps<"input"> {
  readonly icon?: ReactNode
  /** Something small at the right end, such as a clear button. */
  readonly trailing?: ReactNode
  /** For IRIs and expressions. */
  readonly mono?: boolean
}

export function TextInput({ icon, trailing, mono, className, type = "text", ...rest }: TextInputProps) {
  const input = (
    <input
      autoComplete="off"
      spellCheck={false}
      {...rest}
      type={type}
      className={classNames(
        controlLook,
        "h-7 px-2",
        mono && "font-mono text-sm",
        icon ? "pl-7" : undefined,
        trailing ? "pr-7" : undefined,
        !icon && !trailing && className,
      )}
    />
  )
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
