import type { ProjectRole } from "../../protocol/roles.ts"
import type { InvitedMember, ProjectMember } from "../../protocol/routes/projects.ts"
import { Refusal } from "../Refusal.ts"
import { sameEmail } from "./Access.ts"
import type { ProjectRecord, WorkspaceMember } from "./Project.ts"
import type { User } from "./User.ts"

/** How somebody of the workspace stands in a project. Whoever runs the workspace is at least an editor. */
function memberOf({ user, role }: WorkspaceMember, wanted: ProjectRole): ProjectMember {
  const person = { userId: user.id, username: user.name, email: user.email }
  if (wanted === "OWNER" || (role !== "OWNER" && role !== "ADMIN")) return { ...person, role: wanted }
  return {
    ...person,
    role: wanted === "ADMIN" ? "ADMIN" : "EDITOR",
    workspaceEditorLink: role === "OWNER" ? "WORKSPACE_OWNER" : "WORKSPACE_ADMIN",
  }
}

/** Members and visibility of a new project: its owner alone, named people, or the whole workspace as viewers. */
export function firstMembers(
  owner: WorkspaceMember,
  workspace: readonly WorkspaceMember[],
  shareWith: "all" | "specific" | null,
  invited: readonly InvitedMember[],
): Pick<ProjectRecord, "visibility" | "members"> {
  const members = [memberOf(owner, "OWNER")]
  if (shareWith === null) return { visibility: "PRIVATE", members }
  const others =
    shareWith === "all"
      ? workspace.map(member => memberOf(member, "VIEWER"))
      : invited.map(({ email, role }) => memberOf(memberWith(workspace, email), role))
  const joined = new Map([...others, ...members].map(member => [member.userId, member]))
  return {
    visibility: shareWith === "all" ? "WORKSPACE" : "SPECIFIC",
    members: withWorkspaceHeads([...joined.values()], workspace),
  }
}

/** Adds one person. The first one makes a private project one of several people. */
export function withMember(
  { members, visibility }: ProjectRecord,
  workspace: readonly WorkspaceMember[],
  { email, role }: InvitedMember,
): Pick<ProjectRecord, "visibility" | "members"> {
  const person = memberWith(workspace, email)
  if (members.some(({ userId }) => userId === person.user.id))
    throw new Refusal("conflict", `${email} is a member of this project already.`)
  const joined = [...members, memberOf(person, role)]
  if (visibility !== "PRIVATE") return { visibility, members: joined }
  return { visibility: "SPECIFIC", members: withWorkspaceHeads(joined, workspace) }
}

function memberWith(workspace: readonly WorkspaceMember[], email: string): WorkspaceMember {
  const person = workspace.find(({ user }) => sameEmail(user.email, email))
  if (person) return person
  throw new Refusal("missing", `${email} is no active member of this workspace.`)
}

/** Those who run the workspace belong to every project that is not private. */
function withWorkspaceHeads(
  members: readonly ProjectMember[],
  workspace: readonly WorkspaceMember[],
): readonly ProjectMember[] {
  const missing = workspace.filter(
    ({ user, role }) =>
      (role === "OWNER" || role === "ADMIN") && !members.some(({ userId }) => userId === user.id),
  )
  return [...members, ...missing.map(member => memberOf(member, "EDITOR"))]
}

/** Somebody has joined the project's workspace, or has another role there. Nothing for a project that this leaves as it is. */
export function withWorkspaceMember(
  { members, visibility }: ProjectRecord,
  person: WorkspaceMember,
): Partial<ProjectRecord> | undefined {
  const present = members.find(({ userId }) => userId === person.user.id)
  if (present) {
    const changed = memberOf(person, present.role)
    return { members: members.map(member => (member === present ? changed : member)) }
  }
  const runsWorkspace = person.role === "OWNER" || person.role === "ADMIN"
  if (visibility === "PRIVATE" || (visibility === "SPECIFIC" && !runsWorkspace)) return undefined
  return { members: [...members, memberOf(person, "VIEWER")] }
}

/** Somebody has left the project's workspace; what they owned passes to the workspace's owner. */
export function withoutPerson(
  { members, share = [], ownerId }: ProjectRecord,
  { id, email }: User,
  heir: WorkspaceMember,
): Partial<ProjectRecord> | undefined {
  const isOwner = ownerId === id
  const othersShare = share.filter(shared => !sameEmail(shared.email, email))
  if (!isOwner && othersShare.length === share.length && !members.some(({ userId }) => userId === id))
    return undefined
  const others = members.filter(({ userId }) => userId !== id)
  return {
    ...(othersShare.length < share.length && { share: othersShare }),
    ...(isOwner
      ? {
          ownerId: heir.user.id,
          members: [memberOf(heir, "OWNER"), ...others.filter(({ userId }) => userId !== heir.user.id)],
        }
      : { members: others }),
  }
}

/** Gives a member another role. A new owner takes the place of the old one, who stays as administrator. */
export function withRole(
  record: ProjectRecord,
  workspace: readonly WorkspaceMember[],
  userId: string,
  role: ProjectRole,
): Partial<ProjectRecord> {
  if (!record.members.some(member => member.userId === userId))
    throw new Refusal("missing", "This person is no member of the project.")
  if (userId === record.ownerId) {
    if (role === "OWNER") return {}
    throw new Refusal("conflict", "Make somebody else the project's owner first.")
  }
  const roles = new Map<string, ProjectRole>([[userId, role]])
  if (role === "OWNER") roles.set(record.ownerId, "ADMIN")
  const members = record.members.map(member => {
    const wanted = roles.get(member.userId)
    if (!wanted) return member
    const person = workspace.find(({ user }) => user.id === member.userId)
    const changed = person ? memberOf(person, wanted) : { ...member, role: wanted }
    if (changed.role === wanted) return changed
    throw new Refusal("conflict", "Whoever runs the workspace can edit all of its projects that they are in.")
  })
  return role === "OWNER" ? { members, ownerId: userId } : { members }
}
