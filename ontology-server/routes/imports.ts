/*
 * Lets pages list, add and remove the imports in an ontology's header, and see what became of the
 * imported ontologies. The handlers wait for the ontology with `whenOpen`, then read its header or
 * change it through `commitHeader`. A reference typed by a user is escaped first, then matched to
 * a local file or resolved against the ontology's own IRI. `services.ontologyImports` does the
 * reading, which after an addition starts only once the header is committed.
 */
import { setTimeout as wait } from "node:timers/promises"
import { sameName } from "../../protocol/ontologyFiles.ts"
import type { Router } from "../http/Router.ts"
import { OntologyHeader } from "../indexes/OntologyHeader.ts"
import type { Iri } from "../owl/axioms.ts"
import { resolveIri } from "../owl/resolveIri.ts"
import { Refusal } from "../Refusal.ts"
import type { Services } from "../Services.ts"
import type { OpenOntology } from "../store/OpenOntology.ts"
import { commitHeader } from "./commitHeader.ts"
import { whenOpen } from "./whenOpen.ts"

/** Which ontologies an ontology imports, and what has become of them. */
export function importRoutes(router: Router, services: Services): void {
  router.on("GET /api/ontology/metadata/{pid}/imports", async ({ params }) => ({
    data: importIris(await whenOpen(services, params.pid)),
  }))

  router.on("POST /api/ontology/metadata/{pid}/imports", async ({ params, body, user }) => {
    const open = await whenOpen(services, params.pid)
    const sent = importReference(body.text("importIri"))
    if (sent === "") throw new Refusal("invalid", "Please give the IRI or the name of a file.")
    const local = await services.ontologyImports.readLocal(sent)
    const iri = local?.iri ?? importIri(open, sent)
    // True only if no local file was found and resolving changed the text, so a relative reference
    // was sent.
    const isFileName = !local && iri !== sent
    const header = OntologyHeader.of(open)
    const own = [...header.statements("OntologyIri"), ...header.statements("VersionIri")]
    // `sent` is already escaped, so the file's own name must be too: “my pets.ttl” is compared as
    // “my%20pets.ttl”.
    if (own.some(name => name.iri === iri) || (isFileName && sameName(sent, encodeURI(open.file.name))))
      throw new Refusal("invalid", "An ontology cannot import itself.")
    const answer = await commitHeader(
      open,
      user,
      { added: [{ type: "Import", iri }], removed: [] },
      "Add import",
      "addOntologyImport",
      { value: iri },
    )
    // The import is committed by now, so it stays declared even if fetching it fails.
    return {
      ...answer,
      resolution: await services.ontologyImports.fetch(open, iri, { isFileName, local }),
    }
  })

  router.on("DELETE /api/ontology/metadata/{pid}/imports", async ({ params, query, user }) => {
    const open = await whenOpen(services, params.pid)
    // Escaped as on adding, but not resolved: the caller has to send the full IRI, as the list of
    // imports gives it.
    const iri = importReference(query.text("importIri"))
    return commitHeader(
      open,
      user,
      { added: [], removed: [{ type: "Import", iri }] },
      "Remove import",
      "deleteOntologyImport",
      { value: iri },
    )
  })

  router.on("GET /api/ontology/metadata/{pid}/imports/closure", async ({ params }) => {
    const nodes = await services.ontologyImports.of(await whenOpen(services, params.pid))
    return { closure: Object.fromEntries(nodes.map(({ iri, children }) => [iri, children.map(treeOf)])) }
  })
}

export function importIris(open: OpenOntology): Iri[] {
  return OntologyHeader.of(open)
    .statements("Import")
    .map(({ iri }) => iri)
}

/** What is known by now; a large import may take longer to read than the page should wait. */
export async function importResolution({ ontologyImports }: Services, open: OpenOntology) {
  // After a second the empty list wins and the three groups below are empty, while the reading
  // goes on. With `ref: false` the timer does not keep the process alive.
  const nodes = await Promise.race([ontologyImports.of(open), wait(1000, [], { ref: false })])
  return {
    loaded: nodes.filter(({ ontology }) => ontology).map(({ iri }) => iri),
    declaredOnly: nodes.filter(({ ontology, reason }) => !ontology && !reason).map(({ iri }) => iri),
    failed: Object.fromEntries(nodes.flatMap(({ iri, reason }) => (reason ? [[iri, reason]] : []))),
    ...(ontologyImports.wasShownEarly(open) && { isLate: true }),
  }
}

interface TreeNode {
  readonly iri: Iri
  readonly children: readonly TreeNode[]
}

/**
 * Copies only these two fields, so that nothing else a node holds gets into the answer. The
 * recursion needs children without cycles.
 */
function treeOf({ iri, children }: TreeNode): TreeNode {
  return { iri, children: children.map(treeOf) }
}

/** Paths of files may hold blanks and other characters that no IRI can have. */
function importReference(text: string): string {
  // A “%” that already begins an escape is left alone, so escaping twice changes nothing: “my pets
  // 100%.ttl” becomes “my%20pets%20100%25.ttl” and then stays so.
  return text.trim().replace(/[\s<>"{}|^`\\]|%(?![0-9a-f]{2})/gi, encodeURIComponent)
}

/** A bare file name lies beside the ontology, as whoever reads the saved file will understand it. */
function importIri(open: OpenOntology, reference: string): Iri {
  return resolveIri(reference, OntologyHeader.of(open).statements("OntologyIri")[0]?.iri ?? "")
}
