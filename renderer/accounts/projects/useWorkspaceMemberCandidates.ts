/*
 * Loads the workspace's members and narrows them to those who can be offered for sharing. A load
 * starts on mount and whenever the workspace or the refresh key changes, and can be repeated by
 * the caller after an error. The search text is only kept here; the returned list isn't filtered
 * by it.
 */
import { useCallback, useEffect, useMemo, useState } from "react"
import type { WorkspaceMember } from "../../../protocol/routes/workspaces.ts"
import { fetchWorkspace } from "../workspaces/useWorkspaceMembersPolling.ts"
import { listShareCandidates, normalizeEmail } from "./projectSharing.ts"

/** The signed-in user, who is never offered. */
export interface CurrentUser {
  readonly userId?: string | undefined
  readonly email?: string | undefined
}

/** The members of the workspace with whom a project can be shared, and the search among them. */
export function useWorkspaceMemberCandidates(
  workspaceId: string | undefined,
  excludeEmails: readonly string[],
  refreshKey: unknown,
  currentUser: CurrentUser | null,
) {
  const [members, setMembers] = useState<readonly WorkspaceMember[]>([])
  const [loadingMembers, setLoadingMembers] = useState(true)
  const [membersLoadError, setMembersLoadError] = useState<string | null>(null)
  const [memberSearch, setMemberSearch] = useState("")
  const { userId, email } = currentUser ?? {}
  // Joined into one string because useMemo compares by identity: a caller's new array with the
  // same addresses would otherwise rebuild the list at every render.
  const excluded = excludeEmails.map(normalizeEmail).join("\n")

  const workspaceMembers = useMemo(
    () => listShareCandidates(members, userId, email, new Set(excluded.split("\n"))),
    [members, userId, email, excluded],
  )

  const loadWorkspaceMembers = useCallback(async () => {
    setMembersLoadError(null)
    if (!workspaceId) {
      setMembers([])
      // Loading starts out as true, so this early exit has to end it as well.
      setLoadingMembers(false)
      setMembersLoadError("Select a workspace before choosing specific members.")
      return
    }
    setLoadingMembers(true)
    try {
      setMembers((await fetchWorkspace(workspaceId)).members ?? [])
    } catch {
      // Members from an earlier load must not stay on offer beside the error.
      setMembers([])
      setMembersLoadError("Could not load workspace members. Try again.")
    } finally {
      setLoadingMembers(false)
    }
  }, [workspaceId])

  // biome-ignore lint/correctness/useExhaustiveDependencies: a new refresh key asks for nothing but a new load
  useEffect(() => {
    // A reload through the returned function keeps the search; only a new workspace or refresh key
    // clears it.
    setMemberSearch("")
    void loadWorkspaceMembers()
  }, [loadWorkspaceMembers, refreshKey])

  return {
    workspaceMembers,
    loadingMembers,
    membersLoadError,
    memberSearch,
    setMemberSearch,
    loadWorkspaceMembers,
  }
}
