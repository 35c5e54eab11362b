/*
 * Builds the one store behind the editor screen out of the groups in `screenGroups`. Each group
 * may bring start values that belong to an ontology, start values that belong to the screen, and
 * operations; all of them are merged into one flat object, so their names must not collide. The
 * difference between the two kinds of values shows in `setCurrentProjectId`, which computes the
 * first kind anew and leaves the second alone. The effects of the groups are not started here:
 * `startEffects` does that for a finished store.
 */
import { createStore, type StoreApi } from "zustand/vanilla"
import { defaultEntityCreationPreferences } from "../../core/entityPreferences.tsx"
import { changesByOthersGroup } from "./changesByOthers.ts"
import { bulkWriteGroup } from "./codeView/bulkWrites.ts"
import { codeViewAssistantGroup } from "./codeView/codeViewAssistant.ts"
import { codeViewCitationGroup } from "./codeView/codeViewCitations.ts"
import { codeViewMergingGroup } from "./codeView/codeViewMerging.ts"
import { codeViewSavingGroup } from "./codeView/codeViewSaving.ts"
import { codeViewTextGroup } from "./codeView/codeViewText.ts"
import { collaborationPanelGroup } from "./collaborationPanel.ts"
import { dialogGroup } from "./dialogs.ts"
import { copyInUseGroup } from "./drafts/copyInUse.ts"
import { draftModeGroup } from "./drafts/draftMode.ts"
import { draftGroup } from "./drafts/drafts.ts"
import { leavingGroup } from "./drafts/leaving.ts"
import { pullStatusGroup } from "./drafts/pullStatus.ts"
import { savingGroup } from "./drafts/saving.ts"
import { unsavedChangesGroup } from "./drafts/unsavedChanges.ts"
import { editorTabGroup } from "./editorTabs.ts"
import { addItemGroup } from "./edits/addItem.ts"
import { annotationGroup } from "./edits/annotations.ts"
import { creationGroup } from "./edits/creation.ts"
import { deletionGroup } from "./edits/deletion.ts"
import { inlineCreationGroup } from "./edits/inlineCreation.ts"
import { movingGroup } from "./edits/moving.ts"
import { renamingGroup } from "./edits/renaming.ts"
import { duplicateFileGroup } from "./files/duplicateFile.ts"
import { exportGroup } from "./files/exports.ts"
import { fileOnDiskGroup } from "./files/fileOnDisk.ts"
import { importQueueGroup } from "./files/importQueue.ts"
import { loadingGroup } from "./files/loadingMarks.ts"
import { loadingWatchdogGroup } from "./files/loadingWatchdog.ts"
import { mergeGroup } from "./files/merging.ts"
import { metadataGroup } from "./files/metadata.ts"
import { openingGroup } from "./files/opening.ts"
import { projectFileGroup } from "./files/projectFiles.ts"
import { projectListGroup } from "./files/projectLists.ts"
import { screenLifeGroup, startProject } from "./files/screenLife.ts"
import { headerEditGroup } from "./header/headerEdits.ts"
import { importGroup } from "./header/imports.ts"
import { hostMessageGroup } from "./hostMessages.ts"
import { liveCursorGroup } from "./liveCursors.ts"
import { noticeGroup } from "./notices.ts"
import { pluginGroup } from "./plugins.ts"
import { consistencyGroup } from "./reasoner/consistency.ts"
import { dlQueryGroup } from "./reasoner/dlQuery.ts"
import { inferredTreeGroup } from "./reasoner/inferredTrees.ts"
import { reasonerGroup } from "./reasoner/reasonerRuns.ts"
import { releaseNotesGroup } from "./releaseNotes.ts"
import { requestGroup } from "./requests.ts"
import type { GroupParts, ScreenGroup } from "./screenGroup.ts"
import { startValues } from "./screenGroup.ts"
import { shortcutGroup } from "./shortcuts.ts"
import { annotationLabelGroup } from "./trees/annotationLabels.ts"
import { changedListGroup } from "./trees/changedLists.ts"
import { classHierarchyGroup } from "./trees/classHierarchy.ts"
import { classInstanceGroup } from "./trees/classInstances.ts"
import { entityListGroup } from "./trees/entityLists.ts"
import { entitySearchGroup } from "./trees/entitySearch.ts"
import { graphRequestGroup } from "./trees/graphRequests.ts"
import { hierarchySearchGroup } from "./trees/hierarchySearch.ts"
import { madeRowGroup } from "./trees/madeRows.ts"
import { navigationGroup } from "./trees/navigation.ts"
import { shownKindGroup } from "./trees/shownKind.ts"
import { tripleStoreGroup } from "./tripleStore.ts"
import { typedQueryGroup } from "./typedQueries.ts"
import type { CurrentProject, EditorScreenInputs, EditorScreenModel } from "./types.ts"

