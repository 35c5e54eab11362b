/*
 * Undoes or redoes an applied group in two steps: a dry run whose outcome the chat keeps as a
 * preview, then the real step once the user confirms. Both take the same path, which marks the
 * group as busy, asks the change tracking service and reports back through "undoChanged" events.
 * The chat's state for the group is the only memory between the steps. Only a real step that
 * changed something fires the page event and marks the texts.
 */
import { firePageEvent } from "../../protocol/pageEvents.ts"
import { copyIn } from "../core/ontologyCopy.ts"
import type { ChangeSetStepResult } from "../editing/undo/changeSetService.ts"
import { changeTrackingService } from "../editing/undo/changeTrackingService.ts"
import { markChanges } from "./assistantEditor.ts"
import { findReviewEntry, type GroupUndoState, type UndoPreview } from "./chat.ts"
import type { OntologyChat } from "./chats.ts"

/** Applied groups are undone and redone by the ontology's history, wherever they stand there. */

/** Says what undoing an applied group would do, or doing it again once it is undone. */
export function requestPreview(chat: OntologyChat, entryId: string, groupId: string): Promise<void> {
  const isUndone = findReviewEntry(chat.getState(), entryId)?.undo?.[groupId]?.undone
  return stepGroup(chat, entryId, groupId, isUndone ? "REDO" : "UNDO", true)
}

/**
 * Does nothing without a preview, so a dry run has to come first. The direction is taken from that
 * preview rather than worked out again, so the user gets the step that was shown.
 */
export async function confirmUndo(chat: OntologyChat, entryId: string, groupId: string): Promise<void> {
  const preview = findReviewEntry(chat.getState(), entryId)?.undo?.[groupId]?.preview
  if (preview) await stepGroup(chat, entryId, groupId, preview.direction, false)
}

/**
 * Touches only what the chat shows; the dry run has changed nothing that would have to be taken
 * back.
 */
export function cancelUndo(chat: OntologyChat, entryId: string, groupId: string): void {
  chat.follow({ type: "undoChanged", entryId, groupId, undo: { preview: null, error: null } })
}

async function stepGroup(
  chat: OntologyChat,
  entryId: string,
  groupId: string,
  direction: UndoPreview["direction"],
  dryRun: boolean,
): Promise<void> {
  const entry = findReviewEntry(chat.getState(), entryId)
  // A group with a step under way takes no second one, be it a preview or the real thing.
  if (!entry || entry.undo?.[groupId]?.busy) return
  const tell = (undo: GroupUndoState) => chat.follow({ type: "undoChanged", entryId, groupId, undo })
  tell({ busy: true, error: null })
  const copy = copyIn(entry)
  const step = direction === "UNDO" ? "undoChangeSet" : "redoChangeSet"
  const result = await changeTrackingService[step](copy, groupId, { dryRun })
  const isUndone = direction === "UNDO"
  // The history already stands where this step would lead. The chat is set right, even on a dry
  // run, and no event is fired because nothing changed just now.
  if (result.success && result.alreadyReverted) return tell({ undone: isUndone, busy: false, preview: null })
  // A success that applied nothing is shown as an error too, since there is nothing to confirm.
  if (!result.success || result.applied.length === 0)
    return tell({ busy: false, preview: null, error: undoErrorMessage(result, direction) })
  if (dryRun) {
    const preview = { direction, count: result.applied.length, skipped: skippedSummary(result.skipped) }
    return tell({ busy: false, preview })
  }
  tell({ undone: isUndone, busy: false, preview: null })
  firePageEvent("ontologyRollback", {
    projectId: copy.projectId,
    changeSetId: groupId,
    direction,
    ...(result.auditId && { auditId: result.auditId }),
    source: "AI",
    username: "You",
    originalAuthor: "Ask AI",
    success: true,
  })
  const diff = entry.groups.find(({ serverGroupId }) => serverGroupId === groupId)?.diff ?? []
  // After an undo the `before` texts stand in the ontology, after a redo the `after` texts. Blank
  // ones are dropped, as they leave nothing to mark.
  const texts = diff.map(({ before, after }) => (isUndone ? before : after)).filter(text => text.trim())
  markChanges(copy, { texts, ranges: [] })
}

function skippedSummary(skipped: ChangeSetStepResult["skipped"]): string | null {
  if (skipped.length === 0) return null
  const reasons = skipped.map(({ reason }) => reason?.trim() || "It couldn't be reverted")
  // The number counts every skipped change, but equal reasons are told once: three skipped for
  // reasons A, A and B give "3 skipped: A; B".
  return `${skipped.length} skipped: ${[...new Set(reasons)].join("; ")}`
}

export function undoErrorMessage(
  { status, skipped }: Pick<ChangeSetStepResult, "status" | "skipped">,
  direction: UndoPreview["direction"],
): string {
  const verb = direction === "UNDO" ? "undo" : "redo"
  switch (status) {
    case 403:
      return `You don't have permission to ${verb} this edit.`
    case 404:
      return "This edit is no longer in history."
    // 200 belongs here because stepGroup also asks for a message when a successful step applied
    // nothing.
    case 200:
    case 409: {
      const summary = skippedSummary(skipped)
      return `Nothing can be ${verb === "undo" ? "undone" : "redone"}.${summary ? ` ${summary}.` : ""}`
    }
    default:
      return `Couldn't ${verb} this edit. Try again.`
  }
}
