import type { MutationOp } from "../../../protocol/mutations.ts"
import { apiClient, unwrapData } from "../../core/apiClient.ts"

export interface DraftStats {
  readonly unappliedDrafts?: number
  readonly totalDrafts?: number
}

export interface PublishPreview {
  readonly conflictType?: string
  readonly mainChangedSinceDraft?: boolean
  readonly conflicts?: readonly {
    readonly entityIRI: string
    readonly entityLabel?: string
    readonly changedBy?: string
  }[]
}

export interface DraftCopyInfo {
  readonly tripleCount?: number
  readonly mainRevisionAtCopy?: number
}

export type DraftCopyStatus = "READY" | "COPYING" | "FAILED" | "NOT_FOUND"

export interface DraftSettings {
  readonly requireDraftForMembers: boolean
  readonly isOwner: boolean
  readonly shared: boolean
}

/** How each conflict between a draft and the shared ontology is settled, by entity. */
export type DraftResolutions = Readonly<Record<string, unknown>>

function draftUrl(projectId: string, path: string): string {
  return `/api/ontology/${encodeURIComponent(projectId)}/${path}`
}

/** The query of a read: whose draft, and a value that no cache has seen. */
function freshQuery(userId: string | undefined) {
  return { _cb: Date.now(), ...(userId ? { userId } : {}) }
}

function generateSessionId(): string {
  return `session_${Date.now()}_${Math.random().toString(36).slice(2, 11)}`
}

/** The user's private draft of a project. Failures reach the caller, who shows them. */
export const draftTrackingService = {
  async recordDrafts(
    projectId: string,
    ops: readonly MutationOp[],
    userId = "anonymous",
    username = "Anonymous",
    sessionId = generateSessionId(),
  ): Promise<void> {
    await apiClient.post(draftUrl(projectId, "drafts"), { ops, userId, username, sessionId })
  },

  async getDrafts(projectId: string, userId?: string): Promise<readonly unknown[]> {
    const answer = await apiClient.get(draftUrl(projectId, "drafts"), freshQuery(userId))
    return unwrapData<{ drafts?: readonly unknown[] }>(answer).drafts ?? []
  },

  async getDraftStats(projectId: string, userId?: string): Promise<DraftStats> {
    try {
      const answer = await apiClient.get(draftUrl(projectId, "drafts/stats"), freshQuery(userId))
      if (!answer) throw new Error("No response from server")
      const { success: _success, projectId: _projectId, ...stats } = unwrapData(answer)
      return stats
    } catch (error) {
      console.error("[draftTrackingService] getDraftStats failed:", error)
      throw error
    }
  },

  async getPublishPreview(projectId: string, userId: string): Promise<PublishPreview> {
    return unwrapData(await apiClient.get(draftUrl(projectId, "drafts/publish-preview"), freshQuery(userId)))
  },

  /** Publishes the draft; the resolutions count only when merging. */
  applyDrafts(
    projectId: string,
    userId: string,
    force = false,
    merge = false,
    resolutions?: DraftResolutions,
  ): Promise<unknown> {
    const options = `${force ? "&force=true" : ""}${merge ? "&merge=true" : ""}`
    const url = `${draftUrl(projectId, "drafts/apply")}?userId=${encodeURIComponent(userId)}${options}`
    return apiClient.post(url, merge ? resolutions : undefined)
  },

  /** Without a user the server discards the caller's own draft, never anybody else's. */
  discardDrafts(projectId: string, userId?: string) {
    const query = userId ? `?userId=${encodeURIComponent(userId)}` : ""
    return apiClient.delete<{ success?: boolean; message?: string }>(
      `${draftUrl(projectId, "drafts")}${query}`,
    )
  },

  async clearAppliedDrafts(projectId: string): Promise<void> {
    await apiClient.delete(draftUrl(projectId, "drafts/applied"))
  },

  /** Makes the copy of the ontology that a draft starts from. */
  async initiateDraftCopy(projectId: string, userId: string): Promise<DraftCopyInfo> {
    const answer = unwrapData<DraftCopyInfo & { success?: boolean; reason?: string }>(
      await apiClient.post(draftUrl(projectId, "draft/copy"), { userId }),
    )
    if (answer.success !== true) throw new Error(answer.reason || "Failed to initiate draft copy")
    return { tripleCount: answer.tripleCount, mainRevisionAtCopy: answer.mainRevisionAtCopy }
  },

  async getDraftCopyStatus(projectId: string, userId: string): Promise<DraftCopyStatus> {
    const answer = await apiClient.get(draftUrl(projectId, "draft/copy/status"), { userId })
    return unwrapData<{ status: DraftCopyStatus }>(answer).status
  },

  async getDraftSettings(projectId: string, userId: string): Promise<DraftSettings> {
    const answer = await apiClient.get(draftUrl(projectId, "draft/settings"), { userId })
    const settings = unwrapData<Partial<DraftSettings>>(answer)
    return {
      requireDraftForMembers: Boolean(settings.requireDraftForMembers),
      isOwner: Boolean(settings.isOwner),
      shared: Boolean(settings.shared),
    }
  },

  async setRequireDraftForMembers(projectId: string, userId: string, required: boolean): Promise<void> {
    await apiClient.put(draftUrl(projectId, "draft/settings"), { userId, requireDraftForMembers: required })
  },

  generateSessionId,
}
