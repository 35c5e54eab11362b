/*
 * Registers two routes for closing an account: one tells what would be lost with it, the other
 * carries it out. Both work from the same local helpers for what the user owns and who could take
 * it over, so the preview and the deletion agree on these. The deletion reads the wanted
 * handovers, checks them all, and only then changes anything: handovers first, then removal of
 * what is still owned, then memberships, the account itself, notes and drafts. The two helpers at
 * the end go through draft files, one to count what others would lose, the other to clear away the
 * user's own.
 */
import { readdir } from "node:fs/promises"
import type { OtherMember, ThingsOfOthers } from "../../protocol/routes/accounts.ts"
import { deleteWorkspace, handOverWorkspace, leaveWorkspace } from "../accounts/workspaceChanges.ts"
import { asDraft } from "../drafts/Draft.ts"
import type { Router } from "../http/Router.ts"
import { draftsIn } from "../projects/filesBeside.ts"
import { withRole } from "../projects/members.ts"
import type { Project } from "../projects/Project.ts"
import type { User } from "../projects/User.ts"
import { Refusal } from "../Refusal.ts"
import type { Services } from "../Services.ts"
import { operationsIn } from "./draftsOf.ts"
import { hasOpenRequest } from "./pullRequests.ts"

/** What somebody alone owns goes with the account, unless another member takes it over. */
export function accountDeletionRoutes(router: Router, services: Services): void {
  const { web, projects, release, notes } = services
  // Without the web part there are no accounts to delete, so neither route is registered.
  if (!web) return
  const { accounts, workspaces, invitations } = web
  const changing = { ...services, web }

  const ownWorkspaces = (user: User) =>
    workspaces.all().filter(({ id }) => workspaces.roleIn(id, user.id) === "OWNER")
  const ownProjects = (user: User) => [...projects.all()].filter(({ record }) => record.ownerId === user.id)

  const workspaceMates = (workspaceId: string, user: User): readonly OtherMember[] =>
    workspaces
      .members(workspaceId)
      .filter(member => member.user.id !== user.id)
      .map(({ user: { id, name, email } }) => ({ userId: id, username: name, email }))
  // Somebody has to belong to both the workspace and the project: with A, B and C in the workspace
  // but only A and B in the project, A can hand it over to B alone.
  const projectMates = ({ record }: Project, user: User): readonly OtherMember[] =>
    workspaceMates(record.workspaceId, user).filter(({ userId }) =>
      record.members.some(member => member.userId === userId),
    )

  // Projects of others can only show up here for a workspace; for a single project of the user's
  // own that list stays empty and just the drafts count.
  const ofOthers = async (lost: readonly Project[], user: User): Promise<ThingsOfOthers> => ({
    projects: lost.filter(({ record }) => record.ownerId !== user.id).map(({ record }) => record.name),
    drafts: await countDrafts(services, lost, user),
  })

  // Reckons as if nothing were handed over. A project of the user's own in a workspace of their
  // own is therefore listed by itself, and its drafts count in both places.
  router.on("GET /api/auth/account/deletion-impact", async ({ user }) => ({
    workspaces: await Promise.all(
      ownWorkspaces(user).map(async ({ id, name }) => ({
        workspaceId: id,
        name,
        ...shared(workspaceMates(id, user)),
        ofOthers: await ofOthers(
          [...projects.all()].filter(({ record }) => record.workspaceId === id),
          user,
        ),
      })),
    ),
    projects: await Promise.all(
      ownProjects(user).map(async project => ({
        projectId: project.record.id,
        name: project.record.name,
        ...shared(projectMates(project, user)),
        ofOthers: await ofOthers([project], user),
      })),
    ),
  }))

  router.on("POST /api/auth/account/delete", async ({ body, user }) => {
    // By id of what is handed over: who gets it. An id that is given twice counts once, with the
    // later receiver.
    const heirs = { workspace: new Map<string, string>(), project: new Map<string, string>() }
    for (const resolution of body.records("resolutions", [])) {
      const type = resolution.text("type")
      if ((type !== "workspace" && type !== "project") || resolution.text("action") !== "TRANSFER")
        throw new Refusal("invalid", "Workspaces and projects can only be handed over to another member.")
      heirs[type].set(resolution.text("id"), resolution.text("transferToUserId"))
    }
    const keptWorkspaces = ownWorkspaces(user).filter(({ id }) => heirs.workspace.has(id))
    const lostWorkspaces = ownWorkspaces(user).filter(({ id }) => !heirs.workspace.has(id))
    const keptProjects = ownProjects(user).filter(({ record }) => heirs.project.has(record.id))

    // Everything is checked before anything is deleted.
    const receivers = [
      ...keptWorkspaces.map(({ id }) => ({ heir: heirs.workspace.get(id), mates: workspaceMates(id, user) })),
      ...keptProjects.map(project => ({
        heir: heirs.project.get(project.record.id),
        mates: projectMates(project, user),
      })),
    ]
    // Fewer receivers than ids means that an id is not the user's: with two ids of which one is
    // owned, 1 < 2 refuses. Mates leave out the user, so nobody can name themselves as heir.
    if (
      receivers.length < heirs.workspace.size + heirs.project.size ||
      !receivers.every(({ heir, mates }) => mates.some(({ userId }) => userId === heir))
    )
      throw new Refusal("invalid", "Only members can take something over. Nothing was deleted.")
    const orphan = keptProjects.find(({ record }) =>
      lostWorkspaces.some(({ id }) => id === record.workspaceId),
    )
    if (orphan)
      throw new Refusal(
        "invalid",
        `“${orphan.record.name}” can only be handed over together with its workspace. Nothing was deleted.`,
      )

    // Has to come before the removal below, which takes every project that the user still owns by
    // then.
    for (const { record } of keptProjects)
      await projects.change(record.id, present =>
        withRole(
          present,
          workspaces.members(present.workspaceId),
          heirs.project.get(record.id) ?? "",
          "OWNER",
        ),
      )
    for (const { id } of keptWorkspaces)
      await handOverWorkspace(changing, id, user, heirs.workspace.get(id) ?? "")
    for (const { id } of lostWorkspaces) await deleteWorkspace(changing, id)
    // Ownership is looked up anew here, after the handovers and deletions above, not taken from
    // the lists made for the checks.
    for (const { record } of ownProjects(user)) await projects.remove(record.id, release)
    for (const id of workspaces.workspacesOf(user)) await leaveWorkspace(changing, id, user)
    await invitations.forget(user)
    await accounts.remove(user.id)
    await notes.forget(user)
    await forgetDrafts(services, user)
  })
}

