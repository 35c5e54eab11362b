/*
 * Lets the owner and administrators of a workspace invite people by mail, and lets those invited
 * look at, accept or decline the invitation. Requests that carry a token go through `find`, which
 * needs both the invitation and its workspace; those that name a workspace go through
 * `findWorkspace`, which also checks the asker's role. An invitation is created as part of sending
 * and is later settled as accepted or cancelled. None of these routes exist unless the services
 * have a `web` part.
 */
import type { InvitedRole, SentInvitation } from "../../protocol/routes/workspaces.ts"
import type { Invitation } from "../accounts/AccountStore.ts"
import { joinWorkspace } from "../accounts/workspaceChanges.ts"
import type { Fields } from "../http/Fields.ts"
import type { Router } from "../http/Router.ts"
import { sameEmail } from "../projects/Access.ts"
import { emailAddress } from "../projects/names.ts"
import type { User } from "../projects/User.ts"
import { Refusal } from "../Refusal.ts"
import type { Services } from "../Services.ts"

export function invitationRoutes(router: Router, services: Services): void {
  const { web } = services
  if (!web) return
  const { workspaces, invitations, brakes, postbox, mails } = web

  // An unknown token and a workspace that is gone get the same refusal. A workspace is only looked
  // up through an invitation, so once it is found the invitation is there as well.
  const find = (token: string) => {
    const invitation = invitations.get(token)
    const workspace = invitation && workspaces.get(invitation.workspaceId)
    if (!workspace) throw new Refusal("missing", "This invitation does not exist any more.")
    return { invitation, workspace }
  }

  const maySettle = (workspaceId: string, user: User) => {
    const role = workspaces.roleIn(workspaceId, user.id)
    return role === "OWNER" || role === "ADMIN"
  }

  const findWorkspace = (id: string, user: User) => {
    const workspace = workspaces.get(id)
    if (!workspace) throw new Refusal("missing", "This workspace does not exist any more.")
    if (maySettle(id, user)) return workspace
    throw new Refusal("forbidden", "Only the workspace's owner and administrators may invite people.")
  }

  router.on(
    "GET /api/invitations/details/{token}",
    ({ params }) => {
      const { invitation, workspace } = find(params.token)
      const { email, role, status, invitedBy } = invitation
      // Membership decides this, not the status. Somebody who accepted and was removed later has
      // status ACCEPTED but is no member: `alreadyAccepted` is false, `cancelled` is true and the
      // message says that the link is used up. A cancelled invitation gives `cancelled` without a
      // message.
      const alreadyAccepted = workspaces.hasMember(workspace.id, email)
      const isOver = !alreadyAccepted && status !== "PENDING"
      return {
        invitation: {
          inviteeEmail: email,
          workspaceId: workspace.id,
          workspaceName: workspace.name,
          invitedBy: invitedBy.name,
          invitedByEmail: invitedBy.email,
          role,
        },
        alreadyAccepted,
        cancelled: isOver,
        message: isOver && status === "ACCEPTED" ? usedUp : undefined,
      }
    },
    { open: true },
  )

  router.on("POST /api/invitations/accept/{token}", async ({ params, user }) => {
    const { invitation, workspace } = find(params.token)
    if (!sameEmail(invitation.email, user.email))
      throw new Refusal(
        "forbidden",
        `This invitation is for ${invitation.email}. Please sign in with that address.`,
      )
    // Asked before the status, so that a member who opens the old link again hears of the
    // membership and not of a used invitation.
    if (workspaces.roleIn(workspace.id, user.id))
      throw new Refusal("conflict", "You are already a member of this workspace.")
    // Whoever was removed does not come back with the old link.
    if (invitation.status === "ACCEPTED") throw new Refusal("missing", usedUp)
    if (invitation.status === "CANCELLED") throw new Refusal("missing", "This invitation has been cancelled.")
    // Joining comes before settling: if it fails, the invitation is still pending and the link can
    // be tried again.
    await joinWorkspace({ ...services, web }, workspace.id, user, invitation.role)
    await invitations.settle(invitation.id, "ACCEPTED")
    return { workspaceId: workspace.id, workspaceName: workspace.name }
  })

  router.on("GET /api/invitations/workspace/{workspaceId}", ({ params, user }) => ({
    invitations: invitations.of(findWorkspace(params.workspaceId, user).id).map(answerFor),
  }))

  router.on("POST /api/invitations/send", async ({ body, user }) => {
    const workspace = findWorkspace(body.text("workspaceId"), user)
    const email = emailAddress(body.text("email"))
    // Comes before `create`, so that a refusal here leaves no invitation behind.
    brakes.mail(email, user.id)
    const invitation = await invitations.create(workspace.id, email, roleIn(body), user)
    try {
      await postbox.send(mails.invitation(invitation, workspace.name))
    } catch (error) {
      console.error("An invitation could not be mailed:", error)
      // An invitation that never reached anybody must not stay in the list, so it is taken back
      // before the refusal is thrown.
      await invitations.remove(invitation.id)
      throw new Refusal(
        "failed",
        "The mail could not be sent, so nobody was invited. Please try again later.",
      )
    }
    // Where no mails are sent, the inviter gets the link to pass on; otherwise the field is
    // undefined.
    const link = postbox.sendsMails ? undefined : mails.invitationLink(invitation)
    return { success: true, invitation: answerFor(invitation), link }
  })

  router.on("DELETE /api/invitations/{token}", async ({ params, user }) => {
    const { invitation, workspace } = find(params.token)
    // Two kinds of people pass: those who may invite to the workspace, and the invited person, who
    // declines this way.
    if (!maySettle(workspace.id, user) && !sameEmail(invitation.email, user.email))
      throw new Refusal("forbidden", "This invitation is not for you.")
    // An invitation that is already settled keeps its status, and the request still succeeds.
    if (invitation.status === "PENDING") await invitations.settle(invitation.id, "CANCELLED")
  })
}

const usedUp = "This invitation has been used already. Please ask for a new one."

/**
 * Picks the fields one by one, so that the rest of the invitation, such as its id, stays out of
 * the answer.
 */
function answerFor({ email, role, status, createdAt }: Invitation): SentInvitation {
  return { email, role, status, createdAt }
}

/**
 * Nobody can be invited as OWNER; the spelling must match exactly, capitals included.
 */
function roleIn(body: Fields<"role">): InvitedRole {
  const role = body.text("role")
  if (role === "MEMBER" || role === "ADMIN") return role
  throw new Refusal("invalid", "“role” must be “MEMBER” or “ADMIN”.")
}
