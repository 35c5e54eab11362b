import { createContext, useContext } from "react"
import { useStore } from "zustand"
import { useShallow } from "zustand/react/shallow"
import type { EditorScreenStore } from "./createEditorScreenStore.ts"
import type { EditorScreenModel } from "./types.ts"

export const EditorScreenContext = createContext<EditorScreenStore | null>(null)

/** The screen's store, for handlers: `store.getState()` is always current. */
export function useEditorScreenStore(): EditorScreenStore {
  const store = useContext(EditorScreenContext)
  if (!store) throw new Error("useEditorScreenStore must be used within the editor screen")
  return store
}

/**
 * A narrow slice of the screen's model: one field, or an object or list of a few.
 * The component is drawn again only when one of them changes.
 */
export function useEditorScreen<Slice>(read: (model: EditorScreenModel) => Slice): Slice {
  return useStore(useEditorScreenStore(), useShallow(read))
}