/** Everything that the model is made of. The effects run in this order. */
export const screenGroups = [
  requestGroup,
  noticeGroup,
  dialogGroup,
  editorTabGroup,
  shortcutGroup,
  hostMessageGroup,

  screenLifeGroup,
  loadingGroup,
  openingGroup,
  importQueueGroup,
  loadingWatchdogGroup,
  metadataGroup,
  projectListGroup,
  projectFileGroup,
  duplicateFileGroup,
  fileOnDiskGroup,
  exportGroup,
  mergeGroup,

  headerEditGroup,
  importGroup,

  classHierarchyGroup,
  entityListGroup,
  shownKindGroup,
  classInstanceGroup,
  hierarchySearchGroup,
  annotationLabelGroup,
  changedListGroup,
  madeRowGroup,
  changesByOthersGroup,
  liveCursorGroup,
  collaborationPanelGroup,
  navigationGroup,

  reasonerGroup,
  consistencyGroup,
  inferredTreeGroup,
  dlQueryGroup,
  entitySearchGroup,
  graphRequestGroup,

  addItemGroup,
  annotationGroup,
  creationGroup,
  deletionGroup,
  inlineCreationGroup,
  movingGroup,
  renamingGroup,

  unsavedChangesGroup,
  draftGroup,
  draftModeGroup,
  copyInUseGroup,
  pullStatusGroup,
  savingGroup,
  leavingGroup,

  bulkWriteGroup,
  codeViewTextGroup,
  codeViewSavingGroup,
  codeViewMergingGroup,
  codeViewAssistantGroup,
  codeViewCitationGroup,

  releaseNotesGroup,
  pluginGroup,
  typedQueryGroup,
  tripleStoreGroup,
] as const

/**
 * The vanilla store and not a hook, so effects and tests can call getState and setState on it
 * without React.
 */
export type EditorScreenStore = StoreApi<EditorScreenModel>

/**
 * Lies under what the caller passes, so that a caller names just the inputs it has. A key that is
 * passed with the value undefined still replaces the null here, because a spread copies it.
 */
const noInputs: EditorScreenInputs = {
  parentProjectId: null,
  projectName: null,
  selectedFileId: null,
  selectedFileName: null,
  user: null,
  collaboration: null,
  draftSettings: null,
  entityPreferences: defaultEntityCreationPreferences,
  savedEntityPreferences: null,
}

/**
 * Creates an independent store at each call. The inputs serve twice: as fields of the model, and
 * as the source from which groups derive their start values for the screen.
 */
export function createEditorScreenStore(inputs: Partial<EditorScreenInputs> = {}): EditorScreenStore {
  // Whatever the type of the model knows comes from the same list.
  const groups: readonly ScreenGroup<GroupParts>[] = screenGroups
  // Computes the values anew from an ontology's id, which may be null. Creation and
  // `setCurrentProjectId` share it, so an ontology opened later starts with the same fields as the
  // first one.
  const ofOntology = (projectId: string | null): Partial<EditorScreenModel> =>
    Object.assign({}, ...groups.map(group => startValues(group.ofOntology, projectId)))

  // The state does not exist before this function has returned. Groups may keep `get` for later,
  // but must not read from it while their operations are being built.
  return createStore<EditorScreenModel>()((set, get, store) => {
    // Worked out once and used twice below, for the field and for the start values, so that both
    // speak of the same ontology.
    const currentProjectId = startProject(inputs)
    const core: EditorScreenInputs & CurrentProject = {
      ...noInputs,
      ...inputs,
      currentProjectId,
      // Takes an id, null, or a function of the former id. This is where one ontology gives way to
      // another, and its order matters: compare, cancel, then replace.
      setCurrentProjectId(next) {
        const previous = get().currentProjectId
        const projectId = typeof next === "function" ? next(previous) : next
        // From p to p nothing happens, and the count of pull requests or a conflict stays on the
        // screen. From p to p--other both go back to their start values.
        if (projectId === previous) return
        // Cancelled while the state still describes the ontology that the requests were made for.
        // An answer that came after the reset could otherwise be written into the new one.
        get().cancelAllRequests()
        // One single call, so no subscriber sees the new id beside the old trees. The id comes
        // last, so no group can override it. Fields from `ofScreen` are not named here and
        // therefore keep their values, such as the chosen entities tab.
        set({ ...ofOntology(projectId), currentProjectId: projectId })
      },
    }
    // Later sources win over earlier ones, and a group without operations yields undefined, which
    // Object.assign skips. The spread lists make the result `any`, so the compiler does not notice
    // here when a field of the model is supplied by no group.
    return Object.assign(
      core,
      ofOntology(currentProjectId),
      ...groups.map(group => startValues(group.ofScreen, inputs)),
      ...groups.map(group => group.operations?.(set, get, store)),
    )
  })
}
