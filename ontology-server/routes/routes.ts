/*
 * Builds a router out of many areas of routes. Each area is a function of the same shape: it gets
 * the router and the services, and registers its own addresses on that router as a side effect.
 * `allRoutes` goes through the list once, so an area that is imported but not listed answers no
 * request. The areas have only those two objects in common; none hands a result to the next.
 */
import { Router } from "../http/Router.ts"
import type { Services } from "../Services.ts"
import { accountDeletionRoutes } from "./accountDeletion.ts"
import { accountRoutes } from "./accounts.ts"
import { administrationRoutes } from "./administration.ts"
import { assistantRoutes } from "./assistant.ts"
import { axiomAnnotationRoutes } from "./axiomAnnotations.ts"
import { changeReviewRoutes } from "./changeReviews.ts"
import { changeRoutes } from "./changes.ts"
import { citationRoutes } from "./citations.ts"
import { classRoutes } from "./classes.ts"
import { datatypeDefinitionRoutes } from "./datatypeDefinitions.ts"
import { desktopRoutes } from "./desktop.ts"
import { dlQueryRoutes } from "./dlQueries.ts"
import { draftRoutes } from "./drafts.ts"
import { editRoutes } from "./edits.ts"
import { entityRoutes } from "./entities.ts"
import { explanationRoutes } from "./explanations.ts"
import { exportRoutes } from "./exports.ts"
import { fileRoutes } from "./files.ts"
import { generalAxiomRoutes } from "./generalAxioms.ts"
import { headerRoutes } from "./header.ts"
import { headerAnnotationRoutes } from "./headerAnnotations.ts"
import { healthRoutes } from "./health.ts"
import { helpRoutes } from "./help.ts"
import { importRoutes } from "./imports.ts"
import { invitationRoutes } from "./invitations.ts"
import { liveRoutes } from "./live.ts"
import { mergeRoutes } from "./merging.ts"
import { ontologyRoutes } from "./ontologies.ts"
import { openingRoutes } from "./opening.ts"
import { personalRoutes } from "./personal.ts"
import { pluginRoutes } from "./plugins.ts"
import { prefixRoutes } from "./prefixes.ts"
import { projectRoutes } from "./projects.ts"
import { proposalRoutes } from "./proposals.ts"
import { providerCallRoutes } from "./providerCalls.ts"
import { pullRequestRoutes } from "./pullRequests.ts"
import { reasoningRoutes } from "./reasoning.ts"
import { reasoningJobRoutes } from "./reasoningJobs.ts"
import { recoveryRoutes } from "./recovery.ts"
import { searchRoutes } from "./search.ts"
import { shareRoutes } from "./shares.ts"
import { sourceRoutes } from "./source.ts"
import { sparqlRoutes } from "./sparql.ts"
import { undoRoutes } from "./undo.ts"
import { uploadRoutes } from "./uploads.ts"
import { workspaceRoutes } from "./workspaces.ts"

/** Every area of routes, one file each. */
const areas: readonly ((router: Router, services: Services) => void)[] = [
  healthRoutes,
  desktopRoutes,
  draftRoutes,
  pullRequestRoutes,
  projectRoutes,
  fileRoutes,
  ontologyRoutes,
  openingRoutes,
  headerRoutes,
  headerAnnotationRoutes,
  importRoutes,
  prefixRoutes,
  generalAxiomRoutes,
  classRoutes,
  entityRoutes,
  searchRoutes,
  editRoutes,
  undoRoutes,
  sourceRoutes,
  citationRoutes,
  exportRoutes,
  datatypeDefinitionRoutes,
  axiomAnnotationRoutes,
  personalRoutes,
  shareRoutes,
  uploadRoutes,
  reasoningRoutes,
  explanationRoutes,
  dlQueryRoutes,
  sparqlRoutes,
  pluginRoutes,
  reasoningJobRoutes,
  accountRoutes,
  accountDeletionRoutes,
  workspaceRoutes,
  invitationRoutes,
  administrationRoutes,
  liveRoutes,
  changeRoutes,
  changeReviewRoutes,
  mergeRoutes,
  assistantRoutes,
  proposalRoutes,
  providerCallRoutes,
  helpRoutes,
  recoveryRoutes,
]

/**
 * Each call makes a router of its own, bound to the services given, so that several servers in one
 * process do not mix their routes. The services must be complete by then: an area such as
 * `shareRoutes` takes its parts out of the object while it registers, and would not notice if one
 * were exchanged later.
 */
export function allRoutes(services: Services): Router {
  const router = new Router()
  // Registration follows the order of the list. What an area returns is ignored, so one that had
  // to wait for something would not be done when the router is handed out.
  for (const area of areas) area(router, services)
  return router
}
