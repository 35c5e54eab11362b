/*
 * Applies proposed groups through the server and records every stage in the chat as events. A
 * single group and a whole run share one routine, which marks the group as "applying", sends the
 * request and returns a failure instead of throwing it. The callers must first make sure that
 * nothing else is being applied and that no block stands in the way. A run collects its texts, ids
 * and ranges in one object, which is handed to the source view at the end. When an answer is lost,
 * or a page was left in the middle, a dry-run undo tells whether the group reached the history.
 */
import type { ApplyResult } from "../../protocol/routes/assistant.ts"
import { announceAnswer } from "../core/committedChanges.ts"
import { delay } from "../core/delay.ts"
import { copyIn, type OntologyCopy } from "../core/ontologyCopy.ts"
import { readField } from "../core/readField.ts"
import { changeTrackingService } from "../editing/undo/changeTrackingService.ts"
import { noteEditUnderWay } from "../ui/unfinishedWork.ts"
import { type ApplyFailure, classifyApplyFailure } from "./applyFailures.ts"
import { type AssistantEditor, markChanges, readEditor } from "./assistantEditor.ts"
import {
  decisionOf,
  findReviewEntry,
  type GroupDecision,
  isApplying,
  isApprovable,
  isReview,
  type ReviewEntry,
} from "./chat.ts"
import type { OntologyChat } from "./chats.ts"
import { NoAnswerError } from "./editorApi.ts"
import { startPendingCheckPolls } from "./proposalChecks.ts"
import { isRecoveryLocked, noteRecoveryProblem } from "./recoveryLock.ts"
import { applyProposalGroup } from "./serverRequests.ts"

/** Proposed groups are applied one at a time, and only when the user says so. The ontology's history knows what was. */

const historyAttempts = 5
/**
 * In milliseconds. Five attempts mean up to 7.5 seconds of pauses before findInHistory gives up.
 */
const historyPause = 1500

interface ApplyBlock {
  readonly message: string
  /** Completes "Stopped: …". */
  readonly shortReason: string
}

/** Why nothing can be applied now; null when it can. */
export function askAiApplyBlock(
  recoveryLocked: boolean,
  { hasUnsavedCodeViewChanges, isDraft }: Pick<AssistantEditor, "hasUnsavedCodeViewChanges" | "isDraft">,
  { draft = false }: Pick<ReviewEntry, "draft">,
): ApplyBlock | null {
  // Only the first reason that holds is told, so the recovery lock hides the two below it.
  if (recoveryLocked)
    return {
      message: "Applying is paused until the recovery notice above is resolved.",
      shortReason: "the project is locked for recovery",
    }
  // Works both ways: a draft proposal needs the draft shown, and a public one needs the public
  // version. A proposal that doesn't say counts as public.
  if (draft !== isDraft)
    return {
      message: draft
        ? "This proposal is for your private draft. Switch to Draft Mode to apply or undo it."
        : "This proposal is for what everybody sees. Switch to Public to apply or undo it.",
      shortReason: "another version of the ontology is shown",
    }
  if (hasUnsavedCodeViewChanges)
    return {
      message:
        "Save or discard your Code View changes first, then ask again so the proposal matches the saved version.",
      shortReason: "there are unsaved Code View changes",
    }
  return null
}

/**
 * Reads the lock and the editor anew at each call, because both may change while a run is waiting
 * for the server.
 */
function currentBlock(entry: ReviewEntry): ApplyBlock | null {
  return askAiApplyBlock(isRecoveryLocked(entry.projectId), readEditor(), entry)
}

/** What applied groups have brought, for the source view. */
interface AppliedChanges {
  /**
   * Ids of the groups applied so far in this run; they are sent along with the request for the
   * next group.
   */
  readonly groups: string[]
  readonly texts: string[]
  /** Each group moves the lines of those before it. */
  ranges: ApplyResult["appliedRanges"]
}

