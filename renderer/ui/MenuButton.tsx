/*
 * Joins an icon button to a popup menu through one state: the button's box, measured at the click,
 * means open and places the menu, and null means closed.
 */
import { type ReactNode, useRef, useState } from "react"
import { IconButton, type IconButtonProps } from "./IconButton.tsx"
import { PopupMenu } from "./PopupMenu.tsx"

interface MenuButtonProps extends Omit<IconButtonProps, "onClick" | "pressed" | "children"> {
  /** `MenuItem`s and `MenuDivider`s. */
  readonly children: ReactNode
}

/** An icon that opens a menu. */
export function MenuButton({ children, ...button }: MenuButtonProps) {
  // Handed to the menu so that a press on the button is not one outside, which would close it just
  // before the click opened it again.
  const opener = useRef<HTMLButtonElement>(null)
  const [anchor, setAnchor] = useState<DOMRect | null>(null)
  return (
    <>
      <IconButton
        {...button}
        ref={opener}
        aria-haspopup="menu"
        aria-expanded={anchor !== null}
        onClick={event => setAnchor(anchor ? null : event.currentTarget.getBoundingClientRect())}
      />
      {anchor && (
        <PopupMenu
          label={button.label}
          anchor={anchor}
          align="end"
          opener={opener.current}
          onClose={() => setAnchor(null)}
        >
          {children}
        </PopupMenu>
      )}
    </>
  )
}
