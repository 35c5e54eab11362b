/*
 * Gives the menus their common frame, placed right under the title that opened them.
 */
import type { ReactNode } from "react"
import { MenuSurface } from "../../ui/Menu.tsx"

/** The drop-down of a menu title. */
export function MenuPanel({ label, children }: { readonly label: string; readonly children: ReactNode }) {
  return (
    <MenuSurface
      aria-label={label}
      className="kelvarin-top-menu-dropdown top-full left-0 mt-0.5 min-w-60 max-md:right-0"
    >
      {children}
    </MenuSurface>
  )
}

/**
 * Has no role of a menu item, so a menu opened by key puts the focus on the entry after it.
 */
export function MenuCaption({ children }: { readonly children: ReactNode }) {
  return <div className="px-2 pt-1 pb-0.5 text-xs font-medium text-faint">{children}</div>
}
