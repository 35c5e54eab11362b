/*
 * Tracks whether the desktop's triple store has taken in the open project, so that the tabs built
 * on it can wait. The effect starts a preparation when such a tab is shown, and checks a finished
 * one again for later changes. Since the project may change meanwhile, each result is matched
 * against the project in the state before it is written.
 */
import {
  ensureDesktopFusekiSync,
  isFusekiSyncPending,
  usesTripleStore,
} from "../../core/desktop/desktopFastPaths.ts"
import type { ScreenGroup } from "./screenGroup.ts"
import type { EditorScreenModel } from "./types.ts"

interface TripleStoreState {
  /**
   * The project that the status is about, which may still be the one opened before.
   */
  readonly projectId: string | null
  readonly status: "idle" | "preparing" | "ready" | "failed" | "bypassed"
  readonly error?: string
}

interface TripleStoreGroup {
  readonly ofScreen: {
    /** How far the desktop's triple store has taken in the open ontology. */
    readonly tripleStoreStatus: TripleStoreState
  }
  readonly operations: {
    prepareTripleStore(projectId: string): Promise<void>
    /** Shows what needs the triple store as it is. */
    bypassTripleStore(): void
  }
}

const longestMs = 180_000
const tabsThatNeedIt = ["SPARQL", "Graph", "Fuzzy", "DLQuery", "Reasoner"]

/**
 * "idle" and "failed" count as preparing too; only "ready" and "bypassed" end the wait.
 */
export function isTripleStorePreparing({ currentProjectId, tripleStoreStatus }: EditorScreenModel): boolean {
  const { status } = tripleStoreStatus
  return usesTripleStore() && currentProjectId !== null && status !== "ready" && status !== "bypassed"
}

export const tripleStoreGroup: ScreenGroup<TripleStoreGroup> = {
  ofScreen: { tripleStoreStatus: { projectId: null, status: "idle" } },
  operations: (set, get) => ({
    async prepareTripleStore(projectId) {
      const isAbout = (status?: TripleStoreState["status"]) => {
        const current = get().tripleStoreStatus
        return current.projectId === projectId && (status === undefined || current.status === status)
      }
      set({ tripleStoreStatus: { projectId, status: "preparing" } })
      // Only the display gives up after three minutes. The work goes on, and a late success still
      // turns "failed" into "ready".
      const timer = setTimeout(() => {
        const error = "Preparing is taking longer than expected. It may still finish in the background."
        if (isAbout("preparing")) set({ tripleStoreStatus: { projectId, status: "failed", error } })
      }, longestMs)
      const { synced, error = "The triple store could not be prepared." } =
        await ensureDesktopFusekiSync(projectId)
      clearTimeout(timer)
      // Drops the result when another project has taken over or the user has chosen not to wait.
      if (!isAbout() || isAbout("bypassed")) return
      set({
        tripleStoreStatus: synced ? { projectId, status: "ready" } : { projectId, status: "failed", error },
      })
    },

    // Keeps the project, so that a preparation still running finds itself bypassed and leaves the
    // status alone.
    bypassTripleStore: () =>
      set(({ tripleStoreStatus: { projectId } }) => ({
        tripleStoreStatus: { projectId, status: "bypassed" },
      })),
  }),
  effects: [
    {
      // The status is not among these, so a failure does not by itself start another attempt.
      reads: model => [model.activeEditorTab, model.currentProjectId],
      run({ activeEditorTab, currentProjectId, tripleStoreStatus, prepareTripleStore }, store) {
        if (!usesTripleStore() || !currentProjectId || !tabsThatNeedIt.includes(activeEditorTab)) return
        const { projectId, status } = tripleStoreStatus
        // For the same project, "failed" and "bypassed" stay as they are, and "preparing" is not
        // started twice.
        if (projectId !== currentProjectId || status === "idle") {
          void prepareTripleStore(currentProjectId)
          return
        }
        if (status !== "ready") return
        // The ontology may have changed since it was taken in.
        let isCurrent = true
        // The answer counts only while the same tab and project are shown and the status is still
        // "ready"; otherwise it could restart a preparation that nobody waits for.
        void isFusekiSyncPending(currentProjectId).then(isPending => {
          const latest = store.getState().tripleStoreStatus
          if (isPending && isCurrent && latest.projectId === currentProjectId && latest.status === "ready")
            void prepareTripleStore(currentProjectId)
        })
        return () => {
          isCurrent = false
        }
      },
    },
  ],
}
