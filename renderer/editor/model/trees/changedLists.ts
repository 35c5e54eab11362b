import type { AppliedChange, ListName } from "../../../../protocol/changes.ts"
import { subscribeCommittedChanges } from "../../../core/committedChanges.ts"
import { entityReaders, renamedTo } from "../../../entities/entityReaders.ts"
import { markStaleBelow } from "../../../ontology/classTree.ts"
import { findNode, pathToNode } from "../../../ontology/entityTree.ts"
import { showsCopy } from "../access.ts"
import { isFileOpenInProgress } from "../files/isFileOpenInProgress.ts"
import { withCountsOf } from "../files/metadata.ts"
import type { ScreenGroup } from "../screenGroup.ts"
import type { EditorScreenModel } from "../types.ts"
import { sourceData } from "./hierarchySources.ts"

interface ChangedListGroup {
  readonly ofOntology: {
    /** That of the change whose counts are shown: others' changes arrive in any order. */
    readonly countedVersion: number
    /** What is to be read anew once the changes come to rest. */
    readonly outdatedLists: readonly OutdatedList[]
  }
  readonly operations: {
    /** Reads anew what a change has made out of date, those that come together as one; anything, without a change. */
    followChange(change?: AppliedChange, isRemote?: boolean): Promise<void>
  }
}

/** Of the class tree it is mostly known which parts are out of date. */
type OutdatedList = ListName | "changedClasses"

/** `parents` are the classes below which the tree differs. */
type Refresher = (model: EditorScreenModel, parents: ReadonlySet<string>) => Promise<unknown>

const listRefreshers: Readonly<Record<OutdatedList, Refresher>> = {
  classes: model => model.refreshClassHierarchy(),
  changedClasses: (model, parents) => model.readClassesInSight(parents),
  properties: model => model.refreshProperties(),
  annotationProperties: model => model.refreshAnnotationProperties(),
  individuals: model => model.refreshIndividuals(),
  datatypes: model => model.refreshDatatypes(),
  header: model => model.refreshMetadataSilently(),
}
const everyList: readonly OutdatedList[] = [
  "classes",
  "properties",
  "annotationProperties",
  "individuals",
  "datatypes",
  "header",
]

const settleTime = 400
/** What others change has waited already. */
const remoteSettleTime = 200
const openingPoll = 200

function isNewest({ version }: AppliedChange, { countedVersion, metadata }: EditorScreenModel): boolean {
  return version >= Math.max(countedVersion, metadata?.sourceVersion ?? 0)
}

/** Whether the selected entity has a row: it is there and everything above it is expanded. */
function isSelectionShown(model: EditorScreenModel): boolean {
  const path = pathToNode(sourceData(model), model.selectedItem?.id ?? "")
  const open = new Set(model.openNodes())
  return path.length > 0 && path.slice(0, -1).every(({ id }) => open.has(id))
}

export const changedListGroup: ScreenGroup<ChangedListGroup> = {
  ofOntology: { countedVersion: 0, outdatedLists: [] },
  operations: (set, get) => {
    /** The selected entity, if it had a row before the changes. */
    let shownBefore: string | undefined
    let changedParents = new Set<string>()

    return {
      async followChange(change, isRemote = false) {
        const parents = change?.parents && new Set(change.parents)
        const lists: readonly OutdatedList[] = change
          ? change.lists.map(list => (list === "classes" && parents ? "changedClasses" : list))
          : everyList
        get().forgetAnnotationLabels(change?.iris)
        if (change && isNewest(change, get()))
          set(model => ({ ...withCountsOf(change.counts)(model), countedVersion: change.version }))
        // The header brings the counts, also those of a restored backup, whose versions begin anew.
        else if (lists.includes("header")) set({ countedVersion: 0 })
        const { warnings } = change ?? {}
        set(({ metadata }) => ({
          isMetadataOutdated: true,
          ...(metadata && warnings && { metadata: { ...metadata, warnings } }),
        }))
        if (lists.length === 0) return
        for (const parent of parents ?? []) changedParents.add(parent)
        if (get().outdatedLists.length === 0)
          shownBefore = isSelectionShown(get()) ? get().selectedItem?.id : undefined
        set(({ outdatedLists, classHierarchy }) => ({
          outdatedLists: [...new Set([...outdatedLists, ...lists])],
          classesChangedAt: Date.now(),
          ...(parents && { classHierarchy: markStaleBelow(classHierarchy, parents) }),
        }))
        const { pause } = get().startRequest({ name: "changedLists" })
        if (!(await pause(isRemote ? remoteSettleTime : settleTime))) return
        // Refreshes are ignored while a file is being opened, but this change came after the file was read.
        while (isFileOpenInProgress(get())) if (!(await pause(openingPoll))) return
        const { outdatedLists } = get()
        set({ outdatedLists: [] })
        await refresh(outdatedLists)
      },
    }

    async function refresh(lists: readonly OutdatedList[]): Promise<void> {
      const request = get().startRequest({ forSelection: true })
      const parents = changedParents
      changedParents = new Set()
      const wasShown = shownBefore !== undefined && get().selectedItem?.id === shownBefore
      await Promise.all(
        lists.map(list =>
          listRefreshers[list](get(), parents).catch(error =>
            console.error(`[Dashboard] Could not read the ${list} after a change:`, error),
          ),
        ),
      )
      const { selectedItem, entitiesTab: kind } = get()
      if (!wasShown || !selectedItem || !request.isCurrent()) return
      // A class that has lost a parent may stand where the tree is not loaded.
      if (await get().revealEntity(selectedItem.id)) {
        // Undoing a new name gives an entity the old one back.
        const latest = findNode(sourceData(get()), selectedItem.id)
        if (latest && latest.label !== selectedItem.label)
          request.set({ selectedItem: { ...selectedItem, label: latest.label } })
        return
      }
      const subject = {
        copy: request.copy,
        kind,
        iri: selectedItem.id,
        viewMode: "asserted",
      } as const
      const reading = entityReaders[kind].read({ ...subject, selectedReasoner: "" }, request.signal)
      const iri = await reading.then(() => undefined, renamedTo)
      if (!request.isCurrent()) return
      if (iri) get().updateItemInState({ id: iri, iri }, false, selectedItem.id, kind)
      else set({ selectedItem: null })
    }
  },
  effects: [
    {
      reads: model => [model.currentProjectId],
      run: ({ currentProjectId }, store) =>
        subscribeCommittedChanges(({ projectId, change, isRemote, draft }) => {
          if (projectId === currentProjectId && showsCopy(store.getState(), draft))
            void store.getState().followChange(change, isRemote)
        }),
    },
  ],
}
