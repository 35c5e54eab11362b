import type { ContextMenuParams, Input, MenuItemConstructorOptions, WebContents } from "electron"

/** What browsers do by themselves, and Electron's program leaves to the application. */
export function behaveLikeABrowser(
  page: WebContents,
  showMenu: (items: MenuItemConstructorOptions[]) => void,
): void {
  // The Chromium shell's windows are a browser's.
  if (!process.versions.electron) return
  page.on("before-input-event", (event, input) => {
    const level = zoomLevelAfter(input, page.getZoomLevel())
    if (level === undefined) return
    event.preventDefault()
    page.setZoomLevel(level)
  })
  page.on("context-menu", (_event, params) => {
    const items = textMenu(params)
    if (items.length > 0) showMenu(items)
  })
}

/** Undefined for a key press that is no zooming. macOS has its own keys for it in the menu. */
export function zoomLevelAfter(
  { type, key, control, alt }: Pick<Input, "type" | "key" | "control" | "alt">,
  level: number,
): number | undefined {
  if (type !== "keyDown" || !control || alt) return undefined
  // Some keyboards have the plus above the equals sign.
  if (key === "+" || key === "=") return Math.min(level + 1, 8)
  if (key === "-") return Math.max(level - 1, -6)
  return key === "0" ? 0 : undefined
}

type MenuOccasion = Pick<ContextMenuParams, "isEditable" | "selectionText" | "editFlags">

/** For a text field, or a selected text. */
export function textMenu({
  isEditable,
  selectionText,
  editFlags,
}: MenuOccasion): MenuItemConstructorOptions[] {
  if (!isEditable) return selectionText.trim() ? [{ role: "copy" }] : []
  return [
    { role: "undo", enabled: editFlags.canUndo },
    { role: "redo", enabled: editFlags.canRedo },
    { type: "separator" },
    { role: "cut", enabled: editFlags.canCut },
    { role: "copy", enabled: editFlags.canCopy },
    { role: "paste", enabled: editFlags.canPaste },
    { role: "selectAll", enabled: editFlags.canSelectAll },
  ]
}
