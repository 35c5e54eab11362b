/*
 * Gathers from the editor screen's model what the entity editor needs, both values and actions,
 * and hands it on as props. Without an open project it offers to open a file instead. The tab
 * chosen in the editor is written back to the store under the kind of entity, so each kind keeps
 * its own choice. The picker is opened as a dialog of the screen.
 */
import { FolderOpen } from "lucide-react"
import type { EntityName } from "../../../protocol/entities.ts"
import { EntityEditorPanel } from "../../entities/EntityEditorPanel.tsx"
import { Button } from "../../ui/Button.tsx"
import { classNames } from "../../ui/classNames.ts"
import { EmptyState } from "../../ui/EmptyState.tsx"
import { isViewOnly } from "../model/access.ts"
import { useEditorScreen, useEditorScreenStore } from "../model/EditorScreenContext.ts"
import { selectedEntity } from "../model/trees/heldEntities.ts"
import { viewModeOf } from "../model/trees/hierarchySources.ts"
import type { EditorScreenModel } from "../model/types.ts"

/** The editor of the selected entity, or of an individual that is shown beside it, given what it asks of the screen. */
export function EntityPane({ individual }: { readonly individual?: EntityName }) {
  const store = useEditorScreenStore()
  const isOntologyOpen = useEditorScreen(model => model.currentProjectId !== null)
  // Everything that depends on the kind is derived from the one entitiesTab worked out here, so
  // that view mode, chosen tab and the write in onChooseTab agree.
  const props = useEditorScreen(model => {
    // A given individual fixes the kind, whatever the hierarchy shows at the time. With Classes
    // chosen there, the individual beside it still gets the view mode and the remembered tab of
    // Individuals.
    const entitiesTab = individual ? "Individuals" : model.entitiesTab
    return {
      selectedItem: individual ?? selectedEntity(model),
      entitiesTab,
      copy: model.copy,
      objectProperties: model.objectProperties,
      dataProperties: model.dataProperties,
      viewMode: entitiesTab === "Individuals" ? viewModeOfIndividuals(model) : viewModeOf(model),
      selectedReasoner: model.selectedReasoner,
      isViewOnly: isViewOnly(model),
      onUpdate: model.updateItemInState,
      onAddAnnotation: model.openAddAnnotationDialog,
      onEditAnnotation: model.openEditAnnotationDialog,
      onDeleteAnnotation: model.deleteEntityAnnotation,
      onRefreshProperties: model.refreshProperties,
      onViewOnlyAction: model.showViewOnlyNotice,
      chosenTab: model.chosenEntityTabs[entitiesTab],
    }
  })
  // This return has to stay below the hooks above, which React needs to run in the same order on
  // each render.
  if (!isOntologyOpen) {
    return (
      <EmptyState
        className="flex-1"
        icon={<FolderOpen size={40} strokeWidth={1.25} />}
        title="No ontology is open"
        actions={<Button onClick={() => store.getState().openDialog("openFile")}>Open a file</Button>}
      />
    )
  }
  return (
    // Below the tree, in a narrow window, an entity's editor is as tall as the screen.
    <div
      className={classNames(
        "flex min-w-0 shrink-0 flex-col md:h-auto md:min-h-0 md:flex-1 md:shrink",
        props.selectedItem && "h-full",
      )}
    >
      <EntityEditorPanel
        {...props}
        onChooseTab={tab =>
          store.setState(({ chosenEntityTabs }) => ({
            chosenEntityTabs: { ...chosenEntityTabs, [props.entitiesTab]: tab },
          }))
        }
        openPicker={draw =>
          store.getState().openDialog("picker", { draw, entityId: props.selectedItem?.id ?? "" })
        }
      />
    </div>
  )
}

/** What follows about an individual stands beside what is stated, whichever list it was chosen from. */
function viewModeOfIndividuals({ reasonerBundle }: EditorScreenModel) {
  // Anything follows from an inconsistent ontology, so its inferences would say nothing about the
  // individual. Without a reasoner's result there is nothing inferred to show either. Both cases
  // fall back to what is asserted.
  return reasonerBundle && !reasonerBundle.inconsistent ? "inferred" : "asserted"
}
