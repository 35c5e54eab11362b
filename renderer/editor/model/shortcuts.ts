import { firePageEvent } from "../../../protocol/pageEvents.ts"
import { hasOntologyFocus } from "../../editing/textFields.ts"
import type { ScreenGroup } from "./screenGroup.ts"
import type { EditorScreenModel } from "./types.ts"

/** What a key does while the hierarchy is shown; undefined when it has no meaning there. */
function shortcutOf(event: KeyboardEvent, model: EditorScreenModel): (() => void) | undefined {
  const { activeEditorTab, entitiesTab, selectedItem } = model
  if (activeEditorTab !== "Entities") return undefined
  if (event.key === "F2") {
    return selectedItem ? () => firePageEvent("triggerRename", { itemId: selectedItem.id }) : undefined
  }
  if (!(event.ctrlKey || event.metaKey) || entitiesTab !== "Classes") return undefined
  switch (event.key.toLowerCase()) {
    case "e":
      return () => model.handleAddItem(event.shiftKey ? "sibling" : "subclass")
    case "\\":
      return () => model.handleAddItem("subclass")
    case "/":
      return () => model.handleAddItem("sibling")
    case "backspace":
      return () => model.handleDeleteItem()
  }
}

export const shortcutGroup: ScreenGroup = {
  effects: [
    {
      reads: () => [],
      run(_model, store) {
        const onKeyDown = (event: KeyboardEvent) => {
          const run = hasOntologyFocus() ? shortcutOf(event, store.getState()) : undefined
          if (!run) return
          event.preventDefault()
          run()
        }
        window.addEventListener("keydown", onKeyDown)
        return () => window.removeEventListener("keydown", onKeyDown)
      },
    },
  ],
}
