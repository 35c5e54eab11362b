/*
 * Answers a SPARQL query on one ontology: the query waits until the ontology is open and its
 * imports are settled, and its result is joined to the success flag and timing in one JSON answer.
 */
import type { SparqlResult } from "../../protocol/routes/sparql.ts"
import type { Router } from "../http/Router.ts"
import { JsonText } from "../JsonText.ts"
import type { Services } from "../Services.ts"
import { whenOpen } from "./whenOpen.ts"

export function sparqlRoutes(router: Router, services: Services): void {
  router.on(
    "POST /api/ontology/{pid}/sparql",
    async ({ params, body, response, user }) => {
      // Taken before the ontology is opened, so executionTime includes opening and imports.
      const startTime = performance.now()
      const open = await whenOpen(services, params.pid)
      await services.ontologyImports.of(open)
      const gone = new AbortController()
      // Aborts the query when the client hangs up before it has returned.
      response.once("close", () => gone.abort())
      const result = await services.sparql.ask(open, {
        query: body.text("query"),
        isComplete: body.flag("isComplete", false),
        asker: user.id,
        signal: gone.signal,
      })
      const executionTime = Math.round(performance.now() - startTime)
      const head = await JsonText.of({ success: true as const, executionTime })
      return head.joinedWith(new JsonText<SparqlResult>([result]))
    },
    { reads: true },
  )
}
