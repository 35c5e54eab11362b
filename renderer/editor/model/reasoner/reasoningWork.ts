import type { ReasonerSnapshot } from "../../../editing/reasoning/ReasonerSnapshot.ts"
import {
  cancelReasonerSnapshots,
  reasonerSnapshotScope,
  withReasonerSnapshot,
} from "../../../editing/reasoning/reasonerSnapshots.ts"
import { longRunAdvice } from "../../../editing/reasoning/reasoners.ts"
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

/** Tells each minute how long the reasoner has been at work. */
export async function tellingHowLong<Answer>(
  request: ScreenRequest,
  reasoner: string,
  work: Promise<Answer>,
): Promise<Answer> {
  let minutes = 0
  // One that was called off may have left its own.
  request.set({ longRunAdvice: null })
  const clock = setInterval(
    () => void request.set({ longRunAdvice: longRunAdvice(reasoner, ++minutes) }),
    60_000,
  )
  try {
    return await work
  } finally {
    clearInterval(clock)
    request.set({ longRunAdvice: null })
  }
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
