import { useEffect, useEffectEvent } from "react"
import { isVSCodeWebview, onHostMessage } from "../../core/hostEnvironment.ts"
import { hasOntologyFocus } from "../textFields.ts"

/** Inside the code editor its own undo keys act on the ontology, but only while the page says that they should. */
export function useVSCodeUndoBridge(onUndo: () => void, onRedo: () => void): void {
  const undo = useEffectEvent(onUndo)
  const redo = useEffectEvent(onRedo)
  useEffect(() => {
    if (!isVSCodeWebview()) return
    let reported: boolean | undefined
    let timer: ReturnType<typeof setTimeout> | undefined
    const report = (ontology: boolean) => {
      if (ontology === reported) return
      reported = ontology
      window.vscode?.postMessage({ type: "focusContext", ontology })
    }
    // The focus is between two elements while its events run.
    const check = () => {
      clearTimeout(timer)
      timer = setTimeout(() => report(hasOntologyFocus()))
    }

    report(hasOntologyFocus())
    const tree = new MutationObserver(check)
    tree.observe(document.body, { childList: true, subtree: true })
    const focusEvents = ["focusin", "focusout", "focus", "blur"]
    for (const name of focusEvents) window.addEventListener(name, check)
    const unsubscribe = onHostMessage(({ type }) => {
      if (type === "ontologyUndo") undo()
      if (type === "ontologyRedo") redo()
    })
    return () => {
      clearTimeout(timer)
      tree.disconnect()
      for (const name of focusEvents) window.removeEventListener(name, check)
      unsubscribe()
      report(false)
    }
  }, [])
}
