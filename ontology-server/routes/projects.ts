/*
 * Serves the projects of a workspace and their members. A handler for one project has
 * `access.require` check the asker's right and then changes the record through `projects.change`,
 * whose callback gets the record and returns the fields to replace. Answers that contain projects
 * are built by `answerFor`, for the person who asks. On the desktop there is a single workspace
 * and projects are stored without members, which several places here allow for.
 */
import { type ProjectRole, projectRoles } from "../../protocol/roles.ts"
import type { InvitedMember } from "../../protocol/routes/projects.ts"
import type { Fields } from "../http/Fields.ts"
import type { Router } from "../http/Router.ts"
import { firstMembers, withMember, withRole } from "../projects/members.ts"
import { usableDescription, usableName } from "../projects/names.ts"
import type { Project } from "../projects/Project.ts"
import { desktopWorkspaceId, type User } from "../projects/User.ts"
import { Refusal } from "../Refusal.ts"
import type { Services } from "../Services.ts"
import { deleteOntology } from "./ontologies.ts"

export function projectRoutes(router: Router, services: Services): void {
  const { projects, access, memberships, desktopMode, release, live } = services

  /** The desktop has one workspace, whatever an old stored session says. */
  const workspaceOf = (fields: Fields) =>
    desktopMode ? desktopWorkspaceId : fields.text("workspaceId", "").trim()

  // The answer depends on the asker through `isPrivateRestricted`, so it cannot be reused for
  // another user. The desktop counts one member because its projects are created with an empty
  // list.
  const answerFor = (project: Project, user: User) => {
    const { record, files } = project
    return {
      projectId: record.id,
      name: record.name,
      description: record.description,
      createdAt: record.createdAt,
      updatedAt: record.updatedAt,
      fileCount: files.size,
      memberCount: desktopMode ? 1 : record.members.length,
      ownerId: record.ownerId,
      visibility: record.visibility,
      members: record.members,
      isPrivateRestricted: access.isRestricted(project, user),
    }
  }

  router.on("GET /api/projects/my", ({ query, user }) => {
    const workspaceId = workspaceOf(query)
    // No workspace means the projects of all of them, and then the filter below decides alone.
    if (workspaceId !== "" && !access.workspaceRole(workspaceId, user))
      throw new Refusal("forbidden", "You do not belong to this workspace.")
    // Restricted projects are kept although the asker may not read them: the heads of a workspace
    // can rename and delete what they cannot open. Projects with a `plainId` are left out.
    const own = [...projects.all()].filter(
      project =>
        project.record.plainId === undefined &&
        (workspaceId === "" || project.record.workspaceId === workspaceId) &&
        (access.may(project, user, "read") || access.isRestricted(project, user)),
    )
    // The operands are swapped to put the latest change first. The list is a fresh array, so
    // sorting it leaves the store's order alone.
    own.sort((one, other) => other.record.updatedAt.localeCompare(one.record.updatedAt))
    return {
      projects: own.map(project => answerFor(project, user)),
      unreadable: projects.unreadableOf(user),
    }
  })

  router.on("GET /api/projects/check", ({ query, user }) => {
    const workspaceId = workspaceOf(query)
    // Unlike in the list above, an empty workspace is not let through without a role.
    if (!access.workspaceRole(workspaceId, user))
      throw new Refusal("forbidden", "You do not belong to this workspace.")
    return { exists: projects.isNameTaken(workspaceId, query.text("name")) }
  })

  router.on("POST /api/projects", async ({ body, user }) => {
    const workspaceId = workspaceOf(body)
    const workspace = memberships.members(workspaceId)
    // This entry carries the role in the workspace, which decides whether the user may create
    // projects and is also what `firstMembers` starts from.
    const owner = workspace.find(member => member.user.id === user.id)
    if (!owner) throw new Refusal("forbidden", "You do not belong to this workspace.")
    if (owner.role === "VIEWER")
      throw new Refusal("forbidden", "You may only view the projects of this workspace.")
    // On the desktop nobody else can be let in, so visibility and members are fixed and the
    // sharing fields of the request are not read.
    const project = await projects.create({
      workspaceId,
      name: usableName(body.text("name"), "project"),
      description: usableDescription(body.text("description", "")),
      ownerId: user.id,
      ...(desktopMode
        ? { visibility: "PRIVATE", members: [] }
        : firstMembers(owner, workspace, shareWith(body), body.records("memberAccess", []).map(invited))),
    })
    return { project: answerFor(project, user) }
  })

  router.on("GET /api/projects/{projectId}", ({ params, user }) => ({
    project: answerFor(access.require(projects.get(params.projectId), user, "read"), user),
  }))

  router.on("PATCH /api/projects/{projectId}", async ({ params, body, user }) => {
    access.require(projects.get(params.projectId), user, "describe")
    const description = usableDescription(body.text("description"))
    // The answer is built from the changed project that `change` returns, not from the one that
    // was checked.
    return { project: answerFor(await projects.change(params.projectId, () => ({ description })), user) }
  })

  router.on("PATCH /api/projects/{projectId}/rename", async ({ params, body, user }) => {
    access.require(projects.get(params.projectId), user, "describe")
    const name = usableName(body.text("name"), "project")
    return { project: answerFor(await projects.change(params.projectId, () => ({ name })), user) }
  })

  router.on("DELETE /api/projects/{projectId}", async ({ params, user }) => {
    // The id may also be one that `find` resolves; then the deletion is left to `deleteOntology`.
    // The lookup has to come first, because the lines below take the id for a project's.
    if (projects.find(params.projectId)) return deleteOntology(services, params.projectId, user)
    access.require(projects.get(params.projectId), user, "manage")
    await projects.remove(params.projectId, release)
  })

  router.on("POST /api/projects/{projectId}/members", async ({ params, body, user }) => {
    const { record } = access.require(projects.get(params.projectId), user, "share")
    const person = invited(body)
    // The new member is worked out from the record that the callback is handed, not from the one
    // read for the access check, which may be older by then.
    await projects.change(record.id, now => withMember(now, memberships.members(now.workspaceId), person))
    // Told after the change, so a refused invitation is not announced. VIEWER is announced as
    // “view”, any other role as “edit”.
    live?.tellShare({
      projectId: record.id,
      sharedWithEmail: person.email,
      sharedByUsername: user.name,
      fileName: record.name,
      permission: person.role === "VIEWER" ? "view" : "edit",
    })
  })

  router.on("DELETE /api/projects/{projectId}/members/{userId}", async ({ params, user }) => {
    const { record } = access.require(projects.get(params.projectId), user, "share")
    // The rules are checked inside the callback, so that they and the new list rest on the same
    // members; a refusal thrown here leaves the list as it was.
    await projects.change(record.id, ({ members, ownerId, workspaceId }) => {
      const member = members.find(({ userId }) => userId === params.userId)
      if (!member) throw new Refusal("missing", "This person is no member of the project.")
      const link = member.workspaceEditorLink
      if (member.userId === ownerId || link === "WORKSPACE_OWNER")
        throw new Refusal("forbidden", "The owner of a project or its workspace cannot be removed from it.")
      // The right to share does not suffice for this: a project's owner who is no owner of the
      // workspace is refused.
      if (link === "WORKSPACE_ADMIN" && access.workspaceRole(workspaceId, user) !== "OWNER")
        throw new Refusal("forbidden", "Only the workspace's owner may remove its administrators.")
      return { members: members.filter(other => other !== member) }
    })
  })

  router.on("PATCH /api/projects/{projectId}/members/{userId}/role", async ({ params, body, user }) => {
    // Read before the access check, because the role decides which right is needed: OWNER takes
    // “handOver”, the others “share”.
    const role = roleIn(body)
    access.require(projects.get(params.projectId), user, role === "OWNER" ? "handOver" : "share")
    await projects.change(params.projectId, now =>
      withRole(now, memberships.members(now.workspaceId), params.userId, role),
    )
  })
}

/**
 * A missing choice counts as null, which keeps the project private; an unknown word is refused
 * rather than taken for that.
 */
function shareWith(body: Fields): "all" | "specific" | null {
  const choice = body.text("shareWith", "")
  if (choice === "all" || choice === "specific") return choice
  if (choice === "") return null
  throw new Refusal("invalid", "“shareWith” must be “all”, “specific” or null.")
}

/**
 * OWNER is not accepted for an invited person. Ownership passes through the role route instead,
 * which asks for a right of its own.
 */
function invited(person: Fields): InvitedMember {
  return { email: person.text("email"), role: roleIn(person, othersRoles) }
}

/** A project has one owner. */
const othersRoles = projectRoles.filter(role => role !== "OWNER")

/**
 * Returns the entry found in the list and not the text sent, which gives the result its narrow
 * type without a cast.
 */
function roleIn(fields: Fields, roles: readonly ProjectRole[] = projectRoles): ProjectRole {
  const sent = fields.text("role")
  const role = roles.find(role => role === sent)
  if (role) return role
  throw new Refusal("invalid", `“role” must be one of ${roles.join(", ")}.`)
}
