/*
 * Keeps the list of people with whom a project is shared, and answers with the addresses on it.
 * Every edit of the list goes through `change`, which first asks for the right to share; looking
 * at it takes only the right to read.
 */
import type { Router } from "../http/Router.ts"
import { sameEmail } from "../projects/Access.ts"
import { emailAddress } from "../projects/names.ts"
import type { SharedWith } from "../projects/Project.ts"
import type { User } from "../projects/User.ts"
import { Refusal } from "../Refusal.ts"
import type { Services } from "../Services.ts"

/** An ontology id stands for its project in all of these. */
export function shareRoutes(router: Router, { projects, access, live }: Services): void {
  const answerFor = (projectId: string, share: readonly SharedWith[]) => ({
    share: { projectId, sharedWithEmails: share.map(({ email }) => email) },
  })

  // The function gets the list as `projects.change` hands it over, or an empty one if there was
  // none. Even `share => share` thus has an effect: it stores an empty list, and the GET below no
  // longer answers “missing”.
  const change = async (
    id: string,
    user: User,
    change: (share: readonly SharedWith[]) => readonly SharedWith[],
  ) => {
    const project = access.require(projects.projectOf(id), user, "share")
    const changed = await projects.change(project.record.id, ({ share = [] }) => ({ share: change(share) }))
    return answerFor(id, changed.record.share ?? [])
  }

  router.on("GET /api/shares/project/{projectId}", ({ params, user }) => {
    const { record } = access.require(projects.projectOf(params.projectId), user, "read")
    if (!record.share) throw new Refusal("missing", "This project has not been shared yet.")
    return answerFor(params.projectId, record.share)
  })

  router.on("POST /api/shares/create", ({ body, user }) =>
    change(body.text("projectId"), user, share => share),
  )

  router.on("POST /api/shares/add-email", async ({ body, user }) => {
    const email = emailAddress(body.text("email"))
    const permission = body.text("permission", "view")
    if (permission !== "view" && permission !== "edit")
      throw new Refusal("invalid", "“permission” must be “view” or “edit”.")
    const projectId = body.text("projectId")
    // The old entry goes first, so adding somebody again changes the permission instead of listing
    // them twice.
    const answer = await change(projectId, user, share => [
      ...share.filter(shared => !sameEmail(shared.email, email)),
      { email, permission },
    ])
    const fileName = projects.find(projectId)?.name ?? projects.projectOf(projectId)?.record.name
    // Comes after the change, so a refused one is told to nobody.
    live?.tellShare({ projectId, sharedWithEmail: email, sharedByUsername: user.name, fileName, permission })
    return answer
  })

  router.on("POST /api/shares/remove-email", ({ body, user }) => {
    const email = body.text("email")
    // An address that is not on the list changes nothing and is no error.
    return change(body.text("projectId"), user, share =>
      share.filter(shared => !sameEmail(shared.email, email)),
    )
  })
}
