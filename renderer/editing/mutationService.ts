import { apiClient } from "../core/apiClient.ts"
import { resolveUserIdentity } from "../core/hostEnvironment.ts"
import { accessRefusal, applyMutations } from "./applyMutations.ts"
import { combinedEdits, type PropertyRelation } from "./combinedEdits.ts"
import { draftParams } from "./draftRequests.ts"
import {
  isPrivateEditMode,
  resolveUseDraft,
  setDraftRequired,
  setPublicEditDisabledHandler,
  setRealTimeSync,
} from "./editMode.ts"
import { type Editor, entityEdits } from "./entityEdits.ts"

/** One relation of a property and what shall stand in its place. */
export interface RelationEdit {
  readonly operation: "edit"
  readonly entityIri: string
  readonly relationshipType: PropertyRelation
  readonly oldTargetIri: string
  readonly targetIri: string
  readonly userId?: string | null
  readonly username?: string | null
}

/**
 * The edits that the page makes to an ontology's entities. Every edit takes the project first and resolves once
 * the server has applied it; a refused one rejects with a text for the user and a `reason`.
 */
export const mutationService = {
  setRealTimeSync,
  setPublicEditDisabledHandler,
  setDraftRequired,
  isPrivateEditMode,
  resolveUseDraft,
  applyMutations,
  ...entityEdits,
  ...combinedEdits,

  // The next three announce nothing: their callers mark the ontology as unsaved and fire `ontologyChangesSaved`.

  async renameEntity(projectId: string, oldIri: string, newIri: string, ...editor: Editor): Promise<void> {
    const { userId, username } = resolveUserIdentity(...editor)
    const query = `draft=${resolveUseDraft()}&userId=${encodeURIComponent(userId)}&username=${encodeURIComponent(username)}`
    const url = `/api/ontology/entity/${encodeURIComponent(projectId)}/rename?${query}`
    await apiClient.post(url, { oldIri, newIri })
  },

  async editRelation(projectId: string, relation: RelationEdit): Promise<void> {
    const identity = resolveUserIdentity(relation.userId, relation.username)
    const url = `/api/ontology/${encodeURIComponent(projectId)}/relation?draft=${resolveUseDraft()}`
    await apiClient.put(url, { ...relation, ...identity }).catch(error => {
      throw accessRefusal(error) ?? error
    })
  },

  async addDlQueryClass(
    projectId: string,
    expression: string,
    className: string,
    userId?: string | null,
  ): Promise<void> {
    const identity = resolveUserIdentity(userId)
    const url = `/api/ontology/${encodeURIComponent(projectId)}/dl/add?draft=${resolveUseDraft()}`
    await apiClient.post(url, { expression, className, userEmail: identity.userId, ...identity })
  },

  /** The classes below a class on all levels; `truncated` when there are too many to list. */
  getDescendants: (projectId: string, parentIri: string) =>
    apiClient.get<{ readonly iris: readonly string[]; readonly truncated: boolean }>(
      `/api/ontology/classes/descendants/${encodeURIComponent(projectId)}`,
      { parentIri, ...draftParams() },
    ),
}
