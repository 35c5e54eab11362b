import type { Router } from "../http/Router.ts"
import type { Services } from "../Services.ts"
import { whenOpen } from "./whenOpen.ts"

export function sparqlRoutes(router: Router, services: Services): void {
  router.on(
    "POST /api/ontology/{pid}/sparql",
    async ({ params, body }) => {
      const startTime = performance.now()
      const result = await services.sparql.ask(await whenOpen(services, params.pid), body.text("query"))
      return { success: true as const, executionTime: Math.round(performance.now() - startTime), ...result }
    },
    { reads: true },
  )
}
