import { type CommittedChange, firePageEvent, onPageEvent } from "../../protocol/pageEvents.ts"
import { newOperationId } from "./hostEnvironment.ts"
import { readField } from "./readField.ts"

/**
 * How the page learns that an ontology was changed, whoever changed it. The API client announces through this
 * module too, so it imports no client.
 */

const rememberedAnnouncements = 200
const announced: string[] = []

/** What is announced of an edit: a typed operation, or the name of a change that is no typed operation. */
interface AnnouncedOp {
  readonly type: string
  readonly iri?: string
}

export function announceAppliedMutation(
  projectId: string,
  ops: readonly AnnouncedOp[],
  changeSetId: string | undefined,
  draft: boolean,
): void {
  const opTypes = ops.map(op => op.type)
  if (!firePageEvent("ontology:mutated", { projectId, ops: opTypes })) return
  const entityIRIs = ops.map(op => op.iri ?? "")
  publishCommittedChange({ projectId, direction: "APPLY", changeSetId, entityIRIs, opTypes, draft })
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

const everyCategory = [
  "ontologyMerge",
  "draftPublish",
  "draftPull",
  // Written as a whole, past the typed edits.
  "codeViewSave",
  "codeAssistantApply",
  "projectRestored",
  "spreadsheetImport",
  "rollback",
]

const changedBy = {
  classes: [
    "createClass",
    "deleteClass",
    "addSubClassOf",
    "deleteSubClassOf",
    "updateSubClassOf",
    "updateClassLabel",
  ],
  properties: [
    "createObjectProperty",
    "createDataProperty",
    "deleteObjectProperty",
    "deleteDataProperty",
    "addSubPropertyOf",
    "deleteSubPropertyOf",
    "updateSubPropertyOf",
  ],
  annotationProperties: ["createAnnotationProperty", "deleteAnnotationProperty"],
  individuals: ["createIndividual", "deleteIndividual", "addClassAssertion", "removeClassAssertion"],
  datatypes: ["createDatatype", "deleteDatatype"],
} satisfies Record<string, string[]>

export type EntityCategory = keyof typeof changedBy

const categories = Object.keys(changedBy) as EntityCategory[]

/** The entity lists that an applied change makes out of date; an undo or redo names no operations and gives none. */
export function committedChangeCategories(
  change: Pick<CommittedChange, "direction" | "opTypes">,
): EntityCategory[] {
  if (change.direction !== "APPLY") return []
  const affects = (types: readonly string[]) => change.opTypes.some(type => types.includes(type))
  return categories.filter(category => affects(everyCategory) || affects(changedBy[category]))
}

/** Why an edit was refused, for editors that offer a way on. */
export type EditRefusalReason = "draftRequired" | "viewOnly" | "draftCopyNotReady"

/** Whether an answer says that the project takes edits through drafts only. */
export function isPublicEditDisabled(status: number | undefined, body: unknown): boolean {
  return status === 403 && readField(body, "code") === "PUBLIC_EDIT_DISABLED"
}

/** What a refused edit's error tells besides its message. */
export interface RefusedEdit {
  reason?: EditRefusalReason
  publicEditNotified?: boolean
}

/** Marks the error of a refused public edit and tells the page, so that it can offer a draft. */
export function markDraftRequired(error: RefusedEdit): void {
  error.reason = "draftRequired"
  error.publicEditNotified = true
  firePageEvent("kelvarin:public-edit-disabled")
}
