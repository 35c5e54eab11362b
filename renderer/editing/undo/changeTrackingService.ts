// Waits for the collaboration panel.
import { apiClient, unwrapData } from "../../core/apiClient.ts"
import { resolveUserIdentity } from "../../core/hostEnvironment.ts"
import { type ChangeSetDirection, type ChangeSetStepResult, runChangeSetStep } from "./changeSetService.ts"

/** An entry of the change feed, as the server writes it. */
export type ChangeRecord = Readonly<Record<string, unknown>>

export interface ChangeActionResult {
  readonly success: boolean
  readonly error?: string
  readonly message?: string
}

export interface SubChangeRollbackResult extends ChangeActionResult {
  readonly alreadyReverted?: boolean
  readonly revertedBy?: string
  readonly revertedAt?: string
  readonly entityIRI?: string
}

/** Which change of the feed to take back. */
export interface RollbackRequest {
  readonly changeId: string
  readonly changeType: string
  readonly action: "added" | "deleted" | "modified"
  readonly entityIRI?: string
  readonly entityLabel?: string
  readonly oldValue?: unknown
  readonly newValue?: unknown
}

interface FeedAnswer {
  readonly success?: boolean
  readonly changes?: readonly ChangeRecord[]
  readonly statistics?: ChangeRecord
  readonly change?: ChangeRecord
}

function changesUrl(projectId: string, ...path: readonly string[]): string {
  return `/api/ontology/${encodeURIComponent(projectId)}/changes/${path.map(encodeURIComponent).join("/")}`
}

/** A read that fails shows as nothing to see; the reason is in the log. */
async function read<Result>(
  name: string,
  url: string,
  pick: (answer: FeedAnswer) => Result | undefined,
  otherwise: Result,
): Promise<Result> {
  try {
    return pick(unwrapData<FeedAnswer>(await apiClient.get(url))) ?? otherwise
  } catch (error) {
    console.error(`[changeTrackingService] ${name} failed:`, error)
    return otherwise
  }
}

/** An action on a change: it reports its failure in the result and never rejects. */
async function act<Result extends ChangeActionResult>(
  what: string,
  url: string,
  body: () => unknown,
): Promise<Result | ChangeActionResult> {
  try {
    const answer = unwrapData<Result>(await apiClient.post(url, body()))
    return { ...answer, success: answer.success !== false }
  } catch (error) {
    console.error(`[changeTrackingService] ${what} failed:`, error)
    return { success: false, error: `${what} request failed` }
  }
}

function stepChangeSet(
  projectId: string,
  changeSetId: string,
  direction: ChangeSetDirection,
  dryRun = false,
): Promise<ChangeSetStepResult> {
  return runChangeSetStep(projectId, changeSetId, direction, dryRun, resolveUserIdentity())
}

/** The shared ontology's change history: reading it, and acting on single changes. */
export const changeTrackingService = {
  getRecentChanges: (projectId: string, count = 20) =>
    read(
      "getRecentChanges",
      `${changesUrl(projectId, "recent")}?count=${count}`,
      answer => {
        if (answer.success === true) return answer.changes
        console.error("[changeTrackingService] Invalid response:", answer)
        return undefined
      },
      [],
    ),

  getHistory: (projectId: string, limit = 50) =>
    read("getHistory", `${changesUrl(projectId, "history")}?limit=${limit}`, answer => answer.changes, []),

  getEntityHistory: (projectId: string, entityIri: string) =>
    read(
      "getEntityHistory",
      `${changesUrl(projectId, "entity")}?entityIRI=${encodeURIComponent(entityIri)}`,
      answer => answer.changes,
      [],
    ),

  getStatistics: (projectId: string) =>
    read("getStatistics", changesUrl(projectId, "stats"), answer => answer.statistics, {}),

  getChangeDetails: (projectId: string, changeId: string) =>
    read<ChangeRecord | null>(
      "getChangeDetails",
      changesUrl(projectId, changeId, "details"),
      answer => (answer.success === true ? answer.change : undefined),
      null,
    ),

  rollbackChange: (projectId: string, request: RollbackRequest): Promise<ChangeActionResult> =>
    act("Rollback", changesUrl(projectId, "rollback"), () => request),

  rollbackSubChange: (
    projectId: string,
    changeId: string,
    subChangeId: string,
  ): Promise<SubChangeRollbackResult> =>
    act<SubChangeRollbackResult>(
      "Rollback",
      changesUrl(projectId, changeId, "subchanges", subChangeId, "rollback"),
      () => resolveUserIdentity(),
    ),

  undoChangeSet: async (projectId: string, changeSetId: string, { dryRun }: { dryRun?: boolean } = {}) =>
    stepChangeSet(projectId, changeSetId, "UNDO", dryRun),

  redoChangeSet: async (projectId: string, changeSetId: string, { dryRun }: { dryRun?: boolean } = {}) =>
    stepChangeSet(projectId, changeSetId, "REDO", dryRun),

  approveChange: (projectId: string, changeId: string): Promise<ChangeActionResult> =>
    act("Approve", changesUrl(projectId, changeId, "approve"), () => resolveUserIdentity()),

  rejectChange: (projectId: string, changeId: string): Promise<ChangeActionResult> =>
    act("Reject", changesUrl(projectId, changeId, "reject"), () => resolveUserIdentity()),

  addComment: (projectId: string, changeId: string, text: string): Promise<ChangeActionResult> =>
    act("Comment", changesUrl(projectId, changeId, "comments"), () => ({ text, ...resolveUserIdentity() })),
}
