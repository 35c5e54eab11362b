/*
 * Draws the Edit menu, whose entries come from the undo menu that the bar hands down, undefined
 * for viewers.
 */
import { EditMenuUndoItems } from "../undo/EditMenuUndoItems.tsx"
import { MenuPanel } from "./MenuPanel.tsx"
import type { MenuProps } from "./menuPanels.ts"

export function EditMenu({ close, undoMenu }: MenuProps) {
  return (
    <MenuPanel label="Edit">
      <EditMenuUndoItems menu={undoMenu} onClose={close} />
    </MenuPanel>
  )
}
