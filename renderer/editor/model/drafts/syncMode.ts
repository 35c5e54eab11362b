/*
 * Decides whether edits of the opened project go straight to everybody or into a private draft.
 * The choice lives in local storage, in the screen state and in `mutationService`; `apply` keeps
 * the last two in step. `restoreSyncMode` sets a mode at once from what is known locally, then
 * `followPreferredMode` and `decideSyncMode` may correct it after waiting for answers, and both
 * check after the wait that they still have a say. The effects watch the user's rights: one leaves
 * the draft of somebody who may only view, the other blocks public edits where a draft is
 * required.
 */
import { localStore } from "../../../core/browserStorage.ts"
import { announceUnknownChanges } from "../../../core/committedChanges.ts"
import { isDesktopApp } from "../../../core/hostEnvironment.ts"
import { preferencesService, type SyncMode } from "../../../core/preferencesService.ts"
import { userScopedKey } from "../../../core/session/sessionCleanup.ts"
import { mutationService } from "../../../editing/mutationService.ts"
import { draftMode, isViewOnly, mustUseDraft } from "../access.ts"
import { currentUserId } from "../readParameters.ts"
import type { ScreenRequest } from "../requests.ts"
import type { ScreenGroup } from "../screenGroup.ts"
import type { ProjectEntry } from "../types.ts"

/** Whether the user's edits of the opened ontology go to everybody or to a private draft. */
interface SyncModeGroup {
  /**
   * False until `decideSyncMode` has set it, so false can also mean that nobody has looked yet.
   */
  readonly ofOntology: {
    readonly isFileShared: boolean
  }
  readonly ofScreen: {
    /** Follows `mutationService`, which sends the edits there. */
    readonly syncMode: SyncMode
  }
  readonly operations: {
    /** The user's stored choice, before anything is read: it decides which version is read. */
    restoreSyncMode(projectId: string): void
    /** Whoever has worked in a draft on another computer goes on there. */
    followPreferredMode(request: ScreenRequest): Promise<void>
    /** Without a choice, an ontology outside a project is edited as its sharing suggests. */
    decideSyncMode(request: ScreenRequest): Promise<void>
    /** Shows what everybody sees. The stored choice stays, for whoever may edit again. */
    leaveDraft(): void
  }
}

function storageKey(projectId: string): string {
  return userScopedKey(`kelvarin_sync_mode_${projectId}`)
}

/**
 * Null means that no choice was made. Any stored text other than "public" counts as "private", so
 * a damaged entry does not send edits to everybody.
 */
function storedSyncMode(projectId: string): SyncMode | null {
  const stored = localStore.get(storageKey(projectId))
  if (!stored) return null
  return stored === "public" ? "public" : "private"
}

/**
 * Writes the choice only. The running mode stays as it is until `apply` or `change` is called.
 */
export function storeSyncMode(projectId: string, mode: SyncMode): void {
  localStore.set(storageKey(projectId), mode)
}

