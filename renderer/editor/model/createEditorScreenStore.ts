import { createStore, type StateCreator, type StoreApi } from "zustand/vanilla"
import { addItemOperations } from "./addItem.ts"
import { annotationLabelOperations } from "./annotationLabels.ts"
import { annotationOperations } from "./annotations.ts"
import { changedListOperations } from "./changedLists.ts"
import { classHierarchyOperations } from "./classHierarchy.ts"
import { creationOperations } from "./creation.ts"
import { currentProjectOperations } from "./currentProject.ts"
import { deletionOperations } from "./deletion.ts"
import { draftModeOperations } from "./draftMode.ts"
import { draftOperations } from "./drafts.ts"
import { duplicateFileOperations } from "./duplicateFile.ts"
import { entityListOperations } from "./entityLists.ts"
import { exportOperations } from "./exports.ts"
import { hierarchySearchOperations } from "./hierarchySearch.ts"
import { importQueueOperations } from "./importQueue.ts"
import { inlineCreationOperations } from "./inlineCreation.ts"
import { leavingOperations } from "./leaving.ts"
import { loadingWatchdogOperations } from "./loadingWatchdog.ts"
import { metadataOperations } from "./metadata.ts"
import { movingOperations } from "./moving.ts"
import { navigationOperations } from "./navigation.ts"
import { noticeOperations } from "./notices.ts"
import { openingOperations } from "./opening.ts"
import { projectFileOperations } from "./projectFiles.ts"
import { projectListOperations } from "./projectLists.ts"
import { renamingOperations } from "./renaming.ts"
import { requestOperations } from "./requests.ts"
import { savingOperations } from "./saving.ts"
import { screenLifeOperations } from "./screenLife.ts"
import { shownKindOperations } from "./shownKind.ts"
import { startFields } from "./startFields.ts"
import { syncModeOperations } from "./syncMode.ts"
import type { EditorScreenInputs, EditorScreenModel } from "./types.ts"
import { unsavedChangesOperations } from "./unsavedChanges.ts"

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
