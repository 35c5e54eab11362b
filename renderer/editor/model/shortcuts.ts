import { hasOntologyFocus, isDialogOpen } from "../../editing/textFields.ts"
import { typeAhead } from "../../editing/typedAhead.ts"
import { commandOfKey } from "../../ui/command.ts"
import { type EditorCommand, editorCommands } from "./commands.ts"
import type { ScreenGroup } from "./screenGroup.ts"

const commands: readonly EditorCommand[] = Object.values(editorCommands)

function isSaveKey({ key, ctrlKey, metaKey }: KeyboardEvent): boolean {
  return key.toLowerCase() === "s" && (ctrlKey || metaKey)
}

export const shortcutGroup: ScreenGroup = {
  effects: [
    {
      reads: () => [],
      run(_model, store) {
        const onKeyDown = (event: KeyboardEvent) => {
          // The source view, for one, saves its text itself.
          if (event.defaultPrevented) return
          const command = commandOfKey(commands, event, store.getState())
          // The browser would save the page.
          if (isSaveKey(event)) event.preventDefault()
          if (!command || typeAhead(event) || isDialogOpen()) return
          if (!command.worksInFields && !hasOntologyFocus()) return
          event.preventDefault()
          command.run(store.getState())
        }
        window.addEventListener("keydown", onKeyDown)
        return () => window.removeEventListener("keydown", onKeyDown)
      },
    },
  ],
}
