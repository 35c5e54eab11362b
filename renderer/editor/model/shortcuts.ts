import { hasOntologyFocus, isDialogOpen } from "../../editing/textFields.ts"
import { commandOfKey } from "../../ui/command.ts"
import { type EditorCommand, editorCommands } from "./commands.ts"
import type { ScreenGroup } from "./screenGroup.ts"

const commands: readonly EditorCommand[] = Object.values(editorCommands)

export const shortcutGroup: ScreenGroup = {
  effects: [
    {
      reads: () => [],
      run(_model, store) {
        const onKeyDown = (event: KeyboardEvent) => {
          const command = commandOfKey(commands, event, store.getState())
          if (!command || isDialogOpen() || !(command.worksInFields || hasOntologyFocus())) return
          event.preventDefault()
          command.run(store.getState())
        }
        window.addEventListener("keydown", onKeyDown)
        return () => window.removeEventListener("keydown", onKeyDown)
      },
    },
  ],
}
