import { useCallback, useEffect, useRef, useState } from "react"
import { onPageEvent } from "../../../protocol/pageEvents.ts"
import { ApiError, apiClient } from "../../core/apiClient.ts"
import { apiErrorText } from "../../core/apiErrorText.ts"
import { isDesktopApp } from "../../core/hostEnvironment.ts"
import { listIn } from "../../core/serverAnswers.ts"
import type { AuthUser } from "../../core/session.ts"
import {
  isReasoningPushConnected,
  onReasoningPushStateChange,
} from "../../editing/reasoning/reasoningJobTopics.ts"
import { fetchWorkspace, type WorkspaceMembersState } from "../workspaces/useWorkspaceMembersPolling.ts"
import { toMemberRows } from "../workspaces/workspaceMembers.ts"
import type { ProjectRecord } from "./projects.ts"

/** The workspace's projects, as first loaded, as loaded again after an action, and as others change them. */
export function useDashboardProjects(
  user: AuthUser | null,
  { teamMembers, setTeamMembers, setWorkspaceOwnerId, setWorkspaceDisplayName }: WorkspaceMembersState,
  signOut: () => void,
) {
  const [{ projects, unreadable }, setList] = useState<ProjectList>({ projects: [], unreadable: 0 })
  const [loading, setLoading] = useState(true)
  const [hasLoaded, setHasLoaded] = useState(false)
  const [loadError, setLoadError] = useState<string | null>(null)
  const workspaceId = user?.workspaceId

  const loadMembers = useCallback(async () => {
    if (isDesktopApp() || !workspaceId) return
    try {
      const workspace = await fetchWorkspace(workspaceId)
      setWorkspaceOwnerId(workspace.ownerId)
      setWorkspaceDisplayName(workspace.name ?? "")
      setTeamMembers(toMemberRows(workspace.members ?? []))
    } catch (error) {
      console.error("[ProjectDashboard] Error loading workspace members:", error)
    }
  }, [workspaceId, setTeamMembers, setWorkspaceOwnerId, setWorkspaceDisplayName])

  const requests = useRef({ latest: 0, shown: 0 })
  const loadProjects = useCallback(async () => {
    const request = ++requests.current.latest
    const loaded = await fetchProjects(workspaceId)
    // Answers overtake each other, and an older one must not take back what a newer one has told.
    if (request < requests.current.shown) return
    requests.current.shown = request
    setList(loaded)
  }, [workspaceId])

  const loadData = useCallback(async () => {
    setLoading(true)
    setLoadError(null)
    try {
      await loadProjects()
      await loadMembers()
      setHasLoaded(true)
    } catch (error) {
      console.error("Error loading dashboard data:", error)
      // The desktop has no session that could have ended.
      if (error instanceof ApiError && error.status === 401 && !isDesktopApp()) return signOut()
      setHasLoaded(false)
      setLoadError(apiErrorText(error, "We couldn't load this workspace's projects."))
    } finally {
      setLoading(false)
    }
  }, [loadProjects, loadMembers, signOut])

  useEffect(() => {
    void loadData()
  }, [loadData])

  useEffect(() => {
    // A failure leaves the list as it is; the next event or reload brings it up to date.
    const reload = () => loadProjects().catch(() => {})
    const endings = [
      onPageEvent("workspaceEvent", ({ type }) => {
        // A private project that is shared with the user opens from then on.
        if (["PROJECT_CREATED", "PROJECT_DELETED", "PROJECT_RIGHTS_CHANGED"].includes(type)) void reload()
      }),
      // Nobody has told what happened before the live connection was there.
      onReasoningPushStateChange(() => {
        if (isReasoningPushConnected()) void reload()
      }),
    ]
    return () => {
      for (const end of endings) end()
    }
  }, [loadProjects])

  const memberCount = teamMembers.filter(({ status }) => status === "ACTIVE").length
  const countOfProjects = useRef(0)
  useEffect(() => {
    // Whoever joins or leaves is in the projects or gone from them, too. The first members come with the first projects.
    if (countOfProjects.current > 0 && memberCount !== countOfProjects.current) loadProjects().catch(() => {})
    countOfProjects.current = memberCount
  }, [memberCount, loadProjects])

  return { projects, unreadable, loading, hasLoaded, loadError, loadData }
}

interface ProjectList {
  readonly projects: readonly ProjectRecord[]
  /** How many are missing, because their records are damaged. */
  readonly unreadable: number
}

async function fetchProjects(workspaceId: string | undefined): Promise<ProjectList> {
  const answer = await apiClient.request("GET /api/projects/my", { query: { workspaceId } })
  const projects = listIn(answer, "projects")
  if (!projects) throw new Error("The server's answer holds no projects.")
  // An entry without an id can't be opened.
  return { projects: projects.filter(project => project?.projectId), unreadable: answer.unreadable ?? 0 }
}
