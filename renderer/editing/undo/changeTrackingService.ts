/*
 * Wraps the requests of the change history so that callers get a usable value when one fails.
 * Reads go through `read`, which falls back to an empty value, and actions on single changes go
 * through `act`, which reports the failure in its result. Undoing or redoing a whole change set is
 * handed to `runChangeSetStep` together with the current user's identity. No state is kept between
 * calls.
 */
import type {
  ChangeActionResult,
  ChangeDetails,
  RollbackRequest,
  SubChangeRollbackResult,
  TrackedChange,
} from "../../../protocol/routes/collaboration.ts"
import { apiClient } from "../../core/apiClient.ts"
import { resolveUserIdentity } from "../../core/hostEnvironment.ts"
import type { OntologyCopy } from "../../core/ontologyCopy.ts"
import { type ChangeSetDirection, type ChangeSetStepResult, runChangeSetStep } from "./changeSetService.ts"

/** A read that fails shows as nothing to see; the reason is in the log. */
async function read<Result>(
  name: string,
  otherwise: Result,
  ask: () => Promise<Result | undefined>,
): Promise<Result> {
  try {
    // The `await` has to stay inside the `try`, or a rejected request would pass the `catch` by.
    // An answer of null or undefined also becomes `otherwise`, without a log entry of its own.
    return (await ask()) ?? otherwise
  } catch (error) {
    console.error(`[changeTrackingService] ${name} failed:`, error)
    return otherwise
  }
}

/** An action on a change: it reports its failure in the result and never rejects. */
async function act<Result extends ChangeActionResult>(
  what: string,
  send: () => Promise<Result>,
): Promise<Result | ChangeActionResult> {
  try {
    const answer = await send()
    // An answer without a `success` flag counts as a success; only an explicit false is a failure.
    // The answer's other fields are kept, including its own error text.
    return { ...answer, success: answer.success !== false }
  } catch (error) {
    console.error(`[changeTrackingService] ${what} failed:`, error)
    // The caller gets only a general text such as "Approve request failed"; the thrown reason goes
    // to the log.
    return { success: false, error: `${what} request failed` }
  }
}

function stepChangeSet(
  copy: OntologyCopy,
  changeSetId: string,
  direction: ChangeSetDirection,
  dryRun = false,
): Promise<ChangeSetStepResult> {
  return runChangeSetStep(copy, changeSetId, direction, dryRun, resolveUserIdentity())
}

/**
 * One array serves all list reads that come to nothing, so an empty result keeps its identity from
 * call to call. It must not be changed, since the change would show up in later empty results.
 */
const noChanges: readonly TrackedChange[] = []

/** The shared ontology's change history: reading it, and acting on single changes. Not all of it has a dialog yet. */
export const changeTrackingService = {
  // Stricter than the other list reads: without `success: true` the answer is logged and its
  // changes are dropped, even if it has some.
  getRecentChanges: (pid: string, count = 20) =>
    read("getRecentChanges", noChanges, async () => {
      const query = { count }
      const answer = await apiClient.request("GET /api/ontology/{shared}/changes/recent", {
        params: { shared: pid },
        query,
      })
      if (answer.success === true) return answer.changes
      console.error("[changeTrackingService] Invalid response:", answer)
      return undefined
    }),

  // Does not look at a `success` flag: the answer's `changes` are taken as they are, and missing
  // ones give the empty list.
  getHistory: (pid: string, limit = 50) =>
    read("getHistory", noChanges, async () => {
      const query = { limit }
      const answer = await apiClient.request("GET /api/ontology/{shared}/changes/history", {
        params: { shared: pid },
        query,
      })
      return answer.changes
    }),

  getEntityHistory: (pid: string, entityIRI: string) =>
    read("getEntityHistory", noChanges, async () => {
      const query = { entityIRI }
      const answer = await apiClient.request("GET /api/ontology/{shared}/changes/entity", {
        params: { shared: pid },
        query,
      })
      return answer.changes
    }),

  // A failed read gives `{}`, so `total` is undefined rather than 0, and a caller can tell an
  // unknown count from none.
  getStatistics: (pid: string) =>
    read<{ readonly total?: number }>("getStatistics", {}, async () => {
      const answer = await apiClient.request("GET /api/ontology/{shared}/changes/stats", {
        params: { shared: pid },
      })
      return answer.statistics
    }),

  // Null stands both for a failed request and for an answer that does not report success.
  getChangeDetails: (pid: string, changeId: string) =>
    read<ChangeDetails | null>("getChangeDetails", null, async () => {
      const params = { shared: pid, changeId }
      const answer = await apiClient.request("GET /api/ontology/{shared}/changes/{changeId}/details", {
        params,
      })
      return answer.success === true ? answer.change : undefined
    }),

  // The caller supplies the whole body here, whereas the other actions on single changes add the
  // user's identity themselves.
  rollbackChange: (pid: string, body: RollbackRequest): Promise<ChangeActionResult> =>
    act("Rollback", () =>
      apiClient.request("POST /api/ontology/{shared}/changes/rollback", { params: { shared: pid }, body }),
    ),

  // The identity is looked up inside the callback, within the `try` of `act`, so a throw there
  // also ends as a failed result. The same holds for approving, rejecting and commenting.
  rollbackSubChange: (pid: string, changeId: string, subChangeId: string): Promise<SubChangeRollbackResult> =>
    act("Rollback", async () =>
      apiClient.request("POST /api/ontology/{shared}/changes/{changeId}/subchanges/{subChangeId}/rollback", {
        params: { shared: pid, changeId, subChangeId },
        body: resolveUserIdentity(),
      }),
    ),

  // Without options `dryRun` is undefined, which `stepChangeSet` turns into false:
  // `undoChangeSet(copy, id)` undoes for real.
  undoChangeSet: async (copy: OntologyCopy, changeSetId: string, { dryRun }: { dryRun?: boolean } = {}) =>
    stepChangeSet(copy, changeSetId, "UNDO", dryRun),

  redoChangeSet: async (copy: OntologyCopy, changeSetId: string, { dryRun }: { dryRun?: boolean } = {}) =>
    stepChangeSet(copy, changeSetId, "REDO", dryRun),

  approveChange: (pid: string, changeId: string): Promise<ChangeActionResult> =>
    act("Approve", async () =>
      apiClient.request("POST /api/ontology/{shared}/changes/{changeId}/approve", {
        params: { shared: pid, changeId },
        body: resolveUserIdentity(),
      }),
    ),

  rejectChange: (pid: string, changeId: string): Promise<ChangeActionResult> =>
    act("Reject", async () =>
      apiClient.request("POST /api/ontology/{shared}/changes/{changeId}/reject", {
        params: { shared: pid, changeId },
        body: resolveUserIdentity(),
      }),
    ),

  addComment: (pid: string, changeId: string, text: string): Promise<ChangeActionResult> =>
    act("Comment", async () =>
      apiClient.request("POST /api/ontology/{shared}/changes/{changeId}/comments", {
        params: { shared: pid, changeId },
        body: { text, ...resolveUserIdentity() },
      }),
    ),
}
