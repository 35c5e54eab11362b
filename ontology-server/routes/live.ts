/*
 * Tells pages how to connect, who is active in a project and which edits they missed, provided
 * that the server has a `live` service.
 */
import { randomInt } from "node:crypto"
import type { Router } from "../http/Router.ts"
import type { Services } from "../Services.ts"

/** What pages ask beside their live connections, which `http/liveConnections.ts` takes in. */
export function liveRoutes(router: Router, { live, projects, access }: Services): void {
  if (!live) return

  router.on(
    "GET /ws/info",
    () => ({ websocket: true, cookie_needed: false, origins: ["*:*"], entropy: randomInt(2 ** 32) }),
    { open: true },
  )

  router.on("GET /api/collab-graph/{projectId}/active-users", ({ params, user }) => {
    // Must come first, since `people` is given no user to check.
    access.require(projects.projectOf(params.projectId), user, "read")
    return { users: live.presence.people(params.projectId) }
  })

  // The user goes along to `missedEdits`; this handler checks no access itself.
  router.on("GET /api/ontology/{shared}/changes/missed", async ({ params, query, user }) => ({
    edits: await live.missedEdits(params.shared, user, query.number("since")),
  }))
}
