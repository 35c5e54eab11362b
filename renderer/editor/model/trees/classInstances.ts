import type { EntityName } from "../../../../protocol/entities.ts"
import { apiErrorText } from "../../../core/apiErrorText.ts"
import { notificationService } from "../../../core/notificationService.ts"
import { mutationService } from "../../../editing/mutationService.ts"
import { isViewOnly } from "../access.ts"
import type { ScreenGroup } from "../screenGroup.ts"
import { askAboutNotes } from "./askAboutNotes.ts"

/** What the tab "Individuals by class" shows. The list itself lasts as long as the tab is shown. */
interface ClassInstanceGroup {
  readonly ofOntology: {
    /** The class that is selected in the tree; remembered while the screen shows entities of another kind. */
    readonly instancesClass: EntityName | null
    readonly selectedInstance: EntityName | null
    readonly instanceFilterText: string
    readonly instanceScope: InstanceScope
  }
  readonly operations: {
    /** The individual stays; it only is none of the class any more. Says whether that worked. */
    removeInstanceFromClass(individual: EntityName): Promise<boolean>
  }
}

export type InstanceScope = "direct" | "inferred" | "all"

/** Every class starts with these. */
const ofClass = { selectedInstance: null, instanceFilterText: "", instanceScope: "direct" } as const

export const classInstanceGroup: ScreenGroup<ClassInstanceGroup> = {
  ofOntology: { instancesClass: null, ...ofClass },
  operations: (_set, get) => ({
    async removeInstanceFromClass({ id }) {
      const { currentProjectId, copy, instancesClass } = get()
      if (!currentProjectId || !instancesClass) return false
      if (isViewOnly(get())) {
        get().showViewOnlyNotice()
        return false
      }
      try {
        const removal = { type: "removeClassAssertion", iri: id, classIri: instancesClass.id } as const
        await mutationService.applyMutations(copy, [removal])
        return true
      } catch (error) {
        console.error("[Dashboard] Failed to remove class assertion:", error)
        notificationService.error("Remove Failed", apiErrorText(error, "Could not remove class assertion."))
        return false
      }
    },
  }),
  effects: [
    {
      reads: model => [model.activeEditorTab, model.entitiesTab, model.selectedItem],
      run({ activeEditorTab, entitiesTab, selectedItem, instancesClass }, store) {
        if (activeEditorTab !== "IndividualsByClass") return
        // The tab has the class tree of the Entities tab, with all that can be done in it.
        if (entitiesTab !== "Classes") {
          store.setState({ entitiesTab: "Classes", selectedItem: instancesClass })
        } else if (selectedItem !== instancesClass) {
          store.setState({
            instancesClass: selectedItem,
            // The same class may only have another name.
            ...(selectedItem?.id !== instancesClass?.id && ofClass),
          })
        }
      },
    },
    {
      reads: ({ currentProjectId, selectedInstance }) => [currentProjectId, selectedInstance?.id],
      run({ currentProjectId, selectedInstance: left, instancesClass }, store) {
        return () => {
          const model = store.getState()
          if (!left || model.currentProjectId !== currentProjectId || model.selectedInstance?.id === left.id)
            return
          const there = { instancesClass, selectedItem: instancesClass, selectedInstance: left }
          askAboutNotes(model, "Individuals", left, () => store.setState(there))
        }
      },
    },
  ],
}
