/*
 * Turns the server's members into rows for the dashboard and answers questions about them.
 * `toMemberRows` settles id and status once, and code such as `addableWorkspaceMembers` relies on
 * these instead of the raw record. The remaining functions find the user's own entry and choose
 * the colours of a role.
 */
import type { WorkspaceMember } from "../../../protocol/routes/workspaces.ts"
import type { ProjectRecord } from "../projects/projects.ts"

/** A row of the dashboard's member list. */
export interface WorkspaceMemberRowData {
  /**
   * The user id, or `pending-` and the e-mail address for somebody who has none yet.
   */
  readonly id: string
  readonly username: string | undefined
  readonly email: string
  readonly roles: readonly string[]
  /**
   * Filled from the member's `joinedAt`.
   */
  readonly lastLoginAt: string | undefined
  readonly status: "ACTIVE" | "PENDING"
  readonly invitationToken: string | undefined
}

export function toMemberRows(members: readonly WorkspaceMember[]): WorkspaceMemberRowData[] {
  return members.map(member => {
    // A token without a user id also means pending, even when the status is missing. Whatever is
    // not pending becomes "ACTIVE".
    const isPending = member.status === "PENDING" || (!member.userId && Boolean(member.invitationToken))
    return {
      id: member.userId || `pending-${member.email}`,
      username: member.username,
      email: member.email,
      roles: [member.role],
      lastLoginAt: member.joinedAt,
      status: isPending ? "PENDING" : "ACTIVE",
      invitationToken: member.invitationToken,
    }
  })
}

interface Person {
  readonly userId?: string | undefined
  readonly email?: string | undefined
  readonly username?: string | undefined
}

/** The signed-in user's own entry: by id, else by e-mail, else by user name. What is missing matches nobody. */
export function findOwnMember<Member extends Person & { readonly id?: string }>(
  members: readonly Member[],
  user: Person | null,
): Member | undefined {
  const find = (wanted: string | undefined, read: (member: Member) => string | undefined) =>
    wanted ? members.find(member => read(member) === wanted) : undefined
  // The next key is tried only when the one before found nobody, so an id match wins over an equal
  // e-mail address or user name.
  return (
    find(user?.userId, member => member.userId ?? member.id) ??
    find(user?.email, member => member.email) ??
    find(user?.username, member => member.username)
  )
}

/** The active members of the workspace who are not yet on the project. */
export function addableWorkspaceMembers(
  project: Pick<ProjectRecord, "members"> | null,
  members: readonly WorkspaceMemberRowData[],
): WorkspaceMemberRowData[] {
  if (!project) return []
  // Lower case on both sides makes "Eva@…" and "eva@…" one person. A project without members gives
  // an empty set, and then every active row can be added.
  const present = new Set(project.members?.map(member => member.email?.toLowerCase()))
  return members.filter(member => member.status === "ACTIVE" && !present.has(member.email.toLowerCase()))
}

const memberBadge = "text-info bg-info/12"
const roleBadges = new Map([
  ["OWNER", "text-warning bg-warning/12"],
  ["ADMIN", "text-notable bg-notable/12"],
  ["MEMBER", memberBadge],
  ["VIEWER", "text-muted bg-hover"],
])

/** The colours of a workspace role's badge. */
export function roleBadgeClass(role: string | undefined): string {
  // An unknown or missing role looks like a member's; "admin" finds the "ADMIN" entry.
  return roleBadges.get(role?.toUpperCase() ?? "") ?? memberBadge
}
