import type { ProjectMember, ProjectRecord } from "../../../protocol/routes/projects.ts"
import { hasWords } from "../../../protocol/searchWords.ts"
import { apiClient } from "../../core/apiClient.ts"

export type { ProjectMember, ProjectRecord }

/** The projects whose name or description holds the query, in any letter case. */
export function filterProjects(projects: readonly ProjectRecord[], query: string): readonly ProjectRecord[] {
  return query
    ? projects.filter(({ name, description }) =>
        [name, description].some(text => text && hasWords(text, query)),
      )
    : projects
}

export async function fetchProject(projectId: string): Promise<ProjectRecord> {
  const answer = await apiClient.request("GET /api/projects/{projectId}", { params: { projectId } })
  return "project" in answer ? answer.project : answer
}

/** Whether a member's role is fixed by their role in the workspace, as far as the viewing user is concerned. */
export function isWorkspaceLinkedEditor(member: ProjectMember, viewerIsWorkspaceOwner: boolean): boolean {
  const link = member.workspaceEditorLink
  return link === "WORKSPACE_OWNER" || (link === "WORKSPACE_ADMIN" && !viewerIsWorkspaceOwner)
}

export function canRemoveProjectMember(member: ProjectMember, viewerIsWorkspaceOwner: boolean): boolean {
  return member.role !== "OWNER" && !isWorkspaceLinkedEditor(member, viewerIsWorkspaceOwner)
}

export async function renameProject(projectId: string, name: string): Promise<void> {
  await apiClient.request("PATCH /api/projects/{projectId}/rename", { params: { projectId }, body: { name } })
}
