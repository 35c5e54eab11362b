import type { Router } from "../http/Router.ts"
import type { Services } from "../Services.ts"
import { withImporters } from "./moveImports.ts"
import { whenOpen } from "./whenOpen.ts"

/**
 * An ontology whose change log is damaged holds what could be read of it. It stays locked for language models and for edits of its
 * source until somebody has looked at it.
 */
export function recoveryRoutes(router: Router, services: Services): void {
  router.on("GET /api/v1/code-assistant/projects/{shared}/recovery", async ({ params }) => {
    const { damage } = await whenOpen(services, params.shared)
    if (!damage) return { locked: false, canRestore: false }
    return {
      locked: true,
      reason: damage.reason,
      lockedAt: damage.foundAt,
      canRestore: damage.earlierFile !== undefined,
    }
  })

  router.on("POST /api/v1/code-assistant/projects/{shared}/recovery/restore", async ({ params, user }) => {
    const open = await whenOpen(services, params.shared)
    await withImporters(services, open, user, () => open.shared.restoreEarlier(user))
  })

  router.on("POST /api/v1/code-assistant/projects/{shared}/recovery/clear", async ({ params }) => {
    await (await whenOpen(services, params.shared)).shared.acceptDamage()
  })
}
