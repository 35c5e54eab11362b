import type { WorkspaceMember } from "../../../protocol/routes/workspaces.ts"
import { hasWords } from "../../../protocol/searchWords.ts"
import { compareAsRead } from "../../../protocol/sortKeyOf.ts"
import { roleLabel, type ShareRole } from "../../core/roles.ts"

export interface ShareEntry {
  readonly email: string
  readonly role: ShareRole
}

/** With whom a project is shared. */
export interface ShareSelection {
  readonly shareWith: "none" | "all" | "specific"
  /** Empty unless the choice is "specific"; nobody stands in it twice. */
  readonly members: readonly ShareEntry[]
}

export const defaultShareSelection: ShareSelection = { shareWith: "none", members: [] }

/** From this number of candidates on the list has a search box. */
export const memberSearchThreshold = 5

export function shareSelectionFromVisibility(
  visibility: string | undefined,
  hasOtherMembers = false,
): ShareSelection {
  if (visibility === "WORKSPACE") return { shareWith: "all", members: [] }
  if (visibility === "SPECIFIC" || hasOtherMembers) return { shareWith: "specific", members: [] }
  return defaultShareSelection
}

export function normalizeEmail(email: string | null | undefined): string {
  return (email ?? "").trim().toLowerCase()
}

export function isShareCandidate(member: WorkspaceMember): boolean {
  return (member.status ?? "ACTIVE").toUpperCase() === "ACTIVE" && Boolean(member.userId && member.email)
}

/** Whether the member always has access to shared projects. */
export function isPrivilegedMember(member: Pick<WorkspaceMember, "role">): boolean {
  return ["OWNER", "ADMIN"].includes(member.role?.toUpperCase())
}

export function privilegedRoleLabel(member: Pick<WorkspaceMember, "role">): string {
  return roleLabel(member.role?.toUpperCase() === "OWNER" ? "OWNER" : "EDITOR")
}

/** The members with whom the signed-in user can share a project, by user name. */
export function listShareCandidates(
  members: readonly WorkspaceMember[],
  currentUserId?: string,
  currentUserEmail?: string,
  excludedEmails: ReadonlySet<string> = new Set(),
): WorkspaceMember[] {
  const ownEmail = normalizeEmail(currentUserEmail)
  return members
    .filter(member => {
      const email = normalizeEmail(member.email)
      const isSelf = (currentUserId && member.userId === currentUserId) || (ownEmail && email === ownEmail)
      return isShareCandidate(member) && !isSelf && !excludedEmails.has(email)
    })
    .map(member => {
      const email = member.email.trim()
      return { ...member, email, username: member.username || email.replace(/@.*/, "") }
    })
    .sort((one, other) => compareAsRead(one.username, other.username))
}

/** The candidates that fit a search text, those who always have access first. */
export function searchShareCandidates(
  candidates: readonly WorkspaceMember[],
  query: string,
): WorkspaceMember[] {
  const found = candidates.filter(({ username, email }) =>
    [username, email].some(text => text && hasWords(text, query.trim())),
  )
  return [...found.filter(isPrivilegedMember), ...found.filter(member => !isPrivilegedMember(member))]
}

/** Puts the members who always have access in front of the chosen ones, unless they stand there already. */
export function withPrivilegedMembers(
  entries: readonly ShareEntry[],
  candidates: readonly WorkspaceMember[],
): readonly ShareEntry[] {
  const present = new Set(entries.map(entry => normalizeEmail(entry.email)))
  const missing = candidates.filter(
    member => isPrivilegedMember(member) && !present.has(normalizeEmail(member.email)),
  )
  return missing.length === 0 ? entries : [...missing.map(toEditor), ...entries]
}

function toEditor({ email }: WorkspaceMember): ShareEntry {
  return { email: email.trim(), role: "EDITOR" }
}
