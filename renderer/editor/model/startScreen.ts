import { onPageEvent } from "../../../protocol/pageEvents.ts"
import {
  cancelReasonerSnapshots,
  invalidateReasonerSnapshots,
  watchReasonerSnapshotInvalidation,
} from "../../editing/reasonerSnapshots.ts"
import { OWL_THING } from "../../entities/classItem.ts"
import type { EditorScreenStore } from "./createEditorScreenStore.ts"
import { draftModeEffects } from "./drafts/draftMode.ts"
import { leavingEffects } from "./drafts/leaving.ts"
import { unsavedChangesEffects } from "./drafts/unsavedChanges.ts"
import { type ScreenEffect, startEffects } from "./effects.ts"
import { exportEffects } from "./files/exports.ts"
import { importQueueEffects } from "./files/importQueue.ts"
import { loadingWatchdogEffects } from "./files/loadingWatchdog.ts"
import { screenLifeEffects } from "./files/screenLife.ts"
import { hostMessageEffects } from "./hostMessages.ts"
import { shortcutEffects } from "./shortcuts.ts"
import { annotationLabelEffects } from "./trees/annotationLabels.ts"
import { changedListEffects } from "./trees/changedLists.ts"
import { hierarchySearchEffects } from "./trees/hierarchySearch.ts"
import { navigationEffects } from "./trees/navigation.ts"
import { shownKindEffects } from "./trees/shownKind.ts"

const effects: readonly ScreenEffect[] = [
  {
    reads: model => [model.collaboration, model.currentProjectId],
    run: ({ collaboration, currentProjectId }) => void collaboration?.setCurrentProject(currentProjectId),
  },
  {
    reads: model => [model.user],
    run({ user }) {
      // A code editor around the page reads who works here.
      if (!user) delete window.vscodeUser
      else window.vscodeUser = { id: user.userId, email: user.email, username: user.username }
    },
  },
  {
    reads: model => [model.classHierarchy],
    run({ classHierarchy: [root], expandedNodes }, store) {
      if (root?.id !== OWL_THING || !root.children?.length || expandedNodes.includes(OWL_THING)) return
      store.setState({ expandedNodes: [...expandedNodes, OWL_THING] })
    },
  },
  ...screenLifeEffects,
  ...shownKindEffects,
  ...hierarchySearchEffects,
  ...annotationLabelEffects,
  ...importQueueEffects,
  ...unsavedChangesEffects,
  ...changedListEffects,
  ...draftModeEffects,
  ...shortcutEffects,
  ...hostMessageEffects,
  ...exportEffects,
  ...leavingEffects,
  ...navigationEffects,
  ...loadingWatchdogEffects,
]

/** Brings the screen to life when it is shown, and gives what ends it. */
export function startScreen(store: EditorScreenStore): () => void {
  const { toggleNode, showViewOnlyNotice, cancelAllRequests } = store.getState()
  store.setState({ isMounted: true })
  const endings = [
    startEffects(store, effects),
    watchReasonerSnapshotInvalidation(),
    onPageEvent("kelvarin:view-only-blocked", showViewOnlyNotice),
  ]
  window.toggleNode = toggleNode

  return () => {
    for (const end of endings) end()
    cancelAllRequests()
    store.setState({ isMounted: false, isOpeningFile: false, fileLoadInFlight: false })
    cancelReasonerSnapshots()
    invalidateReasonerSnapshots()
    // A newer screen may have put its own there.
    if (window.toggleNode === toggleNode) delete window.toggleNode
  }
}
