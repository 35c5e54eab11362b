/*
 * Decides what a user may do with a project, from the project's record and the memberships of its
 * workspace. roleIn finds the user's role, may weighs it against a right, and require turns a no
 * into a Refusal that gives the reason. Two things bend the plain table of roles: projects that
 * require drafts withhold some rights, and those who run the workspace gain a few. Nothing is
 * remembered between calls, so a changed role counts at the next question.
 */
import type { ProjectRole, WorkspaceRole } from "../../protocol/roles.ts"
import { Refusal } from "../Refusal.ts"
import type { FileRecord, Memberships, Project } from "./Project.ts"
import { desktopUser, desktopWorkspaceId, type User } from "./User.ts"

export type Right =
  "read" | "upload" | "draft" | "edit" | "publish" | "review" | "describe" | "manage" | "share" | "handOver"

/**
 * The roles alone. A right listed here can still be withheld by needsDraft, or come from the
 * workspace instead, so ask may rather than this table.
 */
const rolesWith: Readonly<Record<Right, readonly ProjectRole[]>> = {
  read: ["OWNER", "ADMIN", "EDITOR", "DRAFT_EDITOR", "VIEWER"],
  upload: ["OWNER", "ADMIN", "EDITOR", "DRAFT_EDITOR"],
  draft: ["OWNER", "ADMIN", "EDITOR", "DRAFT_EDITOR"],
  edit: ["OWNER", "ADMIN", "EDITOR"],
  publish: ["OWNER", "ADMIN", "EDITOR"],
  review: ["OWNER", "ADMIN", "EDITOR"],
  describe: ["OWNER", "ADMIN", "EDITOR", "DRAFT_EDITOR"],
  manage: ["OWNER", "ADMIN"],
  share: ["OWNER", "ADMIN"],
  handOver: ["OWNER"],
}

const refusals: Readonly<Record<Right, string>> = {
  read: "You have no access to this project.",
  upload: "You may only read this project, not add files to it.",
  draft: "You may only read this ontology, not change it.",
  edit: "You may only read this ontology, not change it.",
  publish: "You may not publish your draft yourself. Raise a pull request.",
  review: "You may not decide about pull requests of this project.",
  describe: "You may not change this project.",
  manage: "Only the project's owner and administrators may do this.",
  share: "Only the project's owner and administrators may do this.",
  handOver: "Only the project's owner may hand it over.",
}

/**
 * Refusals of these rights carry viewOnly, and for a DRAFT_EDITOR also draftAllowed.
 */
const changesOntologies: readonly Right[] = ["draft", "edit", "publish", "review"]
const membersUseDrafts =
  "The members of this project edit in private drafts, and publish them through pull requests."

/** Who may do what with a project. */
export class Access {
  readonly #memberships: Memberships

  constructor(memberships: Memberships) {
    this.#memberships = memberships
  }

  /** Members of a project have a role while they belong to its workspace, guests while it is shared with them. */
  roleIn({ record }: Project, user: User): ProjectRole | undefined {
    // Owner and members lose their role on leaving the workspace, although the record still lists
    // them. A project with an empty workspace id skips that condition.
    if (record.workspaceId === "" || this.workspaceRole(record.workspaceId, user)) {
      if (record.ownerId === user.id) return "OWNER"
      const member = record.members.find(({ userId }) => userId === user.id)
      if (member) return member.role
    }
    // Reached also by members who have left the workspace, who may still come in as guests through
    // their address.
    const shared = record.share?.find(({ email }) => sameEmail(email, user.email))
    return shared && (shared.permission === "edit" ? "EDITOR" : "VIEWER")
  }

  workspaceRole(workspaceId: string, user: User): WorkspaceRole | undefined {
    return this.#memberships.roleIn(workspaceId, user.id)
  }

  /** Somebody else's private project: the workspace's owner and administrators may rename or delete it, but let nobody in. */
  isRestricted(project: Project, user: User): boolean {
    // True only without any role in the project: a workspace administrator who is also a VIEWER of
    // it isn't restricted.
    return !this.roleIn(project, user) && this.#runsWorkspaceOf(project, user)
  }

