import type { ReasonerSnapshot } from "../../../editing/reasoning/ReasonerSnapshot.ts"
import {
  cancelReasonerSnapshots,
  reasonerSnapshotScope,
  withReasonerSnapshot,
} from "../../../editing/reasoning/reasonerSnapshots.ts"
import type { ScreenRequest } from "../requests.ts"
import type { EditorScreenModel } from "../types.ts"

const requestNames = [
  "classification",
  "reclassification",
  "consistency",
  "inconsistency",
  "inferredClasses",
  "inferredObjectProperties",
  "inferredDataProperties",
] as const

/** Starts a question to a reasoner; the one of the same name before it ends. */
export function startReasoning(
  model: Pick<EditorScreenModel, "startRequest">,
  name: (typeof requestNames)[number],
): ScreenRequest {
  return model.startRequest({ name })
}

/** Ends everything that the page waits for, and the server's work on it. */
export function abortReasonerRequests(model: Pick<EditorScreenModel, "cancelRequest">): void {
  for (const name of requestNames) model.cancelRequest(name)
  cancelReasonerSnapshots()
}

/** Everything that a reasoner has found; undefined where the server only answers single questions. */
export function currentReasonerSnapshot(
  { copy, signal }: ScreenRequest,
  reasoner: string,
): Promise<ReasonerSnapshot | undefined> {
  return withReasonerSnapshot<ReasonerSnapshot | undefined>(
    reasonerSnapshotScope(copy, reasoner),
    snapshot => snapshot,
    () => undefined,
    { signal },
  )
}
