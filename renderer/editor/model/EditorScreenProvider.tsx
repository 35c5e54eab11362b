/*
 * Joins React's props and contexts to one store that outlives single renders. A render gathers the
 * inputs anew, a layout effect merges them into the store, and the components below read them
 * through the context. Draft settings go the other way round: the store's open ontology decides
 * which are loaded, and a component that draws nothing writes them back. The screen itself is
 * started in a passive effect, which runs after the layout effects, so it finds the inputs in
 * place.
 */
import { type ReactNode, useEffect, useLayoutEffect, useMemo, useState } from "react"
import { useCollaboration } from "../../collaboration/CollaborationContext.tsx"
import { useAuth } from "../../core/AuthContext.tsx"
import { useEntityPreferences } from "../../core/entityPreferences.tsx"
import { useDraftSettings } from "../../editing/drafts/useDraftSettings.ts"
import { EntityNames } from "../../hierarchy/EntityNames.ts"
import { createEditorScreenStore, type EditorScreenStore } from "./createEditorScreenStore.ts"
import { EditorScreenContext, useEditorScreen } from "./EditorScreenContext.ts"
import { startScreen } from "./startScreen.ts"
import type { EditorScreenInputs, FileSelection } from "./types.ts"

/** What the application gives the editor screen. */
export interface EditorScreenProps {
  /**
   * Reaches the store as parentProjectId; currentProjectId there belongs to the open ontology and
   * is not set from here.
   */
  readonly projectId?: string | null | undefined
  readonly projectName?: string | null | undefined
  readonly selectedFileId?: string | null | undefined
  readonly selectedFileName?: string | null | undefined
  readonly onBackToProjects?: (() => void) | undefined
  readonly onGoToProjectDashboard?: (() => void) | undefined
  readonly onGoToWorkspace?: (() => void) | undefined
  readonly onFileSelected?: FileSelection | undefined
}

/** Creates the screen's store, hands it what comes from outside, and keeps it alive while the screen is shown. */
export function EditorScreenProvider({
  children,
  ...props
}: EditorScreenProps & { readonly children: ReactNode }) {
  const { user } = useAuth()
  const { setCurrentProject, noteVersion, addNotification, removeNotification } = useCollaboration()
  // Keeps its identity while the four functions keep theirs. A new object at each render would
  // look like a change to whatever compares this field of the store.
  const collaboration = useMemo(
    () => ({ setCurrentProject, noteVersion, addNotification, removeNotification }),
    [setCurrentProject, noteVersion, addNotification, removeNotification],
  )
  const { preferences: entityPreferences, areSaved } = useEntityPreferences()
  const savedEntityPreferences = areSaved ? entityPreferences : null
  const inputs = { ...toInputs(props), user, collaboration, entityPreferences, savedEntityPreferences }
  // The first render already needs a filled store, because children read it before effects run.
  // Later renders keep this store and ignore the initialiser.
  const [store] = useState(() => createEditorScreenStore(inputs))

  // Before the effects of the screen, which act on the new inputs.
  useLayoutEffect(() => store.setState(inputs))
  useEffect(() => startScreen(store), [store])

  return (
    <EditorScreenContext value={store}>
      <DraftSettingsInput store={store} />
      <ShownNames>{children}</ShownNames>
    </EditorScreenContext>
  )
}

function toInputs(
  props: EditorScreenProps,
): Omit<
  EditorScreenInputs,
  "user" | "collaboration" | "draftSettings" | "entityPreferences" | "savedEntityPreferences"
> {
  // Missing texts and ids become null, so readers of the store have one empty value to test for;
  // missing handlers stay undefined.
  return {
    parentProjectId: props.projectId ?? null,
    projectName: props.projectName ?? null,
    selectedFileId: props.selectedFileId ?? null,
    selectedFileName: props.selectedFileName ?? null,
    onBackToProjects: props.onBackToProjects,
    onGoToProjectDashboard: props.onGoToProjectDashboard,
    onGoToWorkspace: props.onGoToWorkspace,
    onFileSelected: props.onFileSelected,
  }
}

/** Pickers name entities as the tree does. */
function ShownNames({ children }: { readonly children: ReactNode }) {
  // A new object at each reading does no harm: its fields are compared one by one, so the tree
  // below gets a new value when one of the four differs.
  const naming = useEditorScreen(model => ({
    displayMode: model.displayMode,
    customTemplate: model.customTemplate,
    annotationValues: model.annotationValues,
    readNames: model.loadMissingAnnotationLabels,
  }))
  return <EntityNames value={naming}>{children}</EntityNames>
}

/** The draft settings follow the open ontology, not the screen's props. */
function DraftSettingsInput({ store }: { readonly store: EditorScreenStore }) {
  const [projectId, setProjectId] = useState(store.getState().currentProjectId)
  // Runs at any change of the store, also the one made below. Setting the same id again draws
  // nothing, which keeps the two from driving each other in a loop.
  useEffect(() => store.subscribe(model => setProjectId(model.currentProjectId)), [store])
  const draftSettings = useDraftSettings(projectId)
  // The provider's own inputs leave this field out, so merging them does not overwrite it.
  useLayoutEffect(() => store.setState({ draftSettings }))
  return null
}
