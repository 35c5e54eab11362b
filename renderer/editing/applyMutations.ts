import type { MutationBatch, MutationOp } from "../../protocol/mutations.ts"
import { isLost } from "../core/ApiError.ts"
import { ApiError, apiClient } from "../core/apiClient.ts"
import { type EditRefusalReason, needsDraft } from "../core/committedChanges.ts"
import { resolveUserIdentity } from "../core/hostEnvironment.ts"
import type { OntologyCopy } from "../core/ontologyCopy.ts"
import { readField } from "../core/readField.ts"

/** The last request whose answer got lost. By its session the server knows it again, and applies it once. */
let unanswered: { readonly request: string; readonly sessionId: string } | undefined

/** The one way of all typed edits to the server. A batch is applied as a whole and undone in one step. */
export async function applyMutations(
  copy: OntologyCopy,
  ops: readonly MutationOp[],
  newSessionId = `session_${Date.now()}`,
): Promise<void> {
  const identity = resolveUserIdentity()
  const opTypes = ops.map(op => op.type)
  console.log("[MutationService]", copy.projectId, ops.length, copy.isDraft ? "draft" : "public", opTypes)
  const sent = JSON.stringify([copy, ops])
  const sessionId = unanswered?.request === sent ? unanswered.sessionId : newSessionId
  unanswered = undefined
  const batch: MutationBatch = { ops, ...identity, sessionId }
  const request = { copy, body: batch, edit: ops }
  await apiClient.request("POST /api/ontology/mutations/{pid}", request).catch(error => {
    if (isLost(error)) unanswered = { request: sent, sessionId }
    throw copyRefusal(error) ?? accessRefusal(error) ?? error
  })
}

/** What the server's refusal of an edit means for the user; undefined for any other failure. */
function accessRefusal(error: unknown): Error | undefined {
  if (!(error instanceof ApiError) || error.status !== 403) return undefined
  if (!readField(error.data, "viewOnly")) {
    if (!needsDraft(error.status, error.data)) return undefined
    return refusal(
      "draftRequired",
      "The project owner turned off public editing. Switch to Draft Mode to make your changes.",
    )
  }
  if (readField(error.data, "draftAllowed")) {
    return refusal(
      "draftRequired",
      "You can view this project and edit via draft mode. Switch to Draft Mode to make your changes, then raise a pull request.",
    )
  }
  return refusal(
    "viewOnly",
    "You have view-only access to this project. Contact the project owner to request edit permissions.",
  )
}

function copyRefusal(error: unknown): Error | undefined {
  if (!(error instanceof ApiError) || error.status !== 409 || !readField(error.data, "draftCopyNotReady")) {
    return undefined
  }
  return refusal(
    "draftCopyNotReady",
    "Private draft is still copying the ontology. Wait a moment and try again, or switch to Public mode.",
  )
}

function refusal(reason: EditRefusalReason, message: string): Error {
  return Object.assign(new Error(message), { reason })
}