/** How many private drafts of others have changes that would be lost. */
async function countDrafts(
  { projects, drafts, ontologies }: Services,
  lost: readonly Project[],
  user: User,
): Promise<number> {
  let count = 0
  for (const project of lost)
    for (const file of project.files.values()) {
      const id = projects.ontologyId(project, file)
      const stored = projects.find(id)
      // A folder that cannot be listed, such as one that does not exist, counts as having no
      // drafts.
      const authors = stored ? await readdir(draftsIn(stored.folder)).catch(() => []) : []
      for (const author of authors) {
        if (author === user.id) continue
        const name = await drafts.nameOf(id, author)
        // Nobody knows what one holds that cannot be read.
        const draft = name && (await ontologies.open(name).catch(() => undefined))
        // Of three drafts by others, one without changes, one with two and one unreadable, this
        // counts 2: it counts drafts, not changes.
        if (!draft || operationsIn(asDraft(draft)).length > 0) count++
      }
    }
  return count
}

/** Only what somebody has asked others to publish stays. */
async function forgetDrafts(services: Services, user: User): Promise<void> {
  const { projects, drafts, ontologies, pullRequests } = services
  for (const { ontologyId } of [...projects.files()]) {
    const requests = await pullRequests.of(ontologyId)
    if (requests.some(({ author }) => author.id === user.id)) {
      // Of one that cannot be read nobody knows whether somebody still decides.
      const shared = await ontologies.open(ontologyId).catch(() => undefined)
      // Skipping here keeps the draft. A request by the user is not enough for that: when the
      // ontology can be read, one must still be open.
      if (!shared || (await hasOpenRequest(services, shared, user))) continue
    }
    await drafts.remove(ontologyId, user.id, name => ontologies.release(name))
  }
}

function shared(otherMembers: readonly OtherMember[]) {
  return { hasOtherMembers: otherMembers.length > 0, otherMembers }
}
