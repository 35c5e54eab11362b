import {
  committedChangeCategories,
  type EntityCategory,
  subscribeCommittedChanges,
} from "../../../core/committedChanges.ts"
import { findNode, pathToNode } from "../../../ontology/entityTree.ts"
import { isFileOpenInProgress } from "../files/isFileOpenInProgress.ts"
import type { ScreenGroup } from "../screenGroup.ts"
import type { EditorScreenModel } from "../types.ts"
import { sourceData } from "./hierarchySources.ts"

export interface ChangedListGroup {
  /** What is to be read anew once the changes come to rest. */
  readonly ofOntology: { readonly outdatedLists: readonly ListName[] }
  readonly operations: {
    /** Notes what a change has made out of date; many changes that come together are followed once. */
    listsChanged(categories: readonly ListName[]): Promise<void>
    /** Reads anew what a change has made out of date. */
    refreshLists(categories: readonly ListName[]): Promise<void>
  }
}

type ListName = EntityCategory | "header"

const refreshers: Readonly<Record<ListName, (model: EditorScreenModel) => Promise<unknown>>> = {
  classes: model => model.refreshClassHierarchy(),
  properties: model => model.refreshProperties(),
  annotationProperties: model => model.refreshAnnotationProperties(),
  individuals: model => model.refreshIndividuals(),
  datatypes: model => model.refreshDatatypes(),
  header: model => model.refreshMetadataSilently(),
}
const everyList = Object.keys(refreshers) as ListName[]

const SETTLE_TIME = 400
const OPENING_POLL = 200

/** Whether the selected entity has a row: it is there and everything above it is expanded. */
function isSelectionShown(model: EditorScreenModel): boolean {
  const path = pathToNode(sourceData(model), model.selectedItem?.id ?? "")
  const open = new Set(model.openNodes())
  return path.length > 0 && path.slice(0, -1).every(({ id }) => open.has(id))
}

export const changedListGroup: ScreenGroup<ChangedListGroup> = {
  ofOntology: { outdatedLists: [] },
  operations: (set, get) => ({
    async listsChanged(categories) {
      if (categories.length === 0) return
      set(({ outdatedLists }) => ({ outdatedLists: [...new Set([...outdatedLists, ...categories])] }))
      const { pause } = get().startRequest({ name: "changedLists" })
      if (!(await pause(SETTLE_TIME))) return
      const { outdatedLists } = get()
      set({ outdatedLists: [] })
      await get().refreshLists(outdatedLists)
    },

    async refreshLists(categories) {
      // Refreshes are ignored while a file is being opened, but this change came after the file was read.
      const { pause } = get().startRequest()
      while (isFileOpenInProgress(get())) if (!(await pause(OPENING_POLL))) return
      const request = get().startRequest({ forSelection: true })
      const wasShown = isSelectionShown(get())
      await Promise.all(
        categories.map(category =>
          refreshers[category](get()).catch(error =>
            console.error(`[Dashboard] Could not read the ${category} after a change:`, error),
          ),
        ),
      )
      const { selectedItem } = get()
      if (!wasShown || !selectedItem || !request.isCurrent()) return
      // A class that has lost a parent may stand where the tree is not loaded.
      const exists = await get().revealEntity(selectedItem.id)
      request.set(model => {
        const selected = model.selectedItem
        if (!selected) return {}
        // Undoing its creation takes an entity away; undoing a new name gives it the old one back.
        const latest = findNode(sourceData(model), selected.id)
        if (!exists) return { selectedItem: null }
        return !latest || latest.label === selected.label
          ? {}
          : { selectedItem: { ...selected, label: latest.label } }
      })
    },
  }),
  effects: [
    {
      reads: model => [model.currentProjectId],
      run: ({ currentProjectId }, store) =>
        subscribeCommittedChanges(change => {
          if (change.projectId !== currentProjectId) return
          // A step back or forward does not say what it changes.
          const affected = change.direction === "APPLY" ? committedChangeCategories(change) : everyList
          void store.getState().listsChanged(affected)
        }),
    },
  ],
}
