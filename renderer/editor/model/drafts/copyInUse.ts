import { localStore } from "../../../core/browserStorage.ts"
import { announceUnknownChanges } from "../../../core/committedChanges.ts"
import { isDesktopApp } from "../../../core/hostEnvironment.ts"
import { type OntologyCopy, unknownCopy } from "../../../core/ontologyCopy.ts"
import { preferencesService, type SyncMode } from "../../../core/preferencesService.ts"
import { userScopedKey } from "../../../core/session/sessionCleanup.ts"
import { isViewOnly } from "../access.ts"
import { currentUserId } from "../readParameters.ts"
import type { ScreenRequest } from "../requests.ts"
import type { ScreenGroup } from "../screenGroup.ts"
import type { ProjectEntry } from "../types.ts"

/** Whether the user works on what everybody sees or in a private draft. */
interface CopyInUseGroup {
  readonly ofOntology: {
    /**
     * What the screen shows and edits. It stays `unknownCopy` until it is known where the user has worked before: nothing is read or
     * edited until then.
     */
    readonly copy: OntologyCopy
    readonly isFileShared: boolean
    /** The user worked in the draft until they could only read. */
    readonly hasLostDraft: boolean
  }
  readonly operations: {
    /** Finds out where the user has worked before, on this computer or another. Reading again changes nothing. */
    findCopy(request: ScreenRequest): Promise<void>
    /** Turns the screen to the user's draft or to what everybody sees. What was edited before belongs to the former copy. */
    showCopy(copy: OntologyCopy): void
    /** The same, also for the next time. */
    chooseCopy(copy: OntologyCopy): void
    /** For an ontology outside a project. */
    readSharing(request: ScreenRequest): Promise<void>
  }
}

function storageKey(projectId: string): string {
  return userScopedKey(`kelvarin_sync_mode_${projectId}`)
}

function storedSyncMode(projectId: string): SyncMode | null {
  const stored = localStore.get(storageKey(projectId))
  if (!stored) return null
  return stored === "public" ? "public" : "private"
}

async function preferredSyncMode(projectId: string): Promise<SyncMode> {
  const stored = storedSyncMode(projectId)
  if (stored) return stored
  const preferred = await preferencesService.getSyncMode(projectId)
  if (preferred) localStore.set(storageKey(projectId), preferred)
  return preferred ?? "public"
}

export const copyInUseGroup: ScreenGroup<CopyInUseGroup> = {
  ofOntology: { copy: unknownCopy, isFileShared: false, hasLostDraft: false },
  operations: (set, get) => ({
    async findCopy(request) {
      const { projectId } = request
      if (get().copy.projectId === projectId) return
      // The desktop has one working copy, and one user.
      const mode = isDesktopApp() ? "public" : await request.answer(preferredSyncMode(projectId))
      if (mode) request.set({ copy: { projectId, isDraft: mode === "private" } })
    },

    showCopy(copy) {
      set({ copy })
      // The draft may differ from the shared ontology anywhere.
      announceUnknownChanges(copy.projectId, copy.isDraft)
      void get().updateDraftCount()
    },

    chooseCopy(copy) {
      const { projectId, isDraft } = copy
      const mode = isDraft ? "private" : "public"
      localStore.set(storageKey(projectId), mode)
      preferencesService.saveSyncMode(projectId, mode)
      get().showCopy(copy)
    },

    async readSharing(request) {
      const { projectId } = request
      const lists = await get().fetchProjects()
      if (!request.isCurrent()) return
      const { user, parentProjectId, draftSettings } = get()
      request.set({ isFileShared: lists !== null && isShared(projectId, lists) })
      const hasWorkspace = isDesktopApp() || parentProjectId !== null || Boolean(user?.workspaceId)
      if (hasWorkspace) void draftSettings?.loadDraftSettings(projectId, currentUserId(get()))
      else draftSettings?.resetDraftSettings()
    },
  }),
  effects: [
    {
      // Whoever may edit again goes on in the draft: else what was meant for that would reach everybody.
      reads: model => [(model.copy.isDraft || model.hasLostDraft) && isViewOnly(model)],
      run(model, store) {
        const { copy, hasLostDraft, showCopy } = model
        const isDraft = hasLostDraft && !isViewOnly(model)
        if (!isDraft && !(copy.isDraft && isViewOnly(model))) return
        store.setState({ hasLostDraft: !isDraft })
        showCopy({ ...copy, isDraft })
      },
    },
  ],
}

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
