/*
 * Answers the HTTP requests that list, create, show, rename, delete, select and leave workspaces,
 * remove members and hand ownership over. A handler first finds the workspace and checks the
 * asker's role or invitation, and only then lets the stores or the shared change functions act; a
 * refusal is thrown before that. Roles are looked up on each request instead of being read from
 * the session, so a lost role counts at once. Workspace records leave through one function that
 * fits them to the asker.
 */
import type { WorkspaceRole } from "../../protocol/roles.ts"
import type { WorkspaceMember, WorkspaceRecord } from "../../protocol/routes/workspaces.ts"
import type { Invitation, Workspace } from "../accounts/AccountStore.ts"
import { deleteWorkspace, handOverWorkspace, leaveWorkspace } from "../accounts/workspaceChanges.ts"
import type { Router } from "../http/Router.ts"
import { sameEmail } from "../projects/Access.ts"
import { usableDescription, usableName } from "../projects/names.ts"
import type { User } from "../projects/User.ts"
import { Refusal } from "../Refusal.ts"
import type { Services } from "../Services.ts"

export function workspaceRoutes(router: Router, services: Services): void {
  const { web } = services
  // Without the web services no route is registered at all.
  if (!web) return
  const { accounts, workspaces, invitations, sessions } = web
  // Repeating `web` after the check gives the change functions an object in which it is known to
  // be present.
  const changing = { ...services, web }

  /** Whoever is only invited learns of nobody but the own invitation. */
  const answerFor = (workspace: Workspace, user: User): WorkspaceRecord => {
    // Undefined for somebody who is merely invited; that decides below which invitations and
    // members are shown.
    const role = workspaces.roleIn(workspace.id, user.id)
    const members = workspaces.members(workspace.id)
    // Members see all pending invitations, others just those sent to their own address. The token
    // goes to the owner, administrators and the invited person; a plain member sees the address
    // without it.
    const pending = invitations
      .pending(workspace.id)
      .filter(({ email }) => role || sameEmail(email, user.email))
      .map(invitation =>
        pendingMember(invitation, runsWorkspace(role) || sameEmail(invitation.email, user.email)),
      )
    // The join times stand in the workspace record, not in the member list, so they are looked up
    // by user id; a member without an entry gets the workspace's creation time.
    const joinedAt = new Map(workspace.members.map(member => [member.userId, member.joinedAt]))
    const active = members.map(
      ({ user: { id, name, email }, role }): WorkspaceMember => ({
        userId: id,
        username: name,
        email,
        role,
        status: "ACTIVE",
        joinedAt: joinedAt.get(id) ?? workspace.createdAt,
      }),
    )
    // With two members and one invitation, `memberCount` is 2 while a member receives three
    // entries, active ones first, and the invited person one. Without an owner, `ownerId` is an
    // empty string.
    return {
      workspaceId: workspace.id,
      id: workspace.id,
      name: workspace.name,
      description: workspace.description,
      memberCount: members.length,
      ownerId: workspaces.owner(workspace.id)?.user.id ?? "",
      members: role ? [...active, ...pending] : pending,
    }
  }

  // Says nothing about rights: a caller has to check the role itself.
  const find = (id: string) => {
    const workspace = workspaces.get(id)
    if (!workspace) throw new Refusal("missing", "This workspace does not exist any more.")
    return workspace
  }

  // An unknown id is refused as missing before the role is looked at. Administrators do not pass
  // here.
  const findAsOwner = (id: string, user: User) => {
    const workspace = find(id)
    if (workspaces.roleIn(id, user.id) === "OWNER") return workspace
    throw new Refusal("forbidden", "Only the workspace's owner may do this.")
  }

  router.on("GET /api/workspaces", ({ user }) => ({
    workspaces: workspaces
      .all()
      .filter(
        workspace => workspaces.roleIn(workspace.id, user.id) || invitations.pendingFor(workspace.id, user),
      )
      .map(workspace => answerFor(workspace, user)),
  }))

  router.on("GET /api/workspaces/check", ({ query, user }) => ({
    exists: workspaces.isNameTaken(query.text("name"), user),
  }))

  router.on("POST /api/workspaces", async ({ body, user }) => {
    // Both texts are worked over before `create` runs, so a throw there leaves nothing behind. A
    // missing description counts as empty.
    const name = usableName(body.text("name"), "workspace")
    const description = usableDescription(body.text("description", ""))
    return { workspace: answerFor(await workspaces.create(name, description, user), user) }
  })

  router.on("GET /api/workspaces/{workspaceId}", ({ params, user }) => {
    const workspace = find(params.workspaceId)
    // An invitation is enough to read the workspace before accepting it; `answerFor` then leaves
    // out the active members.
    if (!workspaces.roleIn(workspace.id, user.id) && !invitations.pendingFor(workspace.id, user))
      throw foreign()
    return answerFor(workspace, user)
  })

  router.on("PATCH /api/workspaces/{workspaceId}", async ({ params, body, user }) => {
    const { id } = findAsOwner(params.workspaceId, user)
    return {
      workspace: answerFor(
        await workspaces.rename(id, usableName(body.text("name"), "workspace"), user),
        user,
      ),
    }
  })

  router.on("DELETE /api/workspaces/{workspaceId}", async ({ params, user }) => {
    // The argument is evaluated first, so the owner check is over before any deletion starts.
    await deleteWorkspace(changing, findAsOwner(params.workspaceId, user).id)
  })

  router.on("POST /api/workspaces/{workspaceId}/select", ({ params, user }) => {
    const workspace = find(params.workspaceId)
    const role = workspaces.roleIn(workspace.id, user.id)
    const account = accounts.get(user.id)
    // Membership goes before a pending invitation. The new session keeps the user's data and
    // replaces just the workspace id, so switching workspaces means using the new `jwt`.
    if (role && account)
      return {
        jwt: sessions.begin(account, { ...user, workspaceId: workspace.id }),
        workspaceId: workspace.id,
        workspaceName: workspace.name,
        role,
        username: user.name,
      }
    const invitation = invitations.pendingFor(workspace.id, user)
    if (!invitation) throw foreign()
    // The extra fields let the page go straight on to accepting: the invitation's id is the token
    // that the accept route takes.
    throw new Refusal("forbidden", "Accept the invitation to this workspace first.", {
      requiresInvitationAcceptance: true,
      workspaceId: workspace.id,
      workspaceName: workspace.name,
      invitationToken: invitation.id,
      invitedEmail: invitation.email,
    })
  })

  router.on("POST /api/workspaces/{workspaceId}/leave", async ({ params, user }) => {
    const { id } = find(params.workspaceId)
    // Only strangers are turned away here. That an owner cannot leave is left to `leaveWorkspace`.
    if (!workspaces.roleIn(id, user.id)) throw foreign()
    await leaveWorkspace(changing, id, user)
  })

  router.on("DELETE /api/workspaces/{workspaceId}/members/{userId}", async ({ params, user }) => {
    const { id } = find(params.workspaceId)
    if (!runsWorkspace(workspaces.roleIn(id, user.id)))
      throw new Refusal("forbidden", "Only the workspace's owner and administrators may remove members.")
    const member = workspaces.members(id).find(member => member.user.id === params.userId)
    if (!member) throw new Refusal("missing", "This person is no member of the workspace.")
    // The owner is the one exception: an administrator may remove another administrator, or
    // themselves.
    if (member.role === "OWNER")
      throw new Refusal("forbidden", "The owner of a workspace cannot be removed from it.")
    // Removal takes the same path as leaving, with the removed person in place of the asker, so
    // what they owned is dealt with alike.
    await leaveWorkspace(changing, id, member.user)
  })

  router.on("PUT /api/workspaces/{workspaceId}/members/{userId}/role", async ({ params, body, user }) => {
    const { id } = findAsOwner(params.workspaceId, user)
    // Handing over is the one role change offered. Whether the target is a member is not checked
    // here but left to `handOverWorkspace`.
    if (body.text("role") !== "OWNER") throw new Refusal("invalid", "“role” must be “OWNER”.")
    await handOverWorkspace(changing, id, user, params.userId)
  })
}

/**
 * No role counts as not running the workspace, so callers may pass what `roleIn` gives without a
 * check.
 */
function runsWorkspace(role: WorkspaceRole | undefined): boolean {
  return role === "OWNER" || role === "ADMIN"
}

/**
 * Returned, not thrown, so that callers write `throw` themselves and TypeScript knows that the
 * code after it has an invitation or a role.
 */
function foreign(): Refusal {
  return new Refusal("forbidden", "You do not belong to this workspace.")
}

/**
 * The invitation's id doubles as its token, so it is handed out only where `maySettle` is true.
 * There is no user id, since an invitation is known by its address.
 */
function pendingMember({ id, email, role }: Invitation, maySettle: boolean): WorkspaceMember {
  return { email, role, status: "PENDING", invitationToken: maySettle ? id : undefined }
}
