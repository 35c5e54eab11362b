import type { Router } from "../http/Router.ts"
import { Refusal } from "../Refusal.ts"
import type { Services } from "../Services.ts"

/**
 * There are no private drafts yet: everybody who may edit an ontology works in its one copy. These answers say so to a
 * page that knows drafts, pulls and pull requests.
 */
export function sharedCopyRoutes(router: Router, services: Services): void {
  const { desktopMode, projects, access, ontologies } = services

  // The desktop saves through a request of its own. Elsewhere everybody sees an edit at once, so nobody has a draft
  // to publish; the stored file follows.
  if (!desktopMode)
    router.on("POST /api/ontology/save/{pid}", async ({ params }) => {
      if ((await unsavedCount(services, params.pid)) > 0) await (await ontologies.open(params.pid)).save()
      return { success: true as const, appliedDrafts: 0 }
    })

  router.on("GET /api/ontology/{pid}/drafts/stats", async ({ params }) => ({
    unappliedDrafts: desktopMode ? await unsavedCount(services, params.pid) : 0,
  }))
  router.on("GET /api/ontology/{pid}/drafts/publish-preview", () => ({
    conflictType: "NONE",
    mainChangedSinceDraft: false,
    conflicts: [],
  }))
  router.on("GET /api/ontology/{pid}/draft/settings", ({ params, user }) => {
    const project = projects.projectOf(params.pid)
    return {
      requireDraftForMembers: false,
      isOwner: project !== undefined && access.roleIn(project, user) === "OWNER",
      shared: (project?.record.members.length ?? 0) > 1,
    }
  })
  router.on("GET /api/ontology/{pid}/draft/copy/status", () => {
    throw new Refusal("unsupported", "This server keeps no private drafts yet.")
  })
  router.on("GET /api/ontology/{pid}/draft/pull-status", () => ({ pending: false }))
  router.on("GET /api/ontology/{pid}/draft-prs", () => ({ prs: [], openCount: 0 }))
}

/** What nobody has ever opened has no edits, and need not be read to know that. */
export async function unsavedCount({ projects, imports, ontologies }: Services, id: string): Promise<number> {
  return projects.find(id) && imports.get(id) ? (await ontologies.open(id)).unsavedCount : 0
}
