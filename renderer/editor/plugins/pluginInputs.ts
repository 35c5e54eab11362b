/*
 * Works out the props for each built-in plugin's component from the editor store.
 * `usePluginInputs` looks up the plugin's entry, selects its `reads` fields from the store and
 * lets `make` add what has to be created: contexts, clients and callbacks. The callbacks write
 * results, such as inferred trees or the traces of an import, back to the same store, from where
 * they reach the rest of the editor.
 */
import { useMemo } from "react"
import { apiClient, getBaseUrl } from "../../core/apiClient.ts"
import { isDraftRequestMode } from "../../core/draftRequests.ts"
import { isDesktopApp, resolveUserIdentity } from "../../core/hostEnvironment.ts"
import { invalidateReasonerSnapshots } from "../../editing/reasoning/reasonerSnapshots.ts"
import type { BuiltInPluginId } from "../../tools/pluginIds.ts"
import { draftMode, isProjectDraftEditor, isViewOnly } from "../model/access.ts"
import type { EditorScreenStore } from "../model/createEditorScreenStore.ts"
import { useEditorScreen, useEditorScreenStore } from "../model/EditorScreenContext.ts"
import type { EditorScreenModel } from "../model/types.ts"

type Inputs = Readonly<Record<string, unknown>>

/** `reads` gives plain fields, so that nothing is drawn again while they stay; `make` puts them together. */
interface PluginInputs {
  /**
   * Should not create objects or functions as field values, since these would differ at each call
   * and count as a change.
   */
  readonly reads: (model: EditorScreenModel) => Inputs
  /**
   * The place for everything created anew, as its result is memoized; the empty list for absent
   * prefixes is set here for that reason.
   */
  readonly make: (values: Inputs, store: EditorScreenStore) => Inputs
}

/**
 * Lets each entry's `make` be checked against the fields of its own `reads`, though the table
 * stores them all under one loose type. Without a `make` the values themselves are the inputs.
 */
function inputsFrom<Values extends Inputs>(
  reads: (model: EditorScreenModel) => Values,
  make: (values: Values, store: EditorScreenStore) => Inputs = values => values,
): PluginInputs {
  // The cast is sound only because `usePluginInputs` takes both functions from the same entry.
  return { reads, make: (values, store) => make(values as Values, store) }
}

/**
 * Returns the same object until a value changes, so a component that receives it isn't given new
 * props without need. Another id brings other functions, and with them new inputs.
 */
export function usePluginInputs(id: BuiltInPluginId): Inputs {
  const { reads, make } = pluginInputs[id]
  const store = useEditorScreenStore()
  const values = useEditorScreen(reads)
  return useMemo(() => make(values, store), [make, values, store])
}

/**
 * The base of nearly all entries; the reasoner names its fields itself, since it takes a string
 * for the id even when no ontology is open.
 */
const plain = (model: EditorScreenModel) => ({
  projectId: model.currentProjectId,
  draftMode: draftMode(model),
})
/**
 * Passes undefined for both parts when nobody is signed in.
 */
const identityOf = ({ user }: EditorScreenModel) => resolveUserIdentity(user?.userId, user?.username)

/**
 * The plugin's own names for the trees, typed after the model's fields into which they are
 * written.
 */
interface InferredHierarchies {
  readonly classHierarchy: EditorScreenModel["inferredClassHierarchy"]
  readonly objectPropertyHierarchy: EditorScreenModel["inferredObjectPropertyHierarchy"]
  readonly dataPropertyHierarchy: EditorScreenModel["inferredDataPropertyHierarchy"]
}

/** What each plugin's component is given, under the names that its bundle expects. */
const pluginInputs: Readonly<Record<BuiltInPluginId, PluginInputs>> = {
  "swrl-rules": inputsFrom(plain),
  "fuzzy-ontology": inputsFrom(plain),
  "change-assistant": inputsFrom(plain),

  "sparql-editor": inputsFrom(
    model => ({ ...plain(model), prefixes: model.metadata?.prefixes }),
    ({ prefixes = [], ...values }) => ({
      ...values,
      prefixes,
      context: {
        apiClient,
        showNotification: (message: string, type: string) => console.log(`[${type}] ${message}`),
      },
    }),
  ),

  "ontology-graph": inputsFrom(
    model => ({ ...plain(model), ...identityOf(model) }),
    (values, store) => ({
      projectId: values.projectId,
      context: {
        ...values,
        apiBaseUrl: getBaseUrl(),
        permissions: { canEdit: true, canDelete: true, canShare: true, canExport: true },
      },
      onNodeClick: store.getState().openByIri,
    }),
  ),

  "spreadsheet-import": inputsFrom(
    model => {
      // The desktop check comes first and rules out draft editing there, so `onDraftRequired` can
      // only be set outside the desktop app.
      const isDraftEditor = !isDesktopApp() && isProjectDraftEditor(model)
      return {
        ...plain(model),
        ...identityOf(model),
        isDraftEditor,
        onViewOnlyAction: isViewOnly(model) ? model.showViewOnlyNotice : undefined,
        onDraftRequired:
          isDraftEditor && model.syncMode !== "private" ? model.showDraftRequiredNotice : undefined,
      }
    },
    (values, store) => ({
      ...values,
      context: { apiClient },
      // Reads the actions at the time of the import, marks the code view as stale and starts the
      // refreshes. The metadata is not awaited, so the plugin can go on at once.
      onImported() {
        const { refreshAfterBulkWrite, refreshMetadataSilently } = store.getState()
        store.setState({ codeViewStale: true })
        refreshAfterBulkWrite("spreadsheetImport")
        void refreshMetadataSilently(1500)
      },
    }),
  ),

  "owl-reasoner": inputsFrom(
    model => ({
      projectId: model.currentProjectId ?? "",
      draftUserId: isDraftRequestMode() ? identityOf(model).userId : undefined,
      selectedReasoner: model.selectedReasoner,
      reasonerAdvice: model.reasonerAdvice,
      isReasonerRunning: model.isReasonerRunning,
      isReasonerLoading: model.isReasonerLoading,
      isReasonerSynced: model.isReasonerSynced,
      reasonerResults: model.reasonerBundle,
      consistencyResult: model.consistencyResult,
      inferredClassHierarchy: model.inferredClassHierarchy,
      inferredObjectPropertyHierarchy: model.inferredObjectPropertyHierarchy,
      inferredDataPropertyHierarchy: model.inferredDataPropertyHierarchy,
      inferredAxioms: model.inferredAxioms,
      inferredAxiomsTotal: model.inferredAxiomsTotal,
      onStartReasoner: model.startReasoner,
      onStopReasoner: model.stopReasoner,
      onSelectReasoner: model.selectReasoner,
      onToggleSync: model.toggleReasonerSync,
    }),
    (values, store) => ({
      ...values,
      apiBaseUrl: getBaseUrl(),
      onInferredHierarchyChange(trees: InferredHierarchies) {
        // What is asked below a class from now on comes from the server, not from the former result.
        invalidateReasonerSnapshots()
        // One write for all three trees, so that subscribers never see a mixture of two results.
        store.setState({
          inferredClassHierarchy: trees.classHierarchy,
          inferredObjectPropertyHierarchy: trees.objectPropertyHierarchy,
          inferredDataPropertyHierarchy: trees.dataPropertyHierarchy,
        })
      },
    }),
  ),
}
