/*
 * Keeps small notes for a user: the place opened last, a sync mode per ontology and a few
 * preferences. The routes read through notes.of and write through notes.change, whose callback
 * gets the present notes and returns just the part to replace. The profile route stores nothing
 * and answers with what the account holds.
 */
import type { LastOpenedRecord } from "../../protocol/routes/personal.ts"
import type { Fields } from "../http/Fields.ts"
import type { Router } from "../http/Router.ts"
import { Refusal } from "../Refusal.ts"
import type { Services } from "../Services.ts"

const nowhere: LastOpenedRecord = { projectId: null, projectName: null, fileId: null, fileName: null }

export function personalRoutes(router: Router, { access, notes, projects }: Services): void {
  router.on("GET /api/auth/last-opened", async ({ user }) => (await notes.of(user)).lastOpened ?? nowhere)

  router.on("PUT /api/auth/last-opened", async ({ user, body }) => {
    // A field that was not sent becomes null, so a request replaces the whole place and leaves no
    // part of the former one.
    const field = (name: keyof LastOpenedRecord) => (body.has(name) ? body.text(name) : null)
    const lastOpened = {
      projectId: field("projectId"),
      projectName: field("projectName"),
      fileId: field("fileId"),
      fileName: field("fileName"),
    }
    await notes.change(user, () => ({ lastOpened }))
  })

  router.on("GET /api/preferences/{id}", async ({ user, params }) => {
    const { syncModes = {} } = await notes.of(user)
    // The id comes from the address and may be a name that objects inherit, such as "toString";
    // only own entries count.
    return { syncMode: Object.hasOwn(syncModes, params.id) ? (syncModes[params.id] ?? null) : null }
  })

  router.on("PUT /api/preferences/{id}", async ({ user, params, body }) => {
    // Nobody keeps a note for each of a million names.
    access.require(projects.projectOf(params.id), user, "read")
    const syncMode = body.text("syncMode", "")
    if (syncMode !== "public" && syncMode !== "private")
      throw new Refusal("invalid", "“syncMode” must be “public” or “private”.")
    // The merge happens inside the callback, on the notes as they are then. The modes of other
    // ontologies are carried over, because the returned object takes the place of the old one.
    await notes.change(user, ({ syncModes }) => ({ syncModes: { ...syncModes, [params.id]: syncMode } }))
  })

  /** Name and address belong to the account; the dialog that sends them says that they cannot be changed. */
  router.on("PATCH /api/users/profile", ({ user }) => ({ displayName: user.name, email: user.email }))

  router.on("PATCH /api/users/preferences", async ({ user, body }) => {
    const preferences = sentPreferences(body)
    // What was sent comes last and wins; a preference that was not sent keeps its old value.
    await notes.change(user, ({ preferences: old }) => ({ preferences: { ...old, ...preferences } }))
  })
}

/**
 * Picks out the four known names and ignores others, so a body cannot store arbitrary keys. Absent
 * ones are left out rather than set to undefined, which would overwrite the old value in the
 * merge.
 */
function sentPreferences(body: Fields): Record<string, string | boolean> {
  const preferences: Record<string, string | boolean> = {}
  for (const name of ["notifications", "emailNotifications"])
    if (body.has(name)) preferences[name] = body.flag(name)
  for (const name of ["theme", "language"]) if (body.has(name)) preferences[name] = body.text(name)
  return preferences
}
