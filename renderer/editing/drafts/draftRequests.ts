import type { RouteAddress } from "../../../protocol/routes/routeAddress.ts"
import type { CachedSource } from "../../../protocol/routes/source.ts"
import { apiClient } from "../../core/apiClient.ts"
import { isDesktopApp, resolveUserIdentity } from "../../core/hostEnvironment.ts"
import type { SyncMode } from "../preferencesService.ts"
import { isPrivateEditMode } from "./editMode.ts"

/** Whether reads and side requests must address the user's draft. The desktop has one working copy and none. */
export function isDraftRequestMode(): boolean {
  return !isDesktopApp() && isPrivateEditMode()
}

/** Whether edits go straight to the shared ontology and leave nothing to save or publish. */
export function isPublicEditing(): boolean {
  return !isDesktopApp() && !isPrivateEditMode()
}

/** The query parameters that name the user's draft; none outside draft request mode. */
export function draftParams(): { draft?: "true"; userId?: string } {
  return isDraftRequestMode() ? { draft: "true", userId: resolveUserIdentity().userId } : {}
}

export function withDraftFlag<Answer>(url: RouteAddress<Answer>): RouteAddress<Answer> {
  return isDraftRequestMode() ? withQuery(url, "draft=true") : url
}

export function withDraftUser(url: string): string {
  if (!isDraftRequestMode()) return url
  return withQuery(url, `draft=true&userId=${encodeURIComponent(resolveUserIdentity().userId)}`)
}

function withQuery(url: string, query: string): string {
  return `${url}${url.includes("?") ? "&" : "?"}${query}`
}

/** Whether the screen offers what only a draft needs: pulling, publishing and pull requests. */
export function draftActionsVisible(syncMode: SyncMode, isDesktop: boolean): boolean {
  return syncMode === "private" && !isDesktop
}

export const codeViewCache = {
  async store(projectId: string, source: CachedSource): Promise<void> {
    await apiClient.request("POST /api/ontology/{pid}/code-view-cache", {
      params: { pid: projectId },
      query: draftParams(),
      body: source,
    })
  },
}