/**
 * Returns silently when the group is unknown, not approvable or blocked, or when another is being
 * applied. After a failure `changes` is still empty, so markChanges gets nothing to mark.
 */
export async function applyGroup(chat: OntologyChat, entryId: string, groupId: string): Promise<void> {
  const entry = findReviewEntry(chat.getState(), entryId)
  const group = entry?.groups.find(({ serverGroupId }) => serverGroupId === groupId)
  if (!entry || !group || !isApprovable(entry, group)) return
  if (isApplying(chat.getState()) || currentBlock(entry)) return
  const changes: AppliedChanges = { groups: [], texts: [], ranges: [] }
  await applyReviewGroup(chat, entry, groupId, changes)
  markChanges(copyIn(entry), changes)
}

export function skipGroup(chat: OntologyChat, entryId: string, groupId: string): void {
  chat.follow({ type: "decided", entryId, groupId, decision: "skipped" })
}

/** Goes on whatever the user looks at meanwhile. Gives the reason when it fails. */
async function applyReviewGroup(
  chat: OntologyChat,
  entry: ReviewEntry,
  groupId: string,
  changes: AppliedChanges,
): Promise<ApplyFailure | null> {
  const { id: entryId, projectId, sessionId, explanation, groups, draft = false } = entry
  // Set before the request goes out. If the page is left before the answer, resumeReviews finds
  // this decision and settles it.
  chat.follow({ type: "decided", entryId, groupId, decision: "applying" })
  const start = performance.now()
  try {
    const summary = summaryLine(explanation)
    // changes.groups names the earlier groups only, as this one is added after its success. The
    // catch sits on the request itself, so a lost answer that the history makes good goes on below
    // like any other success.
    const applying = applyProposalGroup(sessionId, groupId, summary, changes.groups).catch(error =>
      wasAppliedAfterAll(copyIn(entry), groupId, error),
    )
    // The promise includes the look into the history, so the edit counts as under way until that
    // is over too.
    noteEditUnderWay(applying)
    // After a lost answer the object is empty: there are no ranges, no stale siblings and no
    // change to announce.
    const { appliedRanges = [], remappedPendingGroups = [], change } = await applying
    console.log(
      `[CodeAssistant] [PERF] apply group=${groupId} response=${Math.round(performance.now() - start)}ms siblings=${remappedPendingGroups.length}`,
    )
    const staleGroups = remappedPendingGroups.filter(({ stale }) => stale).map(group => group.serverGroupId)
    chat.follow({ type: "applied", entryId, groupId, staleGroups })
    const diff = groups.find(({ serverGroupId }) => serverGroupId === groupId)?.diff ?? []
    changes.texts.push(...diff.map(({ after }) => after))
    changes.groups.push(groupId)
    // Replaced, whereas texts and ids are added: ranges from an earlier answer would point at
    // lines that have moved since.
    changes.ranges = appliedRanges
    announceAnswer(projectId, { change, changeSetId: groupId }, [{ type: "codeAssistantApply" }], draft)
    return null
  } catch (error) {
    const failure = classifyApplyFailure(error)
    const { decision, message } = failure
    chat.follow({ type: "decided", entryId, groupId, decision, error: message })
    // Done for those failures only that the classification ties to recovery. A lock noted here
    // makes currentBlock refuse further groups.
    if (failure.checkRecovery) noteRecoveryProblem(projectId)
    return failure
  }
}

/** The answer was lost, perhaps not what was asked for: the history knows. */
async function wasAppliedAfterAll(
  copy: OntologyCopy,
  groupId: string,
  error: unknown,
): Promise<Partial<Awaited<ReturnType<typeof applyProposalGroup>>>> {
  // A missing status turns into NaN, which is not >= 500, so such an error is thrown on. So is a
  // clear refusal such as 409, without asking the history.
  const isLost = error instanceof NoAnswerError || Number(readField(error, "status")) >= 500
  if (isLost && (await findInHistory(copy, groupId))) return {}
  throw error
}

