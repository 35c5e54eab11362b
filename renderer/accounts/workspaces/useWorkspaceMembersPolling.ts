/*
 * Keeps the members, owner and name of a workspace up to date by asking the server at a fixed
 * interval. `refreshMembers` fetches and stores all three; the timer calls it, and callers can do
 * so as well. The setters are handed out too, so a caller with fresher data can put it in place
 * before the next poll.
 */
import { useCallback, useEffect, useState } from "react"
import type { WorkspaceRecord } from "../../../protocol/routes/workspaces.ts"
import { apiClient } from "../../core/apiClient.ts"
import { isDesktopApp } from "../../core/hostEnvironment.ts"
import type { AuthUser } from "../../core/session.ts"
import { toMemberRows, type WorkspaceMemberRowData } from "./workspaceMembers.ts"

const pollInterval = 15_000

export type WorkspaceMembersState = ReturnType<typeof useWorkspaceMembersPolling>

/** The workspace's members, owner and name; none in the desktop application, whose user works alone. */
export function useWorkspaceMembersPolling(user: AuthUser | null) {
  const [teamMembers, setTeamMembers] = useState<readonly WorkspaceMemberRowData[]>([])
  const [workspaceOwnerId, setWorkspaceOwnerId] = useState<string>()
  const [workspaceDisplayName, setWorkspaceDisplayName] = useState("")
  // Without an id `refreshMembers` returns at once, so the timer still ticks in the desktop
  // application but sends nothing.
  const workspaceId = isDesktopApp() ? undefined : user?.workspaceId

  const refreshMembers = useCallback(async () => {
    if (!workspaceId) return
    try {
      const workspace = await fetchWorkspace(workspaceId)
      const rows = toMemberRows(workspace.members ?? [])
      // Keeps the old array when the content is equal. React then sees the same reference, and a
      // poll without news does not make the list look changed.
      setTeamMembers(shown => (JSON.stringify(shown) === JSON.stringify(rows) ? shown : rows))
      setWorkspaceOwnerId(workspace.ownerId)
      setWorkspaceDisplayName(workspace.name ?? "")
    } catch {
      // The next poll asks again; until then the last known members stand.
    }
  }, [workspaceId])

  useEffect(() => {
    // The first call comes after 15 seconds, not at once; whoever needs members earlier calls
    // `refreshMembers`.
    const timer = setInterval(refreshMembers, pollInterval)
    // Another workspace id makes a new `refreshMembers`, so the timer of the old workspace is
    // stopped before the next one starts.
    return () => clearInterval(timer)
  }, [refreshMembers])

  return {
    refreshMembers,
    teamMembers,
    setTeamMembers,
    workspaceOwnerId,
    setWorkspaceOwnerId,
    workspaceDisplayName,
    setWorkspaceDisplayName,
  }
}

export function fetchWorkspace(workspaceId: string): Promise<Partial<WorkspaceRecord>> {
  return apiClient.request("GET /api/workspaces/{workspaceId}", { params: { workspaceId } })
}
