import type { MutationOp } from "../../../protocol/mutations.ts"
import type {
  DraftCopyInfo,
  DraftCopyStatus,
  DraftResolutions,
  DraftSettings,
  DraftStats,
  PublishPreview,
} from "../../../protocol/routes/drafts.ts"
import { apiClient } from "../../core/apiClient.ts"

/** The query of a read: whose draft, and a value that no cache has seen. */
function freshQuery(userId: string | undefined) {
  return { _cb: Date.now(), ...(userId ? { userId } : {}) }
}

function generateSessionId(): string {
  return `session_${Date.now()}_${Math.random().toString(36).slice(2, 11)}`
}

/**
 * The user's private draft of a project. Failures reach the caller, who shows them. The page edits and publishes a draft by the same
 * requests as the shared ontology: `recordDrafts`, `getDrafts`, `applyDrafts` and `clearAppliedDrafts` wait for a screen that needs them.
 */
export const draftTrackingService = {
  async recordDrafts(
    projectId: string,
    ops: readonly MutationOp[],
    userId = "anonymous",
    username = "Anonymous",
    sessionId = generateSessionId(),
  ): Promise<void> {
    await apiClient.request("POST /api/ontology/{shared}/drafts", {
      params: { shared: projectId },
      body: { ops, userId, username, sessionId },
    })
  },

  async getDrafts(projectId: string, userId?: string): Promise<readonly unknown[]> {
    const request = { params: { shared: projectId }, query: freshQuery(userId) }
    return (await apiClient.request("GET /api/ontology/{shared}/drafts", request)).drafts ?? []
  },

  async getDraftStats(projectId: string, userId?: string): Promise<DraftStats> {
    try {
      const request = { params: { shared: projectId }, query: freshQuery(userId) }
      const answer: DraftStats & { success?: boolean; projectId?: string } = await apiClient.request(
        "GET /api/ontology/{shared}/drafts/stats",
        request,
      )
      const { success: _success, projectId: _projectId, ...stats } = answer
      return stats
    } catch (error) {
      console.error("[draftTrackingService] getDraftStats failed:", error)
      throw error
    }
  },

  async getPublishPreview(projectId: string, userId: string): Promise<PublishPreview> {
    const request = { params: { shared: projectId }, query: freshQuery(userId) }
    return apiClient.request("GET /api/ontology/{shared}/drafts/publish-preview", request)
  },

  /** Publishes the draft; the resolutions count only when merging. */
  applyDrafts(
    projectId: string,
    userId: string,
    force = false,
    merge = false,
    resolutions?: DraftResolutions,
  ): Promise<unknown> {
    return apiClient.request("POST /api/ontology/{shared}/drafts/apply", {
      params: { shared: projectId },
      query: { userId, ...(force && { force }), ...(merge && { merge }) },
      ...(merge && resolutions && { body: resolutions }),
    })
  },

  /** Without a user the server discards the caller's own draft, never anybody else's. */
  discardDrafts(projectId: string, userId?: string) {
    return apiClient.request("DELETE /api/ontology/{shared}/drafts", {
      params: { shared: projectId },
      query: { draft: true, ...(userId && { userId }) },
      edit: [{ type: "draftDiscard" }],
    })
  },

  async clearAppliedDrafts(projectId: string): Promise<void> {
    await apiClient.request("DELETE /api/ontology/{shared}/drafts/applied", { params: { shared: projectId } })
  },

  /** Makes the copy of the ontology that a draft starts from. */
  async initiateDraftCopy(projectId: string, userId: string): Promise<DraftCopyInfo> {
    const answer = await apiClient.request("POST /api/ontology/{shared}/draft/copy", {
      params: { shared: projectId },
      body: { userId },
    })
    if (answer.success !== true) throw new Error(answer.reason || "Failed to initiate draft copy")
    return { tripleCount: answer.tripleCount, mainRevisionAtCopy: answer.mainRevisionAtCopy }
  },

  async getDraftCopyStatus(projectId: string, userId: string): Promise<DraftCopyStatus> {
    const request = { params: { shared: projectId }, query: { userId } }
    return (await apiClient.request("GET /api/ontology/{shared}/draft/copy/status", request)).status
  },

  async getDraftSettings(projectId: string, userId: string): Promise<DraftSettings> {
    const request = { params: { shared: projectId }, query: { userId } }
    const settings = await apiClient.request("GET /api/ontology/{shared}/draft/settings", request)
    return {
      requireDraftForMembers: Boolean(settings.requireDraftForMembers),
      isOwner: Boolean(settings.isOwner),
      shared: Boolean(settings.shared),
    }
  },

  async setRequireDraftForMembers(projectId: string, userId: string, required: boolean): Promise<void> {
    await apiClient.request("PUT /api/ontology/{shared}/draft/settings", {
      params: { shared: projectId },
      body: { userId, requireDraftForMembers: required },
    })
  },

  generateSessionId,
}