/**
 * How an applied group stands in the history, by a rehearsal of its undoing; null when it is not there, or nobody can
 * say.
 */
async function findInHistory(
  copy: OntologyCopy,
  groupId: string,
): Promise<{ readonly isUndone: boolean } | null> {
  let denials = 0
  for (let attempt = 0; attempt < historyAttempts; attempt++) {
    // The dry run changes nothing; only its status and alreadyReverted are of use here.
    const step = await changeTrackingService.undoChangeSet(copy, groupId, { dryRun: true })
    // Blocked or not, it is there.
    if (step.status === 200 || step.status === 409) return { isUndone: step.alreadyReverted }
    // The server may still be at it when the page asks for the first time.
    if (step.status === 404 && ++denials > 1) return null
    // Reached after the first 404 and after any other status that settles nothing. A second 404
    // ends the search early, while other statuses use up the attempts.
    await delay(historyPause)
  }
  return null
}

const summaryLength = 200

/** The first line of an explanation without its Markdown. */
export function summaryLine(explanation = ""): string | undefined {
  // "\n## Add `ex:Wine`\nMore" becomes "Add ex:Wine": the blank line is passed over, the heading
  // marks and backticks go, and the rest is ignored.
  const line = explanation
    .split("\n")
    .map(text =>
      text
        .replace(/^\s*(?:#{1,6}\s+|[-*+>]\s+|\d+[.)]\s+)/, "")
        .replace(/\*\*|__|`/g, "")
        .replace(/\s+/g, " ")
        .trim(),
    )
    .find(text => text !== "")
  // Cut to 199 characters plus the ellipsis, so the result is at most 200 long. Without any text
  // the result is undefined.
  return line && line.length > summaryLength ? `${line.slice(0, summaryLength - 1).trimEnd()}…` : line
}

/** Applies the groups that can be applied now, one after the other, until one fails. */
export async function applyAllPending(chat: OntologyChat, entryId: string): Promise<void> {
  // The chat's state is read again at each step, since the entry may change or vanish while a
  // group is being applied.
  const read = () => findReviewEntry(chat.getState(), entryId)
  const entry = read()
  if (!entry || isApplying(chat.getState()) || currentBlock(entry)) return
  // The list is fixed at the start. A group that becomes approvable during the run is not taken
  // up, and `total` stays true.
  const ids = entry.groups.filter(group => isApprovable(entry, group)).map(group => group.serverGroupId)
  if (ids.length === 0) return
  const total = ids.length
  const changes: AppliedChanges = { groups: [], texts: [], ranges: [] }
  const progress = (position: number) => {
    // Carried over from the current run; otherwise the next progress event would wipe out the
    // user's wish to cancel.
    const cancelRequested = read()?.applyAllRun?.cancelRequested ?? false
    chat.follow({
      type: "appliesAll",
      entryId,
      run: { position, total, cancelRequested },
      summary: null,
    })
  }
  // Puts the run into the chat before the first group, which gives cancelApplyAll something to
  // mark.
  progress(0)
  let failed: readonly [id: string, failure: ApplyFailure] | null = null
  let stopped: string | null = null
  for (const [index, id] of ids.entries()) {
    const now = read()
    // Skipped, or changed by another group.
    if (now && decisionOf(now, id) !== "pending") continue
    // Asked before every group, because the user may have cancelled, closed the panel or edited in
    // the Code View during the one before.
    const reason = whyStopped(chat, now)
    if (!now || reason) {
      stopped = reason
      break
    }
    progress(index + 1)
    const failure = await applyReviewGroup(chat, now, id, changes)
    if (failure) {
      failed = [id, failure]
      break
    }
  }
  // If the conversation has been cleared meanwhile, there is no entry left to hold a summary.
  const end = read()
  if (end)
    chat.follow({
      type: "appliesAll",
      entryId,
      run: null,
      summary: describeApplyAllResult(end, ids, failed, stopped),
    })
  // Uses the entry from the start, so groups that were applied are marked even if the conversation
  // is gone. Done once for the whole run.
  markChanges(copyIn(entry), changes)
}

/**
 * Null means that the run may go on. A cancelled run is told as such even if a block would have
 * stopped it too.
 */
function whyStopped(chat: OntologyChat, entry: ReviewEntry | undefined): string | null {
  if (!entry) return "Stopped: the conversation was cleared"
  if (entry.applyAllRun?.cancelRequested) return "Stopped by you"
  const { projectId, isPanelOpen } = readEditor()
  if (projectId !== chat.projectId || !isPanelOpen) return "Stopped: the assistant panel was closed"
  const block = currentBlock(entry)
  return block && `Stopped: ${block.shortReason}`
}

function describeApplyAllResult(
  entry: ReviewEntry,
  ids: readonly string[],
  failed: readonly [id: string, failure: ApplyFailure] | null,
  stopped: string | null,
): string {
  // The failed group is left out, as it has a part of its own. Take five groups, of which two are
  // applied, the third failed, one is stale and one still pending: `others` has 4, so 4 - 2 - 1 -
  // 0 = 1 was not attempted.
  const others = ids.filter(id => id !== failed?.[0]).map(id => decisionOf(entry, id))
  const count = (decision: GroupDecision) => others.filter(other => other === decision).length
  const [applied, stale, skipped] = [count("applied"), count("stale"), count("skipped")]
  const notAttempted = others.length - applied - stale - skipped
  // Counted from 1 over all groups of the entry, not just those of the run. Without a failure it
  // is 0 and goes unused.
  const number = entry.groups.findIndex(({ serverGroupId }) => serverGroupId === failed?.[0]) + 1
  return [
    `Applied ${applied}`,
    failed && `Failed: group ${number} (${failed[1].reason})`,
    notAttempted > 0 && `Not attempted: ${notAttempted}`,
    stale > 0 && `Stale: ${stale}`,
    skipped > 0 && `Skipped: ${skipped}`,
    stopped,
  ]
    .filter(Boolean)
    .join(" · ")
}

/** The group that is being applied is finished first. */
export function cancelApplyAll(chat: OntologyChat, entryId: string): void {
  // Only leaves a mark, which whyStopped reads before the next group. Without a run there is
  // nothing to cancel.
  const run = findReviewEntry(chat.getState(), entryId)?.applyAllRun
  if (run) chat.follow({ type: "appliesAll", entryId, run: { ...run, cancelRequested: true }, summary: null })
}

/** Picks up what a former page has left: checks that went on, and groups of which nobody knows whether they were applied. */
export function resumeReviews(chat: OntologyChat): void {
  for (const entry of chat.getState().entries) {
    startPendingCheckPolls(chat, entry)
    if (!isReview(entry)) continue
    for (const { serverGroupId } of entry.groups)
      if (decisionOf(entry, serverGroupId) === "applying") void settleApply(chat, entry, serverGroupId)
  }
}

/**
 * Settles a group left at "applying" by asking the history, since the answer to its request can no
 * longer arrive.
 */
async function settleApply(chat: OntologyChat, entry: ReviewEntry, groupId: string): Promise<void> {
  const { id: entryId } = entry
  const found = await findInHistory(copyIn(entry), groupId)
  // Not found, or nobody could say: the group goes back to "pending" and can be decided again.
  if (!found) return chat.follow({ type: "decided", entryId, groupId, decision: "pending" })
  chat.follow({ type: "applied", entryId, groupId, staleGroups: [] })
  // Follows "applied", because the group may have been undone since; isUndone tells how it stands
  // now.
  chat.follow({ type: "rolledBack", changeSetId: groupId, isUndone: found.isUndone })
}
