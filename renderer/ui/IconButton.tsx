import type { ComponentProps, ReactNode } from "react"
import { classNames } from "./classNames.ts"
import { Tooltip } from "./Tooltip.tsx"

export interface IconButtonProps extends Omit<ComponentProps<"button">, "aria-label" | "title"> {
  /** What the button does: its accessible name, and its tooltip unless there is another. */
  readonly label: string
  readonly tooltip?: string
  readonly icon: ReactNode
  readonly shortcut?: string
  readonly pressed?: boolean
  readonly size?: "small" | "normal"
  readonly danger?: boolean
}

export function IconButton({
  label,
  tooltip = label,
  icon,
  shortcut,
  pressed,
  size = "normal",
  danger = false,
  className,
  type = "button",
  ...rest
}: IconButtonProps) {
  return (
    <Tooltip text={tooltip} shortcut={shortcut}>
      <button
        {...rest}
        type={type}
        aria-label={label}
        aria-pressed={pressed}
        className={classNames(
          "inline-flex shrink-0 items-center justify-center rounded select-none",
          "disabled:opacity-40 disabled:pointer-events-none active:bg-accent-pressed",
          pressed ? "bg-accent-tint text-accent" : "text-muted hover:bg-hover",
          !pressed && (danger ? "hover:text-error" : "hover:text-ink"),
          size === "small" ? "size-5 [&>svg]:icon-beside" : "size-7 [&>svg]:icon-alone",
          // A finger is wider than a pointer, and what deletes is not to be hit by mistake.
          "pointer-coarse:size-8",
          danger && "pointer-coarse:not-first:ml-3",
          className,
        )}
      >
        {icon}
      </button>
    </Tooltip>
  )
}
