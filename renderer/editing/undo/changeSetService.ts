/*
 * Sends one undo or redo of a change set to the server and turns whatever comes back into a single
 * result shape. An answer goes through `readStep`; a thrown error goes through `changeSetFailure`,
 * which reads the error's data with the same `readStep` and then marks the result as failed.
 * Callers therefore look at `success` and `error` instead of catching.
 */
import type { ChangeSetStep } from "../../../protocol/routes/undo.ts"
import { ApiError, apiClient, unwrapData } from "../../core/apiClient.ts"
import type { UserIdentity } from "../../core/hostEnvironment.ts"
import type { OntologyCopy } from "../../core/ontologyCopy.ts"

export type ChangeSetDirection = ChangeSetStep["direction"]

/** What undoing or redoing one change set did, or why it did nothing. */
export interface ChangeSetStepResult extends Omit<ChangeSetStep, "success" | "auditId"> {
  readonly success: boolean
  readonly auditId: string | null
  readonly message: string | null
  readonly error: string | null
  /** The HTTP status; absent when no answer came. */
  readonly status?: number
}

/** Undoes or redoes one change set wherever it stands in the history. Never rejects. */
export async function runChangeSetStep(
  copy: OntologyCopy,
  changeSetId: string,
  direction: ChangeSetDirection,
  dryRun: boolean,
  identity: UserIdentity,
): Promise<ChangeSetStepResult> {
  const step = direction === "UNDO" ? "undo" : "redo"
  const { userId, username } = identity
  try {
    const answer = await apiClient.request(`POST /api/ontology/{pid}/change-sets/{changeSetId}/${step}`, {
      copy,
      params: { changeSetId },
      query: { dryRun },
      body: { userId, username },
    })
    // The answer can still carry `success: false`, so status 200 alone does not mean that the step
    // was done.
    return { ...readStep(answer, direction, dryRun), status: 200 }
  } catch (error) {
    console.error(`[changeSetService] ${step} failed:`, error)
    return changeSetFailure(error, direction, dryRun)
  }
}

/**
 * Fills in what the answer leaves out. A missing `success` counts as success, while
 * `alreadyReverted` needs an explicit true; `dryRun` and `direction` fall back to what was asked
 * for.
 */
function readStep(answer: unknown, direction: ChangeSetDirection, dryRun: boolean): ChangeSetStepResult {
  const step = unwrapData<Partial<ChangeSetStepResult>>(answer)
  return {
    success: step.success !== false,
    alreadyReverted: step.alreadyReverted === true,
    dryRun: step.dryRun ?? dryRun,
    direction: step.direction ?? direction,
    applied: step.applied ?? [],
    skipped: step.skipped ?? [],
    auditId: step.auditId ?? null,
    message: step.message ?? null,
    error: step.error ?? null,
  }
}

export function changeSetFailure(
  error: unknown,
  direction: ChangeSetDirection,
  dryRun: boolean,
): ChangeSetStepResult {
  const { status, data } = error instanceof ApiError ? error : {}
  const step = readStep(data, direction, dryRun)
  // `success` must come after the spread, because `readStep` takes error data without that flag
  // for a success. An error text in the data wins over the general one.
  return { ...step, success: false, status, error: step.error ?? "Request failed" }
}
