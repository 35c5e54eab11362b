/*
 * Tells the user that the triple store is being prepared or that preparing it has failed, either
 * in place of a whole tab or as a strip above one. Both forms take their status, error text and
 * actions from one hook, so they agree on what counts as failed and on how a new attempt starts.
 * `PluginTab` picks the form by the plugin's `whilePreparing`.
 */
import { TriangleAlert } from "lucide-react"
import { Button } from "../../ui/Button.tsx"
import { Spinner } from "../../ui/Spinner.tsx"
import { TextButton } from "../../ui/TextButton.tsx"
import { useEditorScreen, useEditorScreenStore } from "../model/EditorScreenContext.ts"
import { isTripleStorePreparing } from "../model/tripleStore.ts"

/**
 * Any status other than "failed" is shown as still under way. `tryAgain` reads the store at the
 * click and not at drawing, so it prepares the ontology that is open at that moment, and does
 * nothing if none is. `goOn` is used by the full notice alone: the banner's tab can be used
 * anyway.
 */
function useTripleStore() {
  const store = useEditorScreenStore()
  const { status, error } = useEditorScreen(model => model.tripleStoreStatus)
  const tryAgain = () => {
    const { currentProjectId, prepareTripleStore } = store.getState()
    if (currentProjectId) void prepareTripleStore(currentProjectId)
  }
  return { hasFailed: status === "failed", error, tryAgain, goOn: store.getState().bypassTripleStore }
}

/** In place of a tab that needs the triple store. */
export function TripleStorePreparing() {
  const { hasFailed, error, tryAgain, goOn } = useTripleStore()
  return (
    <div
      role="status"
      className="flex h-full flex-1 flex-col items-center justify-center gap-2 p-6 text-center"
    >
      {hasFailed ? <TriangleAlert size={26} aria-hidden className="text-warning" /> : <Spinner size={26} />}
      <h2 className="text-lg font-semibold">
        {hasFailed ? "Triple store isn't ready" : "Preparing triple store…"}
      </h2>
      <p className="max-w-md text-muted">
        {hasFailed
          ? error
          : "Starting the local SPARQL engine and indexing your ontology. Large ontologies can take a minute — this view opens automatically when ready."}
      </p>
      {hasFailed && (
        <div className="mt-2 flex gap-2">
          <Button look="primary" onClick={tryAgain}>
            Try again
          </Button>
          <Button onClick={goOn}>Continue anyway</Button>
        </div>
      )}
    </div>
  )
}

/** Above a tab that works meanwhile. */
export function TripleStoreBanner() {
  const { hasFailed, error, tryAgain } = useTripleStore()
  // `PluginTab` puts the banner above its plugin without looking at the preparation, so the banner
  // has to take itself away when that is over.
  if (!useEditorScreen(isTripleStorePreparing)) return null
  return (
    <div role="status" className="flex items-center gap-2 border-b border-line bg-sunken px-3 py-1 text-sm">
      {hasFailed ? <TriangleAlert size={13} aria-hidden className="text-warning" /> : <Spinner size={13} />}
      {hasFailed
        ? error || "The triple store could not be prepared."
        : "Preparing triple store — queries will run once indexing finishes."}
      {hasFailed && <TextButton onClick={tryAgain}>Try again</TextButton>}
    </div>
  )
}
