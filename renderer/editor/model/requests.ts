import { delay } from "../../core/delay.ts"
import type { OntologyCopy } from "../../core/ontologyCopy.ts"
import type { ScreenGroup } from "./screenGroup.ts"
import type { EditorScreenModel } from "./types.ts"

/** A question to the server whose answer may come when the user has moved on. */
export interface ScreenRequest {
  /** The ontology that the request is about, and the copy of it in which the user worked when the request began. */
  readonly projectId: string
  readonly copy: OntologyCopy
  /** Give it to the call: it is cancelled as soon as nobody waits for the answer any more. */
  readonly signal: AbortSignal
  readonly startedAt: number
  /** Whether the project, the request and (when asked for) the selection or the copy are still the current ones. */
  isCurrent(): boolean
  /** Waits for an answer; null when nobody needs it any more, whether it came or failed. */
  answer<Answer>(asked: Promise<Answer>): Promise<Answer | null>
  /** Writes to the store as long as the request is current; tells whether it did. */
  set(change: ModelChange): boolean
  /** Waits; ends at once, with false, when the request is no longer current. */
  pause(milliseconds: number): Promise<boolean>
}

type ModelChange = Partial<EditorScreenModel> | ((model: EditorScreenModel) => Partial<EditorScreenModel>)

interface RequestOptions {
  /** A newer request of this name replaces this one. Without a name only the project counts. */
  readonly name?: string
  /** The answer is about the selected entity and worthless once another one is selected. */
  readonly forSelection?: boolean
  /** What was edited shows only in the copy to which the edit belongs. */
  readonly isEdit?: boolean
}

interface RequestGroup {
  readonly operations: {
    /** Call it before the first `await`; every later write goes through what it returns. */
    startRequest(options?: RequestOptions): ScreenRequest
    cancelRequest(name: string): void
    /** Ends everything that is under way: the project changes or the screen closes. */
    cancelAllRequests(): void
  }
}

export const requestGroup: ScreenGroup<RequestGroup> = {
  operations: (set, get) => {
    const latest = new Map<string, AbortController>()
    let all = new AbortController()

    return {
      startRequest({ name, forSelection = false, isEdit = false } = {}) {
        const own = new AbortController()
        if (name !== undefined) {
          latest.get(name)?.abort()
          latest.set(name, own)
        }
        const signal = AbortSignal.any([all.signal, own.signal])
        const { currentProjectId: projectId, copy } = get()
        const selectedId = get().selectedItem?.id
        const isCurrent = () =>
          !signal.aborted &&
          get().currentProjectId === projectId &&
          (!isEdit || get().copy === copy) &&
          (!forSelection || get().selectedItem?.id === selectedId)
        return {
          projectId: projectId ?? "",
          copy,
          signal,
          startedAt: Date.now(),
          isCurrent,
          answer: asked =>
            new Promise((resolve, reject) => {
              const leave = () => resolve(null)
              if (signal.aborted) leave()
              signal.addEventListener("abort", leave)
              asked
                .then(answer => resolve(isCurrent() ? answer : null))
                .catch(error => (isCurrent() ? reject(error) : leave()))
                .finally(() => signal.removeEventListener("abort", leave))
            }),
          set(change) {
            if (!isCurrent()) return false
            set(change)
            return true
          },
          async pause(milliseconds) {
            await delay(milliseconds, signal)
            return isCurrent()
          },
        }
      },

      cancelRequest(name) {
        latest.get(name)?.abort()
        latest.delete(name)
      },

      cancelAllRequests() {
        all.abort()
        all = new AbortController()
        latest.clear()
      },
    }
  },
}
