import { hasOntologyFocus, isDialogOpen } from "../../editing/textFields.ts"
import { typeAhead } from "../../editing/typedAhead.ts"
import { commandOfKey } from "../../ui/command.ts"
import { editsAnswered } from "../../ui/unfinishedWork.ts"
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
          if (isSaveKey(event)) return void save(event)
          const command = commandOfKey(commands, event, store.getState())
          if (!command || typeAhead(event) || isDialogOpen()) return
          if (!command.worksInFields && !hasOntologyFocus()) return
          event.preventDefault()
          command.run(store.getState())
        }
        const save = async (event: KeyboardEvent) => {
          // The browser would save the page.
          event.preventDefault()
          if (event.repeat || typeAhead(event) || isDialogOpen()) return
          const request = store.getState().startRequest()
          // An edit that is still on its way is to be saved, too, and may be the only one.
          await editsAnswered()
          if (request.isCurrent()) commandOfKey(commands, event, store.getState())?.run(store.getState())
        }
        window.addEventListener("keydown", onKeyDown)
        return () => window.removeEventListener("keydown", onKeyDown)
      },
    },
  ],
}