export const syncModeGroup: ScreenGroup<SyncModeGroup> = {
  ofOntology: { isFileShared: false },
  ofScreen: { syncMode: "public" },
  operations: (set, get) => {
    function apply(syncMode: SyncMode): void {
      // The service is switched before the state, so whatever reacts to the new `syncMode` finds
      // edits already going to the right place.
      mutationService.setRealTimeSync(syncMode === "public")
      set({ syncMode })
    }

    // For a project that is already on screen: beyond `apply`, it announces that the content may
    // differ in unknown ways and counts the draft anew. It does not store the mode;
    // `followPreferredMode` does that beforehand.
    function change(projectId: string, syncMode: SyncMode): void {
      apply(syncMode)
      announceUnknownChanges(projectId, syncMode === "private")
      void get().updateDraftCount()
    }

    return {
      restoreSyncMode(projectId) {
        // With no stored choice, a filled class tree means that something is already shown, so its
        // mode is kept: "private" with a loaded tree stays "private", while with an empty tree it
        // becomes "public".
        const { classHierarchy, syncMode } = get()
        // A reload must not send edits elsewhere for the time that it takes.
        apply(storedSyncMode(projectId) ?? (classHierarchy.length > 0 ? syncMode : "public"))
      },

      async followPreferredMode({ projectId, answer }) {
        if (isDesktopApp() || storedSyncMode(projectId)) return
        const preferred = await answer(preferencesService.getSyncMode(projectId))
        // Storage is asked a second time because the user may have chosen while the answer was on
        // its way, and that choice must not be overwritten.
        if (!preferred || storedSyncMode(projectId)) return
        storeSyncMode(projectId, preferred)
        if (preferred !== get().syncMode) change(projectId, preferred)
      },

      leaveDraft() {
        const { currentProjectId } = get()
        if (currentProjectId) change(currentProjectId, "public")
      },

      async decideSyncMode(request) {
        const { projectId } = request
        const lists = await get().fetchProjects()
        if (!request.isCurrent()) return
        const { user, parentProjectId, draftSettings } = get()
        const hasWorkspace = isDesktopApp() || parentProjectId !== null || Boolean(user?.workspaceId)
        // Without lists the project counts as not shared here, but `defaultMode` is told that they
        // are missing and then answers "private".
        const isFileShared = lists !== null && isShared(projectId, lists)
        set({ isFileShared })

        // A stored choice comes first, even for a shared file: stored "private" stays "private".
        // Only without one do workspace and sharing decide, and `defaultMode` is asked last.
        const syncMode =
          storedSyncMode(projectId) ??
          (!hasWorkspace || isFileShared ? "public" : await defaultMode(projectId, lists !== null))
        if (!request.isCurrent()) return
        // Has to be worked out before `apply`, which overwrites the `syncMode` it compares with;
        // afterwards it would be false in every case.
        const hasShownOtherVersion = !isDesktopApp() && syncMode !== get().syncMode
        apply(syncMode)
        if (hasShownOtherVersion) {
          // What is on screen was read in the other mode, so it is fetched again, and the draft
          // steps below are left out of this run.
          void get().fetchData(projectId, false, undefined, true)
          return
        }

        if (!hasWorkspace) {
          draftSettings?.resetDraftSettings()
          return
        }
        const userId = currentUserId(get())
        if (syncMode === "private" && !isFileShared) void get().ensureDraftCopy(projectId, userId)
        void draftSettings?.loadDraftSettings(projectId, userId)
      },
    }
  },
  effects: [
    {
      reads: model => [draftMode(model) && isViewOnly(model)],
      run(model) {
        if (draftMode(model) && isViewOnly(model)) model.leaveDraft()
      },
    },
    {
      reads: model => [model.syncMode === "public" && mustUseDraft(model)],
      run(model) {
        const isShut = model.syncMode === "public" && mustUseDraft(model)
        mutationService.setDraftRequired(isShut, model.showDraftRequiredNotice)
        // Lifts the block again, so that the requirement does not outlast the state it was set
        // for.
        return () => mutationService.setDraftRequired(false)
      },
    },
  ],
}

/** The desktop has one user, whose unsaved edits are a draft of the file. */
async function defaultMode(projectId: string, areListsKnown: boolean): Promise<SyncMode> {
  if (isDesktopApp() || !areListsKnown) return "private"
  const preferred = await preferencesService.getSyncMode(projectId)
  // Stored so that the next opening finds it locally. The fallback "public" is not stored, so the
  // service is asked again next time.
  if (preferred) storeSyncMode(projectId, preferred)
  return preferred ?? "public"
}

/**
 * An owner alone counts as one member, so a `memberCount` of 1 is not shared and 2 is. A project
 * found in neither list is not shared.
 */
function isShared(projectId: string, { myFiles, sharedFiles }: FileLists): boolean {
  const own = myFiles.find(({ id }) => id === projectId)
  return (
    sharedFiles.some(({ id }) => id === projectId) ||
    Boolean(own?.sharedWith?.length) ||
    (own?.memberCount ?? 0) > 1 ||
    (own?.members?.length ?? 0) > 1
  )
}

export interface FileLists {
  readonly myFiles: readonly ProjectEntry[]
  readonly sharedFiles: readonly ProjectEntry[]
}
