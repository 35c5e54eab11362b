/*
 * Connects the hierarchy panel to the editor screen's model. One selector collects the shown rows,
 * the search, the view settings and the loading marks. Changes go back either as plain writes to
 * the store or through the model's own actions, and come round again through the selector. Scroll
 * places, sightings and inference gaps are read by the kind of entity that is shown, so switching
 * kinds brings up those of the other kind.
 */
import { useEffect } from "react"
import { creationHabits } from "../../core/entityPreferences.tsx"
import { EntityHierarchyPanel } from "../../hierarchy/EntityHierarchyPanel.tsx"
import { isViewOnly } from "../model/access.ts"
import { useEditorScreen, useEditorScreenStore } from "../model/EditorScreenContext.ts"
import { contradictsItself } from "../model/reasoner/consistency.ts"
import { viewModeOf } from "../model/trees/hierarchySources.ts"
import { listFailure } from "../model/trees/shownKind.ts"
import type { EditorScreenModel } from "../model/types.ts"
import { entityKinds } from "./entityKinds.ts"
import { NothingInferred } from "./NothingInferred.tsx"
import { OutdatedInference } from "./OutdatedInference.tsx"
import { UnlistedIndividuals } from "./UnlistedIndividuals.tsx"

/** Nothing can be shown yet. What is read anew stays in sight until then. */
function isAwaited(model: EditorScreenModel): boolean {
  // Rows win over any loading mark: while a list that has rows is read again, this stays false and
  // the rows are not replaced by a loading state.
  if (model.filterRecursively().length > 0) return false
  // The marks of other kinds do not count. Individuals that still load do not make an empty class
  // tree look as if it were loading.
  const isLoading = entityKinds(model).some(kind => kind.id === model.entitiesTab && kind.isLoading)
  const isReasoning = model.isReasonerLoading || model.isLoadingInferredTree
  // A working reasoner matters for the inferred view alone. With no rows, a running reasoner and
  // nothing else pending, the asserted view is not awaited and may show that it is empty, while
  // the inferred view still waits.
  return isLoading || model.isSearchPending || (viewModeOf(model) === "inferred" && isReasoning)
}

/** The tree or list of the shown kind of entity, from which one is selected. */
export function HierarchyPane() {
  const store = useEditorScreenStore()
  const set = store.setState
  // Both filterRecursively and openNodes are called inside the selector, so rows and open nodes
  // come from the same state of the model as the search and the view mode beside them.
  const shown = useEditorScreen(model => ({
    entitiesTab: model.entitiesTab,
    filteredData: model.filterRecursively(),
    selectedItem: model.selectedItem,
    expandedNodes: model.openNodes(),
    matches: model.findInShownTree()?.matches,
    matchedText: model.shownSearch,
    foundLabels: model.serverSearchMatches?.labels,
    prefixes: model.ontologyPrefixes,
    loadingNodes: model.loadingNodes,
    searchQuery: model.searchQuery,
    searchMatchSubtreeDepth: model.searchMatchSubtreeDepth,
    viewMode: viewModeOf(model),
    inferenceGap: model.inferenceGaps[model.entitiesTab],
    isKindUnused: model.entitiesTab === "Individuals" && model.individuals.length === 0,
    displayMode: model.displayMode,
    customTemplate: model.customTemplate,
    annotationValues: model.annotationValues,
    isViewOnly: isViewOnly(model),
    isLoading: isAwaited(model),
    isLoadingMoreTopLevel: model.isLoadingMoreTopLevel,
    topLevelTotal: model.topLevelClassTotal,
    madeRowId: model.madeRowId,
    place: model.treePlaces[model.entitiesTab],
    sightings: model.sightings[model.entitiesTab],
  }))
  // Dragging classes is a saved preference. The panel gets onMoveClass just when it is on and the
  // class tree is shown; for other kinds the handler is undefined.
  const { dragsClasses } = creationHabits(useEditorScreen(model => model.savedEntityPreferences))
  // Undefined means that the list did not fail. The comparison below is with undefined, so an
  // empty reason would still count as a failure and offer the retry.
  const failure = useEditorScreen(listFailure)
  const isContradictory = useEditorScreen(contradictsItself)
  // Read from the store without subscribing, which suits actions. Values that have to redraw the
  // pane belong in a selector above.
  const handlers = store.getState()
  // Does nothing on mount. The inner function is the cleanup, which empties the shown parents when
  // the pane goes away, as the store outlives it.
  useEffect(() => () => store.getState().showParents([]), [store])
  return (
    <EntityHierarchyPanel
      {...shown}
      onSearchQueryChange={searchQuery => set({ searchQuery })}
      onSearchMatchSubtreeDepthChange={searchMatchSubtreeDepth => set({ searchMatchSubtreeDepth })}
      onSelectItem={({ id, label }, parentIri) => set({ selectedItem: { id, label, parentIri } })}
      onToggleNode={handlers.toggleShownNode}
      onShowParents={handlers.showParents}
      onLeavePlace={(kind, place) =>
        set(({ treePlaces }) => ({ treePlaces: { ...treePlaces, [kind]: place } }))
      }
      onAddItem={handlers.handleAddItem}
      onDeleteItem={() => handlers.handleDeleteItem()}
      onRenameItem={handlers.handleRenameItem}
      onChangeEntityIri={handlers.handleChangeEntityIri}
      onMoveClass={dragsClasses && shown.entitiesTab === "Classes" ? handlers.handleMoveClass : undefined}
      onMakeSiblingsDisjoint={handlers.handleMakeSiblingsDisjoint}
      onQuickSetParent={({ id }) => handlers.openDialog("setParent", { id, kind: shown.entitiesTab })}
      onQuickAddNote={handlers.openQuickNoteDialog}
      onViewModeChange={handlers.setHierarchyViewMode}
      onDisplayModeChange={displayMode => set({ displayMode })}
      onViewOnlyAction={handlers.showViewOnlyNotice}
      onOpenPreferences={() => handlers.openDialog("entityPreferences")}
      onLoadMoreTopLevel={handlers.loadMoreTopLevel}
      notice={
        <>
          <UnlistedIndividuals />
          <OutdatedInference />
          <NothingInferred />
        </>
      }
      failure={failure === undefined ? undefined : { reason: failure, onRetry: handlers.readShownList }}
      onExplainContradiction={isContradictory ? () => void handlers.explainInconsistency() : undefined}
    />
  )
}
