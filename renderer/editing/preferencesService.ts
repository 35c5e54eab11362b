import { apiClient, unwrapData } from "../core/apiClient.ts"

/** A user's way of editing a project: live in the shared ontology, or in a private draft. */
export type SyncMode = "public" | "private"

function preferencesUrl(projectId: string): string {
  return `/api/preferences/${encodeURIComponent(projectId)}`
}

/** The user's stored choices for a project. */
export const preferencesService = {
  /** Null when none is stored or the server cannot tell. */
  async getSyncMode(projectId: string): Promise<SyncMode | null> {
    const answer = await apiClient.get(preferencesUrl(projectId)).catch(() => undefined)
    const { syncMode } = unwrapData<{ syncMode?: unknown }>(answer)
    return syncMode === "public" || syncMode === "private" ? syncMode : null
  },

  saveSyncMode(projectId: string, syncMode: SyncMode): void {
    // The choice holds for this session anyway; the next one asks again when it could not be stored.
    apiClient.put(preferencesUrl(projectId), { syncMode }).catch(() => {})
  },
}
