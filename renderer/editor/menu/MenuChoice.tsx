/*
 * Draws a menu entry as a radio item with a dot that is filled for the chosen one. It keeps no
 * state: the caller says which entry is chosen and changes that in onClick.
 */
import type { ReactNode } from "react"
import { classNames } from "../../ui/classNames.ts"
import { MenuItem } from "../../ui/Menu.tsx"

/** One of several entries of which one counts. */
export function MenuChoice({
  isChosen,
  isExpanded,
  note,
  onClick,
  children,
}: {
  readonly isChosen: boolean
  /** Only for what folds out more entries. */
  readonly isExpanded?: boolean
  /**
   * Takes the place of a shortcut, for a hint such as "(rdfs:label)" or a fold arrow.
   */
  readonly note?: string
  readonly onClick: () => void
  readonly children: ReactNode
}) {
  return (
    <MenuItem
      role="menuitemradio"
      aria-checked={isChosen}
      aria-expanded={isExpanded}
      shortcut={note}
      onClick={onClick}
      className={isChosen ? "bg-accent-tint font-semibold" : ""}
      icon={
        <span
          aria-hidden
          className={classNames(
            "size-2.5 rounded-full border",
            isChosen ? "border-accent bg-accent" : "border-field-line",
          )}
        />
      }
    >
      {children}
    </MenuItem>
  )
}
