/*
 * Lists the projects with their import status and opens the one that is chosen.
 */
import { ProjectLibraryDialog } from "../../dialogs/ProjectLibraryDialog.tsx"
import { useEditorScreen, useEditorScreenStore } from "../model/EditorScreenContext.ts"
import type { ScreenDialog } from "./ScreenDialog.ts"

export const projectLibrary: ScreenDialog = {
  Dialog({ onClose }) {
    const store = useEditorScreenStore()
    const shown = useEditorScreen(({ projects, importStatus }) => ({ projects, importStatus }))
    const open = (id: string) => {
      // Closes first, so the library is already gone when the selection changes the screen.
      onClose()
      store.getState().selectProjectFromList(id)
    }
    return <ProjectLibraryDialog {...shown} onSelectProject={open} onClose={onClose} />
  },
}
