import type { DoiValidationResult } from "../../protocol/routes/citations.ts"
import { cite, readCitation, statedOf } from "../edits/citing.ts"
import type { Fields } from "../http/Fields.ts"
import type { Router } from "../http/Router.ts"
import { Refusal } from "../Refusal.ts"
import type { Services } from "../Services.ts"
import { done } from "./edits.ts"
import { formatIn } from "./source.ts"
import { whenOpen } from "./whenOpen.ts"

const publicResolver = "https://doi.org"
const longestWait = 10_000

/** References to literature as individuals of the ontology, and the registry that knows whether a DOI is the right one. */
export function citationRoutes(router: Router, services: Services): void {
  router.on("POST /api/citations/{pid}/insert", async ({ params, body, user }) => {
    const open = await whenOpen(services, params.pid)
    const { iri, axioms } = readCitation(body.text("citation"), formatIn(body))
    const change = await open.commit(cite(open.ontology, iri, axioms), {
      user,
      label: "Insert citation",
      entityIri: iri,
      operations: [{ operationType: "insertCitation", operationData: { iri } }],
    })
    return done(change)
  })

  router.on("DELETE /api/citations/{pid}/{citationUri}", async ({ params, user }) => {
    const open = await whenOpen(services, params.pid)
    const iri = params.citationUri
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

async function validateDoi(query: Fields): Promise<DoiValidationResult> {
  const normalizedDoi = query.text("doi").trim()
  if (!/^10\.\d{4,9}\/\S+$/.test(normalizedDoi)) throw new Refusal("invalid", "This is no DOI.")
  const resolver = (process.env.KELVARIN_DOI_RESOLVER_URL || publicResolver).replace(/\/+$/, "")
  const answer = await fetch(`${resolver}/${normalizedDoi.split("/").map(encodeURIComponent).join("/")}`, {
    headers: { Accept: "application/vnd.citationstyles.csl+json" },
    signal: AbortSignal.timeout(longestWait),
  }).catch(() => undefined)
  if (answer?.status === 404)
    return { valid: false, relevant: false, normalizedDoi, error: "This DOI is not registered." }
  const work: unknown = answer?.ok ? await answer.json().catch(() => undefined) : undefined
  // The page has words of its own for it.
  if (!work) throw new Refusal("unreachable", "The DOI resolver does not answer.", { error: undefined })
  const resolvedTitle = firstText(work, "title")
  const resolvedPublicationTitle = firstText(work, "container-title")
  const resolvedYear = yearOf(work)
  const differing = [
    !isAlike(query.text("title", ""), resolvedTitle) && "title",
    !isAlike(query.text("publicationTitle", ""), resolvedPublicationTitle) && "publication",
    ![resolvedYear, ""].includes(query.text("year", "")) && resolvedYear !== undefined && "year",
  ].filter(Boolean)
  return {
    valid: true,
    relevant: differing.length === 0,
    normalizedDoi,
    ...(resolvedTitle && { resolvedTitle }),
    ...(resolvedPublicationTitle && { resolvedPublicationTitle }),
    ...(resolvedYear && { resolvedYear }),
    ...(differing.length > 0 && {
      error: `This DOI is registered for a work with another ${differing.join(" and ")}.`,
    }),
  }
}

function firstText(work: unknown, name: string): string | undefined {
  const [value] = [Object(work)[name]].flat()
  return typeof value === "string" && value !== "" ? value : undefined
}

function yearOf(work: unknown): string | undefined {
  const year: unknown = Object(work).issued?.["date-parts"]?.[0]?.[0]
  return year ? String(year) : undefined
}

/** Titles are written in many ways, and one may lack its second half. */
function isAlike(given: string, registered: string | undefined): boolean {
  if (given.trim() === "" || registered === undefined) return true
  const [one, other] = [given, registered].map(text => text.toLowerCase().replace(/[^\p{L}\p{N}]/gu, ""))
  return one!.includes(other!) || other!.includes(one!)
}
