import { apiClient, unwrapData } from "../core/apiClient.ts"

/** A project as the server lists it. */
export interface ProjectRecord {
  readonly projectId: string
  readonly name: string
  readonly description?: string
  readonly createdAt: string
  readonly updatedAt: string
  readonly fileCount: number
  readonly memberCount: number
  readonly ownerId: string
  /** "WORKSPACE" for everybody in the workspace, "SPECIFIC" for chosen members; else not shared. */
  readonly visibility?: string
  readonly members?: readonly ProjectMember[]
  /** The user may rename or delete the project, but not open it. */
  readonly isPrivateRestricted?: boolean
}

export interface ProjectMember {
  readonly userId: string
  readonly username: string
  readonly email: string
  readonly role: string
  /** "WORKSPACE_OWNER" or "WORKSPACE_ADMIN" when the access comes from the role in the workspace. */
  readonly workspaceEditorLink?: string
}

/** The projects whose name or description holds the query, in any letter case. */
export function filterProjects(projects: readonly ProjectRecord[], query: string): readonly ProjectRecord[] {
  const wanted = query.toLowerCase()
  if (!wanted) return projects
  return projects.filter(({ name, description }) =>
    [name, description].some(text => text?.toLowerCase().includes(wanted)),
  )
}

export async function fetchProject(projectId: string): Promise<ProjectRecord> {
  const answer = unwrapData<ProjectRecord & { readonly project?: ProjectRecord }>(
    await apiClient.get(`/api/projects/${projectId}`),
  )
  return answer.project ?? answer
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
  await apiClient.patch(`/api/projects/${projectId}/rename`, { name })
}
