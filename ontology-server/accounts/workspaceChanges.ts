import type { WorkspaceRole } from "../../protocol/roles.ts"
import { withoutPerson, withWorkspaceMember } from "../projects/members.ts"
import type { ProjectRecord } from "../projects/Project.ts"
import type { ProjectStore, Release } from "../projects/ProjectStore.ts"
import type { User } from "../projects/User.ts"
import { Refusal } from "../Refusal.ts"
import type { WebServices } from "./WebServices.ts"

/**
 * Changes of a workspace that its projects follow. Rights in projects count only for members of their workspace, so
 * each order below leaves nobody with more than they should have, also after a kill in between.
 */
interface ChangingServices {
  readonly web: WebServices
  readonly projects: ProjectStore
  readonly release: Release
}

export async function joinWorkspace(
  { web: { workspaces }, projects }: ChangingServices,
  id: string,
  user: User,
  role: WorkspaceRole,
): Promise<void> {
  await changeProjects(projects, id, record => withWorkspaceMember(record, { user, role }))
  await workspaces.join(id, user.id, role)
}

export async function leaveWorkspace(
  { web: { workspaces }, projects }: ChangingServices,
  id: string,
  user: User,
): Promise<void> {
  const owner = workspaces.owner(id)
  if (!owner || owner.user.id === user.id)
    throw new Refusal(
      "conflict",
      "The owner of a workspace cannot leave it. Hand it over first, or delete it.",
    )
  const leaveProjects = () => changeProjects(projects, id, record => withoutPerson(record, user, owner))
  await leaveProjects()
  await workspaces.leave(id, user.id)
  // Those that the person has made or joined meanwhile.
  await leaveProjects()
}

export async function handOverWorkspace(
  { web: { workspaces }, projects }: ChangingServices,
  id: string,
  from: User,
  toUserId: string,
): Promise<void> {
  await workspaces.handOver(id, from, toUserId)
  for (const member of workspaces.members(id))
    if (member.user.id === from.id || member.user.id === toUserId)
      await changeProjects(projects, id, record => withWorkspaceMember(record, member))
}

export async function deleteWorkspace(
  { web: { workspaces, invitations }, projects, release }: ChangingServices,
  id: string,
): Promise<void> {
  for (const { record } of [...projects.all()])
    if (record.workspaceId === id) await projects.remove(record.id, release)
  await workspaces.remove(id)
  for (const invitation of invitations.of(id)) await invitations.remove(invitation.id)
}

/** `change` gives nothing for a project that stays as it is. */
async function changeProjects(
  projects: ProjectStore,
  workspaceId: string,
  change: (record: ProjectRecord) => Partial<ProjectRecord> | undefined,
): Promise<void> {
  for (const { record } of [...projects.all()])
    if (record.workspaceId === workspaceId && change(record))
      await projects.change(record.id, present => change(present) ?? {})
}
