import type { ComponentProps, ReactNode } from "react"
import { classNames } from "./classNames.ts"
import { Spinner } from "./Spinner.tsx"

export interface ButtonProps extends ComponentProps<"button"> {
  /** One "primary" button at most in a view; "danger" for what cannot be taken back, "warning" for what hardly can. */
  readonly look?: "primary" | "secondary" | "quiet" | "warning" | "danger"
  readonly size?: "small" | "normal" | "large"
  readonly icon?: ReactNode
  /** Shows a spinner and takes no clicks; the button keeps the focus. */
  readonly busy?: boolean
  /** Takes no clicks for a moment; unlike a disabled button it keeps the focus. */
  readonly "aria-disabled"?: boolean
}

const looks = {
  primary: "bg-accent text-on-accent hover:brightness-110 active:brightness-95 border-transparent",
  secondary: "bg-surface text-ink border-line-strong hover:bg-hover active:bg-accent-pressed",
  quiet:
    "bg-transparent text-muted border-transparent hover:bg-hover hover:text-ink active:bg-accent-pressed",
  warning: "bg-warning text-on-warning hover:brightness-110 active:brightness-95 border-transparent",
  danger: "bg-error text-on-error hover:brightness-110 active:brightness-95 border-transparent",
}

const sizes = {
  small: "h-6 px-2 gap-1 text-sm",
  normal: "h-7 px-3 gap-1.5 text-base",
  large: "h-9 px-4 gap-2 text-base",
}

export function Button({
  look = "secondary",
  size = "normal",
  icon,
  busy = false,
  className,
  children,
  onClick,
  type = "button",
  ...rest
}: ButtonProps) {
  return (
    <button
      {...rest}
      type={type}
      aria-busy={busy || undefined}
      onClick={busy || rest["aria-disabled"] ? undefined : onClick}
      className={classNames(buttonLook(look, size), busy && "cursor-progress", className)}
    >
      {busy ? <Spinner size={13} /> : icon}
      {children}
    </button>
  )
}

/** For a link that stands among buttons. */
export function buttonLook(look: keyof typeof looks, size: keyof typeof sizes): string {
  return classNames(
    "inline-flex shrink-0 items-center justify-center whitespace-nowrap rounded border font-medium select-none",
    "[&>svg]:icon-beside",
    "disabled:opacity-45 disabled:pointer-events-none aria-disabled:opacity-45",
    looks[look],
    sizes[size],
  )
}
