import { type EditorScreenStore, screenGroups } from "./createEditorScreenStore.ts"
import { type ScreenEffect, startEffects } from "./effects.ts"

/** Brings the screen to life when it is shown, and gives what ends it. */
export function startScreen(store: EditorScreenStore): () => void {
  store.setState({ isMounted: true })
  const endEffects = startEffects(
    store,
    screenGroups.flatMap((group): readonly ScreenEffect[] => group.effects ?? []),
  )
  return () => {
    endEffects()
    store.getState().cancelAllRequests()
    store.setState({ isMounted: false, isOpeningFile: false, fileLoadInFlight: false })
  }
}
