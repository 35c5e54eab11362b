import type { Dispatch, SetStateAction } from "react"
import type { UndoMenuModel } from "../../editing/undo/useOntologyUndo.ts"

/** What is folded out inside a menu; it stays so while the menu is closed by a choice. */
export interface MenuPanels {
  readonly exportFormats: boolean
  readonly annotationProperties: boolean
  readonly labelTemplate: boolean
}

export const closedMenuPanels: MenuPanels = {
  exportFormats: false,
  annotationProperties: false,
  labelTemplate: false,
}

export interface MenuProps {
  readonly close: () => void
  readonly panels: MenuPanels
  readonly setPanels: Dispatch<SetStateAction<MenuPanels>>
  /** Missing for whoever may only read. */
  readonly undoMenu: UndoMenuModel | undefined
}
