import type { Router } from "../http/Router.ts"
import { Refusal } from "../Refusal.ts"
import type { Services } from "../Services.ts"

/** What only the desktop application asks. It has one working copy of each ontology, which it saves itself. */
export function desktopRoutes(
  router: Router,
  { desktopMode, projects, imports, ontologies }: Services,
): void {
  if (!desktopMode) return

  /** What nobody has ever opened has no edits, and need not be read to know that. */
  const unsavedCount = async (id: string) =>
    projects.find(id) && imports.get(id) ? (await ontologies.open(id)).unsavedCount : 0

  router.on("GET /api/desktop/draft-status/{id}", async ({ params }) => ({
    hasDraft: (await unsavedCount(params.id)) > 0,
  }))

  router.on("POST /api/desktop/save/{id}", async ({ params }) => {
    if (!projects.find(params.id)) throw new Refusal("missing", "This ontology does not exist any more.")
    return { saved: (await unsavedCount(params.id)) > 0 && (await (await ontologies.open(params.id)).save()) }
  })

  // Nobody is ever shut out of the own machine's server.
  router.get("/api/maintenance/status", () => ({ active: false, message: "" }), { open: true })

  // There is no second store that would have to follow.
  router.on("POST /api/desktop/sync-fuseki/{id}", () => ({ synced: true }))
  router.on("GET /api/desktop/fuseki-status/{id}", () => ({ fusekiSyncPending: false }))
  router.on("POST /api/desktop/schedule-fuseki-sync/{id}", () => undefined)

  // Drafts, pulls and pull requests belong to several people.
  router.get("/api/ontology/{id}/drafts/stats", async ({ params }) => ({
    unappliedDrafts: await unsavedCount(params.id),
  }))
  router.get("/api/ontology/{id}/drafts/publish-preview", () => ({
    conflictType: "NONE",
    mainChangedSinceDraft: false,
    conflicts: [],
  }))
  router.get("/api/ontology/{id}/draft/settings", () => ({
    requireDraftForMembers: false,
    isOwner: true,
    shared: false,
  }))
  router.get("/api/ontology/{id}/draft/pull-status", () => ({ pending: false }))
  router.get("/api/ontology/{id}/draft-prs", () => ({ prs: [], openCount: 0 }))
}
