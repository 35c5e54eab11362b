import { createStore, type StateCreator, type StoreApi } from "zustand/vanilla"
import { currentProjectOperations } from "./currentProject.ts"
import { draftModeOperations } from "./drafts/draftMode.ts"
import { draftOperations } from "./drafts/drafts.ts"
import { leavingOperations } from "./drafts/leaving.ts"
import { savingOperations } from "./drafts/saving.ts"
import { syncModeOperations } from "./drafts/syncMode.ts"
import { unsavedChangesOperations } from "./drafts/unsavedChanges.ts"
import { addItemOperations } from "./edits/addItem.ts"
import { annotationOperations } from "./edits/annotations.ts"
import { creationOperations } from "./edits/creation.ts"
import { deletionOperations } from "./edits/deletion.ts"
import { inlineCreationOperations } from "./edits/inlineCreation.ts"
import { movingOperations } from "./edits/moving.ts"
import { renamingOperations } from "./edits/renaming.ts"
import { duplicateFileOperations } from "./files/duplicateFile.ts"
import { exportOperations } from "./files/exports.ts"
import { importQueueOperations } from "./files/importQueue.ts"
import { loadingWatchdogOperations } from "./files/loadingWatchdog.ts"
import { metadataOperations } from "./files/metadata.ts"
import { openingOperations } from "./files/opening.ts"
import { projectFileOperations } from "./files/projectFiles.ts"
import { projectListOperations } from "./files/projectLists.ts"
import { screenLifeOperations } from "./files/screenLife.ts"
import { noticeOperations } from "./notices.ts"
import { requestOperations } from "./requests.ts"
import { startFields } from "./startFields.ts"
import { annotationLabelOperations } from "./trees/annotationLabels.ts"
import { changedListOperations } from "./trees/changedLists.ts"
import { classHierarchyOperations } from "./trees/classHierarchy.ts"
import { entityListOperations } from "./trees/entityLists.ts"
import { hierarchySearchOperations } from "./trees/hierarchySearch.ts"
import { navigationOperations } from "./trees/navigation.ts"
import { shownKindOperations } from "./trees/shownKind.ts"
import type { EditorScreenInputs, EditorScreenModel } from "./types.ts"

export type EditorScreenStore = StoreApi<EditorScreenModel>

/** A file's share of the store's operations: given `set` and `get`, it returns them. */
export type OperationGroup<Operations> = StateCreator<EditorScreenModel, [], [], Operations>

export function createEditorScreenStore(inputs: Partial<EditorScreenInputs> = {}): EditorScreenStore {
  return createStore<EditorScreenModel>()((...tools) => ({
    ...startFields(inputs),
    ...requestOperations(...tools),
    ...currentProjectOperations(...tools),
    ...noticeOperations(...tools),
    ...classHierarchyOperations(...tools),
    ...entityListOperations(...tools),
    ...shownKindOperations(...tools),
    ...hierarchySearchOperations(...tools),
    ...annotationLabelOperations(...tools),
    ...metadataOperations(...tools),
    ...openingOperations(...tools),
    ...syncModeOperations(...tools),
    ...draftOperations(...tools),
    ...projectListOperations(...tools),
    ...projectFileOperations(...tools),
    ...duplicateFileOperations(...tools),
    ...importQueueOperations(...tools),
    ...loadingWatchdogOperations(...tools),
    ...screenLifeOperations(...tools),
    ...navigationOperations(...tools),
    ...leavingOperations(...tools),
    ...addItemOperations(...tools),
    ...annotationOperations(...tools),
    ...changedListOperations(...tools),
    ...creationOperations(...tools),
    ...deletionOperations(...tools),
    ...draftModeOperations(...tools),
    ...inlineCreationOperations(...tools),
    ...movingOperations(...tools),
    ...renamingOperations(...tools),
    ...savingOperations(...tools),
    ...unsavedChangesOperations(...tools),
    ...exportOperations(...tools),
  }))
}
