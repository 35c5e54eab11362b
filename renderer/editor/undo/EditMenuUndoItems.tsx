/*
 * Draws the Edit menu's items for two separate histories: the typing in a text field and, where
 * `menu` is given, the ontology. Mounting asks for the next steps through `menu.refresh`, and the
 * labels and disabled states follow from the `menu` passed in afterwards.
 */
import { useEffect } from "react"
import { activeTextField, undoTextEdit } from "../../editing/textFields.ts"
import type { UndoMenuModel } from "../../editing/undo/useOntologyUndo.ts"
import { isMacPlatform, keyLabel } from "../../ui/command.ts"
import { MenuDivider, MenuItem } from "../../ui/Menu.tsx"

export function textUndoShortcutLabel(): string {
  return keyLabel("Ctrl+Z")
}

/**
 * Two keys are named off the Mac and one on it, so the text is chosen here and not by `keyLabel`.
 */
export function redoShortcutLabel(): string {
  return isMacPlatform() ? "Cmd+Shift+Z" : "Ctrl+Y / Ctrl+Shift+Z"
}

/** The body of the menu bar's Edit menu. */
export function EditMenuUndoItems({
  menu,
  onClose,
}: {
  /** Missing for whoever may only read: then there is only the text field's own undo. */
  readonly menu: UndoMenuModel | undefined
  readonly onClose: () => void
}) {
  // Taken out so that the effect depends on this function alone: a new `menu` object with the same
  // `refresh` doesn't ask again.
  const refresh = menu?.refresh
  useEffect(() => {
    refresh?.()
  }, [refresh])

  const undoText = `Undo ontology change: ${menu?.undoLabel ?? "nothing to undo"}`
  const redoText = `Redo ontology change: ${menu?.redoLabel ?? "nothing to redo"}`
  const hint = menu?.redoHint ? ` - ${menu.redoHint}` : ""
  // Wraps an action so that a click asks for the menu to close before the action moves the focus
  // or opens something.
  const closing = (action: () => void) => () => {
    onClose()
    action()
  }
  return (
    <>
      <MenuItem
        className="kelvarin-top-menu-item"
        shortcut={textUndoShortcutLabel()}
        title="Only while a text field is focused"
        disabled={!activeTextField()}
        onClick={closing(undoTextEdit)}
      >
        Undo text edit
      </MenuItem>
      {menu && (
        <>
          <MenuDivider />
          <MenuItem
            className="kelvarin-top-menu-item"
            shortcut={textUndoShortcutLabel()}
            title={undoText}
            disabled={!menu.canUndo}
            onClick={closing(menu.undo)}
          >
            {undoText}
          </MenuItem>
          <MenuItem
            className="kelvarin-top-menu-item"
            shortcut={redoShortcutLabel()}
            title={`${redoText} (${redoShortcutLabel()})${hint}`}
            disabled={!menu.canRedo}
            onClick={closing(menu.redo)}
          >
            {redoText}
          </MenuItem>
        </>
      )}
    </>
  )
}
