import { createHash } from "node:crypto"
import { readFile } from "node:fs/promises"
import type { Router } from "../http/Router.ts"
import { isInUtf8 } from "../owl/decodeText.ts"
import { Refusal } from "../Refusal.ts"
import type { Services } from "../Services.ts"
import type { OpenOntology } from "../store/OpenOntology.ts"

/** What only the desktop application asks. It has one working copy of each ontology, which it saves itself. */
export function desktopRoutes(router: Router, services: Services): void {
  const { desktopMode, projects, ontologies } = services
  if (!desktopMode) return

  router.on("GET /api/desktop/draft-status/{id}", async ({ params }) => ({
    hasDraft: (await unsavedCount(services, params.id)) > 0,
  }))

  /** Their files are in UTF-8 since the first save. */
  const saved = new WeakSet<OpenOntology>()
  router.on("POST /api/desktop/save/{id}", async ({ params }) => {
    if (!projects.find(params.id)) throw new Refusal("missing", "This ontology does not exist any more.")
    if ((await unsavedCount(services, params.id)) === 0) return { saved: false }
    const open = (await ontologies.open(params.id)).shared
    const isRecoded = !saved.has(open) && !(await isFileInUtf8(open.file.path))
    const save = await open.save()
    if (save === false) return { saved: false }
    saved.add(open)
    return { saved: true, ...(save === "laid out" && { isLaidOut: true }), ...(isRecoded && { isRecoded }) }
  })

  router.on("GET /api/desktop/file-sign/{id}", async ({ params }) => {
    const { file } = (await ontologies.open(params.id)).shared
    return {
      sign: createHash("sha256")
        .update(await readFile(file.path))
        .digest("base64"),
    }
  })

  // What the page asks about private drafts, pulls and pull requests, which do not exist here.
  router.on("GET /api/ontology/{shared}/drafts/stats", async ({ params }) => ({
    unappliedDrafts: await unsavedCount(services, params.shared),
  }))
  router.on("GET /api/ontology/{shared}/drafts/publish-preview", () => ({
    conflictType: "NONE",
    mainChangedSinceDraft: false,
    conflicts: [],
  }))
  router.on("GET /api/ontology/{shared}/draft/settings", () => ({
    requireDraftForMembers: false,
    isOwner: true,
    shared: false,
  }))
  router.on("GET /api/ontology/{shared}/draft/pull-status", () => ({ pending: false }))
  router.on("GET /api/ontology/{shared}/draft-prs", () => ({ prs: [], openCount: 0 }))

  // Nobody is ever shut out of the own machine's server.
  router.on("GET /api/maintenance/status", () => ({ active: false, message: "" }), { open: true })

  // There is no second store that would have to follow.
  router.on("POST /api/desktop/sync-fuseki/{id}", () => ({ synced: true }))
  router.on("GET /api/desktop/fuseki-status/{id}", () => ({ fusekiSyncPending: false }))
  router.on("POST /api/desktop/schedule-fuseki-sync/{id}", () => undefined)
}

/** A file that somebody has deleted is written anew. */
async function isFileInUtf8(path: string): Promise<boolean> {
  const bytes = await readFile(path).catch(() => undefined)
  return bytes === undefined || isInUtf8(bytes)
}

/** What nobody has ever opened has no edits, and need not be read to know that. */
async function unsavedCount({ projects, imports, ontologies }: Services, id: string): Promise<number> {
  return projects.find(id) && imports.get(id) ? (await ontologies.open(id)).shared.unsavedCount : 0
}
