import type { AppliedChange } from "../../protocol/changes.ts"
import { type CommittedChange, firePageEvent, onPageEvent } from "../../protocol/pageEvents.ts"
import type { Edited } from "../../protocol/routes/answers.ts"
import { newOperationId } from "./hostEnvironment.ts"
import { readField } from "./readField.ts"

/**
 * How the page learns that an ontology was changed, whoever changed it. The API client announces through this
 * module too, so it imports no client.
 */

const rememberedAnnouncements = 200
const announced: string[] = []

/** What an edit is called in the page's events, for other programs that listen: a typed operation, or a name alone. */
export interface EditName {
  readonly type: string
  readonly iri?: string
}

/** Edits of an ontology's header share a name. */
export const headerEdit: readonly EditName[] = [{ type: "ontologyHeader" }]

/** Tells the page what the answer to an edit, an undo or a redo says. */
export function announceAnswer(
  projectId: string,
  { change, changeSetId }: Partial<Edited>,
  edit: readonly EditName[] | undefined,
  draft: boolean,
): void {
  if (change && change.direction !== "APPLY")
    publishCommittedChange({ projectId, draft, opTypes: edit?.map(({ type }) => type), ...recordOf(change) })
  else if (change || edit)
    announceAppliedMutation(projectId, edit ?? [], change?.changeSetId ?? changeSetId, draft, change)
}

/** Others have changed the ontology, and the page has not heard of it: anything may differ. */
export function announceUnknownChanges(projectId: string, draft: boolean): void {
  publishCommittedChange({ projectId, direction: "APPLY", draft, isRemote: true })
}

/** Without `change` anything may differ since. */
export function announceAppliedMutation(
  projectId: string,
  ops: readonly EditName[],
  changeSetId: string | undefined,
  draft: boolean,
  change?: AppliedChange,
): void {
  const opTypes = ops.map(op => op.type)
  if (!firePageEvent("ontology:mutated", { projectId, ops: opTypes })) return
  const entityIRIs = ops.length > 0 ? ops.map(op => op.iri ?? "") : change?.iris
  publishCommittedChange({
    projectId,
    direction: "APPLY",
    changeSetId,
    auditId: change?.auditId,
    entityIRIs,
    opTypes,
    draft,
    change,
  })
}

/** What an applied step is called in the page's events, however it became known. */
export function recordOf(
  change: AppliedChange,
): Pick<CommittedChange, "direction"> & Partial<CommittedChange> {
  const { direction, changeSetId, auditId, iris } = change
  const opId = direction === "APPLY" ? changeSetId : auditId
  return { direction, opId, changeSetId, auditId, entityIRIs: iris, change }
}

type Publication = Pick<CommittedChange, "projectId" | "direction" | "draft"> & Partial<CommittedChange>

/** Announces a change once: one that was published lately gives null and no event. */
export function publishCommittedChange(change: Publication): CommittedChange | null {
  const record: CommittedChange = {
    ...change,
    opId: change.opId || change.changeSetId || change.auditId || newOperationId(),
    entityIRIs: [...new Set(change.entityIRIs)].filter(iri => iri),
    opTypes: change.opTypes ?? [],
    at: Date.now(),
  }
  const key = `${record.direction}:${record.opId}`
  if (announced.includes(key)) return null
  announced.push(key)
  if (announced.length > rememberedAnnouncements) announced.shift()
  return firePageEvent("kelvarin:committed-change", record) ? record : null
}

/** Calls back with every change that is announced, until the returned function is called. */
export function subscribeCommittedChanges(callback: (change: CommittedChange) => void): () => void {
  return onPageEvent("kelvarin:committed-change", callback)
}

/** Why an edit was refused, for editors that offer a way on. */
export type EditRefusalReason = "draftRequired" | "viewOnly" | "draftCopyNotReady"

/** Whether an answer says that the project takes edits, or those of this user, through drafts only. */
export function needsDraft(status: number | undefined, body: unknown): boolean {
  if (status !== 403) return false
  return readField(body, "code") === "PUBLIC_EDIT_DISABLED" || readField(body, "draftAllowed") === true
}

/** What a refused edit's error tells besides its message. */
interface RefusedEdit {
  reason?: EditRefusalReason
  publicEditNotified?: boolean
}

/** Marks the error of a refused public edit and tells the page, so that it can offer a draft. */
export function markDraftRequired(error: RefusedEdit): void {
  error.reason = "draftRequired"
  error.publicEditNotified = true
  firePageEvent("kelvarin:public-edit-disabled")
}
