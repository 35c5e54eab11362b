/*
 * Shows a strip when the inferred view no longer matches the ontology. It has two forms: a spinner
 * while the reasoner follows the edits by itself, and otherwise a button that starts it by hand.
 * During a reasoner run the strip is gone.
 */
import { RefreshCw } from "lucide-react"
import { Button } from "../../ui/Button.tsx"
import { Spinner } from "../../ui/Spinner.tsx"
import { useClaimedPlace } from "../../ui/useFreePlace.ts"
import { useEditorScreen, useEditorScreenStore } from "../model/EditorScreenContext.ts"
import { viewModeOf } from "../model/trees/hierarchySources.ts"

/** Below an inferred tree that an edit has overtaken. */
export function OutdatedInference() {
  const { startReasoner } = useEditorScreenStore().getState()
  const { isShown, isFollowing } = useEditorScreen(model => ({
    isShown: model.isReasonerOutdated && !model.isReasonerLoading && viewModeOf(model) === "inferred",
    isFollowing: model.isReasonerFollowing,
  }))
  // Claims the place for the form with the button and not for the one with the spinner. It has to
  // stay above the early return, because hooks must run in the same order on each render.
  useClaimedPlace(isShown && !isFollowing)
  if (!isShown) return null
  return (
    <div
      role="status"
      className="flex items-center gap-2 border-t border-line bg-warning/8 px-3 py-1 text-sm text-muted"
    >
      {isFollowing ? (
        <>
          <Spinner size={12} /> The reasoner is taking in the latest edits…
        </>
      ) : (
        <>
          <span className="min-w-0 flex-1">The ontology has changed since the reasoner ran.</span>
          <Button size="small" icon={<RefreshCw size={12} />} onClick={() => void startReasoner()}>
            Reason again
          </Button>
        </>
      )}
    </div>
  )
}
