import type { CitationRoutes } from "./citations.ts"
import type { ClassRoutes } from "./classes.ts"
import type { EditRoutes } from "./edits.ts"
import type { EntityRoutes } from "./entities.ts"
import type { ExportRoutes } from "./exports.ts"
import type { HeaderRoutes } from "./header.ts"
import type { ReasoningRoutes } from "./reasoning.ts"
import type { RouteName } from "./routes.ts"
import type { SearchRoutes } from "./search.ts"
import type { SourceRoutes } from "./source.ts"
import type { SparqlRoutes } from "./sparql.ts"
import type { UndoRoutes } from "./undo.ts"

/** What they name as `{pid}` is the ontology itself, which somebody who works in a draft has there. */
interface AreasOfTheOntology
  extends CitationRoutes,
    ClassRoutes,
    EditRoutes,
    EntityRoutes,
    ExportRoutes,
    HeaderRoutes,
    ReasoningRoutes,
    SearchRoutes,
    SourceRoutes,
    SparqlRoutes,
    UndoRoutes {}

type OntologyRoute = Extract<RouteName, `${string}{pid}${string}`>

/** In these areas, whose other requests follow the draft. */
type Exception =
  | "GET /api/ontology/metadata/{pid}/timestamp"
  | "POST /api/ontology/{pid}/change-sets/{changeSetId}/undo"
  | "POST /api/ontology/{pid}/change-sets/{changeSetId}/redo"

/**
 * The other requests with a `{pid}`: "shared" ones are about the ontology that everybody sees, whoever asks; "both" look
 * in the draft too, since an id tells where its change set is. A new area belongs here or above: else this does not compile.
 */
const others: Readonly<
  Record<Exclude<OntologyRoute, keyof AreasOfTheOntology> | Exception, "shared" | "both">
> = {
  "GET /api/ontology/{pid}/changes/recent": "shared",
  "GET /api/ontology/{pid}/changes/history": "shared",
  "GET /api/ontology/{pid}/changes/entity": "shared",
  "GET /api/ontology/{pid}/changes/stats": "shared",
  "GET /api/ontology/{pid}/changes/{changeId}/details": "shared",
  "POST /api/ontology/{pid}/changes/rollback": "shared",
  "POST /api/ontology/{pid}/changes/{changeId}/subchanges/{subChangeId}/rollback": "shared",
  "GET /api/ontology/{pid}/changes/synced": "shared",
  "POST /api/ontology/{pid}/changes/{changeId}/approve": "shared",
  "POST /api/ontology/{pid}/changes/{changeId}/reject": "shared",
  "POST /api/ontology/{pid}/changes/{changeId}/comments": "shared",
  "POST /api/ontology/save/{pid}": "shared",
  "GET /api/ontology/{pid}/drafts": "shared",
  "POST /api/ontology/{pid}/drafts": "shared",
  "DELETE /api/ontology/{pid}/drafts": "shared",
  "DELETE /api/ontology/{pid}/drafts/applied": "shared",
  "GET /api/ontology/{pid}/drafts/stats": "shared",
  "GET /api/ontology/{pid}/drafts/full-diff": "shared",
  "GET /api/ontology/{pid}/drafts/publish-preview": "shared",
  "POST /api/ontology/{pid}/drafts/apply": "shared",
  "POST /api/ontology/{pid}/draft/copy": "shared",
  "GET /api/ontology/{pid}/draft/copy/status": "shared",
  "GET /api/ontology/{pid}/draft/settings": "shared",
  "PUT /api/ontology/{pid}/draft/settings": "shared",
  "GET /api/ontology/{pid}/draft/pull-status": "shared",
  "POST /api/ontology/{pid}/pull-from-public/analyze": "shared",
  "POST /api/ontology/{pid}/pull-from-public/apply": "shared",
  "GET /api/ontology/{pid}/draft-prs": "shared",
  "POST /api/ontology/{pid}/draft-prs": "shared",
  "GET /api/ontology/{pid}/draft-prs/{prId}/changes": "shared",
  "POST /api/ontology/{pid}/draft-prs/{prId}/approve": "shared",
  "POST /api/ontology/{pid}/draft-prs/{prId}/reject": "shared",
  "POST /api/ontology/{pid}/draft-prs/{prId}/update": "shared",
  "POST /api/ontology/{pid}/draft-prs/{prId}/restore": "shared",
  "POST /api/ontology/{pid}/draft-prs/{prId}/revert": "shared",
  "POST /api/ontology/{pid}/draft-prs/{prId}/reapply": "shared",
  "GET /api/v1/code-assistant/projects/{pid}/recovery": "shared",
  "POST /api/v1/code-assistant/projects/{pid}/recovery/restore": "shared",
  "POST /api/v1/code-assistant/projects/{pid}/recovery/clear": "shared",
  "GET /api/ontology/metadata/{pid}/timestamp": "shared",
  "POST /api/ontology/{pid}/change-sets/{changeSetId}/undo": "both",
  "POST /api/ontology/{pid}/change-sets/{changeSetId}/redo": "both",
}

const whereElse: Partial<Record<RouteName, "shared" | "both">> = others

/** Whether a request means a change set wherever it is: in the shared ontology or in the asker's draft. */
export function looksInDraft(route: RouteName): boolean {
  return whereElse[route] === "both"
}

/** Whether a request that says `draft` means the asker's draft of the ontology that it names as `{pid}`. */
export function followsDraft(route: RouteName): boolean {
  return route.includes("{pid}") && whereElse[route] === undefined
}
