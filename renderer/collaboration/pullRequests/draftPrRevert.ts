/*
 * Asks the server to revert or reapply a merged pull request, either as a dry run or for real, and
 * condenses the change sets it answers with. Both entry points go through one sender, which turns
 * an answer or an error into the same result shape, so callers check `ok` instead of catching.
 */
import type { DraftPrChangeSet } from "../../../protocol/routes/pullRequests.ts"
import { apiClient, unwrapData } from "../../core/apiClient.ts"
import { apiErrorText } from "../../core/apiErrorText.ts"
import { resolveUserIdentity } from "../../core/hostEnvironment.ts"
import { readField } from "../../core/readField.ts"

/** Taking a merged pull request out of the shared ontology as a whole, and putting it in again. */

export type DraftPrRevertMode = "revert" | "reapply"

export interface DraftPrRevertResult {
  readonly ok: boolean
  readonly message: string
  readonly changeSets: readonly DraftPrChangeSet[]
}

/** Tells what would change, without changing it. Never rejects. */
export function previewDraftPrRevert(
  projectId: string,
  prId: string,
  mode: DraftPrRevertMode = "revert",
): Promise<DraftPrRevertResult> {
  return send({ projectId, prId, mode, dryRun: true }, {}, "Preview ready")
}

/** Never rejects. */
export function runDraftPrRevert(
  projectId: string,
  prId: string,
  reason: string,
  mode: DraftPrRevertMode = "revert",
): Promise<DraftPrRevertResult> {
  const done = mode === "reapply" ? "Applied again" : "Reverted"
  return send({ projectId, prId, mode }, { reason: reason.trim() }, done)
}

interface PullRequestStep {
  readonly projectId: string
  readonly prId: string
  readonly mode: DraftPrRevertMode
  readonly dryRun?: boolean
}

/**
 * Everything that can throw, including resolving the identity, stands inside the try; that is what
 * lets both callers promise not to reject.
 */
async function send(
  { projectId, prId, mode, dryRun }: PullRequestStep,
  body: { reason?: string },
  done: string,
): Promise<DraftPrRevertResult> {
  try {
    // The mode is the last piece of the path. Only a real run passes an `edit`, since a dry run
    // changes nothing that would have to be announced.
    const answer = await apiClient.request(`POST /api/ontology/{shared}/draft-prs/{prId}/${mode}`, {
      params: { shared: projectId, prId },
      query: dryRun ? { dryRun } : {},
      body: { ...resolveUserIdentity(), ...body },
      edit: dryRun ? undefined : [{ type: mode === "revert" ? "draftPrReverted" : "draftPrReapplied" }],
    })
    // An empty message from the server also falls back to `done`, hence `||` and not `??`.
    return { ok: true, message: answer.message || done, changeSets: answer.changeSets ?? [] }
  } catch (error) {
    return draftPrFailure(error)
  }
}

export function draftPrFailure(error: unknown): DraftPrRevertResult {
  // A refusal may carry change sets in its body; keeping them lets the reasons be shown beside the
  // error.
  const { changeSets = [] } = unwrapData<Partial<DraftPrRevertResult>>(readField(error, "data"))
  return { ok: false, message: apiErrorText(error, "Request failed"), changeSets }
}

/** What is left to do, what is done already and what stands in the way. */
export function summarizeChangeSets(changeSets: readonly DraftPrChangeSet[]): {
  readonly changes: readonly { readonly label: string; readonly count: number }[]
  readonly blocked: readonly string[]
  readonly alreadyUndone: number
} {
  const counts = new Map<string, number>()
  const blocked = new Set<string>()
  for (const { alreadyUndone, canRevert, reasons = [], items = [] } of changeSets) {
    // Only an explicit false blocks; an absent `canRevert` counts as possible. A blocked set adds
    // no changes, yet still counts as undone if it is marked so.
    if (canRevert === false) {
      // The set drops repeated reasons, and an empty list still yields one entry, so a block does
      // not go unseen.
      for (const reason of reasons.length > 0 ? reasons : ["unknown reason"]) blocked.add(reason)
    } else if (!alreadyUndone) {
      // Items labelled "Class", "Class" and one without a label give Class 2 and Change 1.
      for (const { label = "Change" } of items) counts.set(label, (counts.get(label) ?? 0) + 1)
    }
  }
  return {
    changes: Array.from(counts, ([label, count]) => ({ label, count })),
    blocked: [...blocked],
    alreadyUndone: changeSets.filter(changeSet => changeSet.alreadyUndone).length,
  }
}
