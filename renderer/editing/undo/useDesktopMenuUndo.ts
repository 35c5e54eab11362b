/*
 * Sends the desktop shell's undo and redo either to the focused text field or to the ontology
 * callbacks. It remembers which elements were typed into and forgets them when changes are saved
 * or committed, so the same field can get a text undo before that and an ontology undo after it.
 */
import { useEffect, useEffectEvent } from "react"
import { onPageEvent } from "../../../protocol/pageEvents.ts"
import { isTextField, runTextCommand } from "../textFields.ts"
import { isDialogAsking, isPastTyping } from "../typedAhead.ts"

/**
 * The page's own key handler asks this too and stays away when it is true, so that one press is
 * not handled twice.
 */
export function hasDesktopMenuUndo(): boolean {
  return typeof window.desktopBridge?.onMenuUndoRedo === "function"
}

/**
 * The desktop shell's undo keys: they undo typing until it has become a change of the ontology. A field whose text
 * outlives other changes says so with `data-unsaved`.
 */
export function useDesktopMenuUndo(onUndo: () => void, onRedo: () => void): void {
  const undo = useEffectEvent(onUndo)
  const redo = useEffectEvent(onRedo)
  useEffect(() => {
    if (!hasDesktopMenuUndo()) return
    const typedInto = new Set<EventTarget | null>()
    const noteTyping = ({ target }: Event) => typedInto.add(target)
    const forgetTyping = () => typedInto.clear()
    // Listens in the capture phase, so a field that stops its `input` event from bubbling is still
    // noted.
    document.addEventListener("input", noteTyping, true)
    const subscriptions = [
      onPageEvent("ontologyChangesSaved", forgetTyping),
      onPageEvent("kelvarin:committed-change", forgetTyping),
      window.desktopBridge?.onMenuUndoRedo(action => {
        const focused = document.activeElement
        const isTyping = isTextField(focused) && (typedInto.has(focused) || focused.dataset.unsaved)
        if (isTyping && !isPastTyping()) runTextCommand(action)
        else if (!isDialogAsking()) action === "undo" ? undo() : redo()
      }),
    ]
    return () => {
      document.removeEventListener("input", noteTyping, true)
      for (const unsubscribe of subscriptions) unsubscribe?.()
    }
  }, [])
}
