import { Check } from "lucide-react"
import type { ComponentProps, ReactNode } from "react"
import { createPortal } from "react-dom"
import { classNames } from "./classNames.ts"
import { placeBeside } from "./placeBeside.ts"

export interface MenuSurfaceProps extends ComponentProps<"div"> {
  /** Where the menu belongs: an element's box, or the pointer's place. Without it the parent places it. */
  readonly anchor?: DOMRect | { readonly x: number; readonly y: number } | undefined
  /** Which edge of the anchor the menu keeps to. */
  readonly align?: "start" | "end" | undefined
}

/** The panel of a menu. When it opens, closes and moves the focus is its owner's business. */
export function MenuSurface({ anchor, align = "start", className, ...rest }: MenuSurfaceProps) {
  const surface = (
    <div
      role="menu"
      {...rest}
      ref={element => {
        if (anchor) placeBeside(element, toBox(anchor), align)
      }}
      className={classNames(
        "min-w-44 rounded border border-line-strong bg-raised p-1 shadow-raised",
        anchor ? "fixed z-[8000] max-h-[80vh] overflow-y-auto" : "absolute z-50",
        className,
      )}
    />
  )
  return anchor ? createPortal(surface, document.body) : surface
}

function toBox(anchor: DOMRect | { readonly x: number; readonly y: number }): DOMRect {
  return "bottom" in anchor ? anchor : new DOMRect(anchor.x, anchor.y - 6, 0, 0)
}

interface MenuItemProps extends ComponentProps<"button"> {
  readonly icon?: ReactNode
  readonly shortcut?: string | undefined
  readonly checked?: boolean
  readonly danger?: boolean
}

export function MenuItem({ icon, shortcut, checked, danger, className, children, ...rest }: MenuItemProps) {
  return (
    <button
      type="button"
      role={checked === undefined ? "menuitem" : "menuitemcheckbox"}
      aria-checked={checked}
      {...rest}
      className={classNames(
        "flex h-6 w-full items-center gap-2 rounded-sm px-2 text-left whitespace-nowrap select-none",
        // A disabled entry still shows why in its title.
        "focus-visible:bg-accent-hover enabled:hover:bg-accent-hover disabled:opacity-45",
        danger && "text-error",
        className,
      )}
    >
      <span className="flex w-4 shrink-0 justify-center text-faint [&_svg]:icon-beside">
        {checked ? <Check size={14} /> : icon}
      </span>
      <span className="min-w-0 flex-1 truncate">{children}</span>
      {shortcut && <span className="pl-6 text-sm text-muted">{shortcut}</span>}
    </button>
  )
}

export function MenuDivider() {
  return <hr className="mx-1 my-1 border-line" />
}
