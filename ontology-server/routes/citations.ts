/*
 * Turns requests into axiom changes that add or remove one citation, and hands DOI checks on to
 * `validateDoi`. Both edits wait for the ontology, work out their axioms against its present state
 * and commit them under the citation's IRI.
 */
import { cite, readCitation, statedOf } from "../edits/citing.ts"
import type { Router } from "../http/Router.ts"
import { Refusal } from "../Refusal.ts"
import type { Services } from "../Services.ts"
import { done } from "./edits.ts"
import { formatIn } from "./source.ts"
import { validateDoi } from "./validateDoi.ts"
import { whenOpen } from "./whenOpen.ts"

/** References to literature as individuals of the ontology, and the registry that knows whether a DOI is the right one. */
export function citationRoutes(router: Router, services: Services): void {
  router.on("POST /api/citations/{pid}/insert", async ({ params, body, user }) => {
    const open = await whenOpen(services, params.pid)
    // The text is parsed in the format found in the body, and the IRI read from it becomes the
    // entity of the commit.
    const { iri, axioms } = readCitation(body.text("citation"), formatIn(body))
    const change = await open.commit(cite(open.ontology, iri, axioms), {
      user,
      label: "Insert citation",
      forgets: true,
      entityIri: iri,
      operations: [{ operationType: "insertCitation", operationData: { iri } }],
    })
    return done(change)
  })

  router.on("DELETE /api/citations/{pid}/{citationUri}", async ({ params, user }) => {
    const open = await whenOpen(services, params.pid)
    const iri = params.citationUri
    // Without this check the route would remove whatever is stated of the given IRI, be it a class
    // or a property.
    if (!iri.startsWith("urn:citation:")) throw new Refusal("invalid", "This is no citation.")
    const change = await open.commit(
      { added: [], removed: statedOf(open.ontology, iri) },
      {
        user,
        label: "Remove citation",
        forgets: true,
        entityIri: iri,
        operations: [{ operationType: "removeCitation", operationData: { iri } }],
      },
    )
    return done(change)
  })

  router.on("GET /api/citations/validate-doi", ({ query }) => validateDoi(query))
}
