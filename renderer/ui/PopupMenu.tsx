import { type KeyboardEvent, type ReactNode, useEffect, useId, useRef } from "react"
import { MenuSurface, type MenuSurfaceProps } from "./Menu.tsx"

interface PopupMenuProps extends Pick<MenuSurfaceProps, "anchor" | "align"> {
  readonly label: string
  /** A press on it does not count as one outside: it closes the menu itself. */
  readonly opener?: HTMLElement | null
  readonly onClose: () => void
  /** `MenuItem`s and `MenuDivider`s. */
  readonly children: ReactNode
}

/** An open menu with its keyboard; a choice, Escape, a press elsewhere or scrolling closes it. */
export function PopupMenu({ label, opener, onClose, anchor, align, children }: PopupMenuProps) {
  const menuId = useId()
  const latest = useRef({ onClose, opener })
  latest.current = { onClose, opener }
  const focusBefore = useRef<Element | null>(null)

  useEffect(() => {
    const menu = document.getElementById(menuId)
    focusBefore.current = document.activeElement
    menu?.querySelector<HTMLElement>(menuItems)?.focus({ preventScroll: true })
    const closeFromOutside = (event: Event) => {
      const target = event.target
      if (target instanceof Node && (menu?.contains(target) || latest.current.opener?.contains(target)))
        return
      latest.current.onClose()
    }
    const causes = ["pointerdown", "scroll", "resize", "blur"]
    for (const cause of causes) window.addEventListener(cause, closeFromOutside, cause !== "blur")
    return () => {
      for (const cause of causes) window.removeEventListener(cause, closeFromOutside, cause !== "blur")
      // What the choice opened (a dialog, a field) keeps the focus.
      const isFree = document.activeElement === document.body || menu?.contains(document.activeElement)
      if (isFree) focusAgain(focusBefore.current)
    }
  }, [menuId])

  return (
    <MenuSurface
      id={menuId}
      anchor={anchor}
      align={align}
      aria-label={label}
      // A dialog that the choice opens gives the focus back to where it was, and not to the menu that has gone.
      onClickCapture={() => focusAgain(focusBefore.current)}
      onClick={onClose}
      onKeyDown={event => {
        if (event.key !== "Escape" && event.key !== "Tab") return moveFocus(event)
        event.preventDefault()
        event.stopPropagation()
        onClose()
      }}
    >
      {children}
    </MenuSurface>
  )
}

function focusAgain(element: Element | null) {
  if (element instanceof HTMLElement) element.focus({ preventScroll: true })
}

const menuItems = '[role^="menuitem"]:not(:disabled)'

/** Arrow keys, Home and End go through the entries of the menu that the listening element holds. */
export function moveFocus(event: KeyboardEvent<HTMLElement>) {
  const items = [...event.currentTarget.querySelectorAll<HTMLElement>(menuItems)]
  const current = items.findIndex(item => item.matches(":focus"))
  const next = {
    ArrowDown: (current + 1) % items.length,
    ArrowUp: (current - 1 + items.length) % items.length,
    Home: 0,
    End: items.length - 1,
  }[event.key]
  if (next === undefined) return
  event.preventDefault()
  items[next]?.focus()
}
