/*
 * Makes the items of an undo or redo run and checks them against the history as the server now has
 * it. `redoStep` turns a preview into a step, and `runItem` wraps a step for a run. The two
 * revalidating functions fetch the present state through the transport and compare change ids;
 * undefined means that the items still fit, anything else is a problem with a text to show.
 */
import type { UndoPreview } from "../../../protocol/routes/undo.ts"
import { newOperationId } from "../../core/hostEnvironment.ts"
import type { OntologyCopy } from "../../core/ontologyCopy.ts"
import type { UndoConfirmation, UndoRunTransport, UndoStep } from "./UndoQueueClient.ts"

/** A step of a run, until it is done. */
export interface UndoRunItem {
  step: UndoStep
  readonly label: string
  /** Sent with the step, and again with it when its answer was lost, so that the server applies it once. */
  opId: string
  unknown?: boolean
  confirmedEarlier?: boolean
  confirmOther?: UndoConfirmation
}

export interface RevalidationProblem {
  readonly message: string
  readonly item?: string
}

const notRevalidated = { message: "Could not revalidate. Check your connection and try again." }
const historyChanged = { message: "History changed since these were queued. Stop pending and try again." }

export async function revalidateUndoQueue(
  transport: UndoRunTransport,
  copy: OntologyCopy,
  items: readonly UndoRunItem[],
): Promise<RevalidationProblem | undefined> {
  // A rejected fetch is treated like a missing queue, so both end in `notRevalidated`.
  const queue = await transport.fetchQueue(copy, items.length).catch(() => undefined)
  if (!queue) return notRevalidated
  // Fewer steps than items, such as 2 for 3, means that not all of them can be undone any more, so
  // what blocks the rest is named.
  if (queue.steps.length < items.length) {
    return { message: blockedText(queue.blocked), item: queue.blocked?.label }
  }
  return leadQueue(items, queue.steps) ? undefined : historyChanged
}

/** An undone change is in no undo queue: it must be the next redo. */
export async function revalidateRedo(
  transport: UndoRunTransport,
  copy: OntologyCopy,
  [item]: readonly UndoRunItem[],
): Promise<RevalidationProblem | undefined> {
  const state = await transport.fetchState(copy)
  if (!state) return notRevalidated
  const next = redoStep(state.redo)
  if (!item || next?.changeId !== item.step.changeId) return historyChanged
  // Replaced only once the ids match: the item goes on with the server's fresh step but keeps its
  // label and `opId`.
  item.step = next
  return undefined
}

/**
 * The order counts: items A, B lead the steps A, B, C, but not B, A, C. Steps that run out before
 * the items give false, and no items at all give true.
 */
export function leadQueue(items: readonly UndoRunItem[], steps: readonly UndoStep[]): boolean {
  return items.every((item, index) => item.step.changeId === steps[index]?.changeId)
}

export function blockedText(
  blocked: { readonly label?: string; readonly reason?: string } | undefined,
): string {
  if (!blocked) return "Some of these changes can no longer be undone."
  return `Can't undo ${blocked.label || "the next change"}: ${blocked.reason || "it was built on"}`
}

export function redoStep(preview: UndoPreview | undefined): UndoStep | undefined {
  // The audit id comes first, but only fills in for a missing `changeId`: `auditId` a1 alone gives
  // `changeId` a1, while a1 with `changeId` c1 keeps c1.
  const id = preview?.auditId || preview?.changeId
  if (!preview?.available || !id) return undefined
  const { changeId = id, changeSetId, auditId, entityIRI, label } = preview
  return { changeId, changeSetId, auditId, entityIRI, label }
}

/**
 * Each call draws a new `opId`, so a step that is sent again must keep its item instead of being
 * wrapped anew.
 */
export function runItem(step: UndoStep): UndoRunItem {
  return { step, label: step.label || "change", opId: newOperationId() }
}