  may(project: Project, user: User, right: Right): boolean {
    const role = this.roleIn(project, user)
    // Where drafts are required, an EDITOR or ADMIN is refused "edit" and "publish" here, and the
    // OWNER is not.
    if (role && rolesWith[right].includes(role)) return role === "OWNER" || !needsDraft(project, right)
    // Those who run the workspace may describe and manage any project in it, but share only one in
    // which they have a role. A workspace administrator who is a VIEWER may thus share it, while
    // one without a role can neither share nor read it.
    const isTheirs = right === "describe" || right === "manage" || (right === "share" && role !== undefined)
    return isTheirs && this.#runsWorkspaceOf(project, user)
  }

  require(project: Project | undefined, user: User, right: Right): Project {
    if (!project) throw new Refusal("missing", "This project does not exist any more.")
    if (this.may(project, user, right)) return project
    // Whoever can't even read the project gets the same answer for every refused right, which
    // tells nothing about its settings.
    if (!this.may(project, user, "read")) throw new Refusal("forbidden", refusals.read)
    const role = this.roleIn(project, user)
    // The role would have sufficed, so the refusal can only come from the required drafts.
    if (role && rolesWith[right].includes(role))
      throw new Refusal(
        "forbidden",
        membersUseDrafts,
        right === "edit" ? { code: "PUBLIC_EDIT_DISABLED" } : {},
      )
    throw new Refusal("forbidden", refusals[right], {
      ...(changesOntologies.includes(right) && {
        viewOnly: true,
        ...(role === "DRAFT_EDITOR" && { draftAllowed: true }),
      }),
    })
  }

  /** An import shows its content to all who read the importing ontology: each of them must have the right. */
  mayShow(shown: Project | undefined, { record }: Project): boolean {
    if (!shown) return false
    const members = record.members.map(({ userId, email }) => ({ id: userId, email }))
    const guests = (record.share ?? []).map(({ email }) => ({ id: "", email }))
    // One reader without access is enough to withhold the import from all, even from the owner.
    // The owner is looked up by id alone and guests by address alone; the empty fields are there
    // to match nothing.
    return [{ id: record.ownerId, email: "" }, ...members, ...guests].every(reader =>
      this.may(shown, { name: "", isAdministrator: false, ...reader }, "read"),
    )
  }

  /** Renaming and deleting: editors only what they have stored themselves. */
  requireFile(project: Project, file: FileRecord | undefined, user: User): FileRecord {
    if (!file) throw new Refusal("missing", "This file does not exist any more.")
    const role = this.roleIn(project, user)
    // Counts the role in the project alone, so running the workspace doesn't help here.
    const own = role === "EDITOR" && file.uploadedByUserId === user.id
    if (role === "OWNER" || role === "ADMIN" || own) return file
    throw new Refusal("forbidden", "You may only rename and delete files that you have added yourself.")
  }

  #runsWorkspaceOf({ record }: Project, user: User): boolean {
    const role = this.workspaceRole(record.workspaceId, user)
    return role === "OWNER" || role === "ADMIN"
  }
}

/** Whether only the owner may do this, since the members have to work in private drafts. */
function needsDraft({ record }: Project, right: Right): boolean {
  return record.requiresDrafts === true && (right === "edit" || right === "publish")
}

/**
 * Capitals and blanks around an address don't matter. Two empty addresses are not the same, or a
 * user without one would match a share without one.
 */
export function sameEmail(one: string, other: string): boolean {
  return one !== "" && one.trim().toLowerCase() === other.trim().toLowerCase()
}

/** The desktop has one person in one workspace. */
export const desktopMemberships: Memberships = {
  // Other workspaces have no members here, though roleIn below answers OWNER whatever it is asked.
  members: workspaceId => (workspaceId === desktopWorkspaceId ? [{ user: desktopUser, role: "OWNER" }] : []),
  roleIn: () => "OWNER",
  workspacesOf: () => [desktopWorkspaceId],
}
