import { ApiError, apiClient } from "../core/apiClient.ts"

/** Called with the project's id when someone else changed it, or with "__deleted__:" and the id when it is gone, or closed to the user. */
type ProjectChangeCallback = (change: string) => void

interface Watch {
  readonly callbacks: Set<ProjectChangeCallback>
  /** When the project was last changed, as far as the page knows. */
  knownTime?: number
  /** Until then the next change is taken to be the user's own save. */
  ownSaveExpectedUntil: number
  poll?: ReturnType<typeof setInterval>
}

const pollingInterval = 5_000
const ownSaveTime = 15_000

/** Watches shared projects as long as no live connection tells of changes, by asking when they were last changed. */
export class SyncService {
  readonly #watches = new Map<string, Watch>()

  startMonitoring(projectId: string, callback: ProjectChangeCallback, knownTime?: number): void {
    const watch = this.#watch(projectId)
    if (knownTime) watch.knownTime = knownTime
    watch.callbacks.add(callback)
    this.stopPolling(projectId)
    watch.poll = setInterval(() => this.checkForUpdates(projectId), pollingInterval)
  }

  /** Removes one callback; with the last of them, or without naming one, the project is forgotten. */
  stopMonitoring(projectId: string, callback?: ProjectChangeCallback): void {
    const watch = this.#watches.get(projectId)
    if (callback) watch?.callbacks.delete(callback)
    if (callback && watch?.callbacks.size) return
    this.stopPolling(projectId)
    watch?.callbacks.clear()
    this.#watches.delete(projectId)
  }

  /** Tells that the next change is the user's own. */
  notifyLocalSave(projectId: string): void {
    this.#watch(projectId).ownSaveExpectedUntil = Date.now() + ownSaveTime
  }

  updateTimestamp(projectId: string, changeTime: number): void {
    this.#watch(projectId).knownTime = changeTime
  }

  async checkForUpdates(projectId: string): Promise<void> {
    const watch = this.#watch(projectId)
    try {
      const { updatedAt } = await apiClient.request("GET /api/ontology/metadata/{shared}/timestamp", {
        params: { shared: projectId },
      })
      const changeTime = new Date(updatedAt).getTime()
      const { knownTime } = watch
      watch.knownTime = changeTime
      // An earlier one comes from a server whose backup was restored.
      if (!knownTime || changeTime === knownTime) return
      const isOwnSave = Date.now() < watch.ownSaveExpectedUntil
      watch.ownSaveExpectedUntil = 0
      if (!isOwnSave) report(watch.callbacks, projectId)
    } catch (error) {
      // Anything else may pass; the next poll asks again.
      if (!(error instanceof ApiError) || ![403, 404].includes(error.status ?? 0)) return
      console.warn("[SyncService] ⚠️ Project no longer exists:", projectId)
      const callbacks = [...watch.callbacks]
      this.stopMonitoring(projectId)
      report(callbacks, `__deleted__:${projectId}`)
    }
  }

  stopPolling(projectId: string): void {
    clearInterval(this.#watches.get(projectId)?.poll)
  }

  cleanup(): void {
    for (const projectId of [...this.#watches.keys()]) this.stopMonitoring(projectId)
  }

  #watch(projectId: string): Watch {
    const watch = this.#watches.get(projectId) ?? { callbacks: new Set(), ownSaveExpectedUntil: 0 }
    this.#watches.set(projectId, watch)
    return watch
  }
}

function report(callbacks: Iterable<ProjectChangeCallback>, change: string): void {
  for (const callback of callbacks) {
    try {
      callback(change)
    } catch (error) {
      console.error("[SyncService] Error in callback:", error)
    }
  }
}

export const syncService = new SyncService()
