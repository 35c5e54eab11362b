import type { RequestContext, Router } from "../http/Router.ts"
import { Refusal } from "../Refusal.ts"
import type { Services } from "../Services.ts"
import { whenOpen } from "./whenOpen.ts"

type JobContext = Pick<RequestContext<"/{jobId}">, "params" | "user">

/** Long work of the reasoners: how far it is, and how it is ended. Each page asks under an address of its own. */
export function reasoningJobRoutes(router: Router, services: Services): void {
  const { reasoning, projects, access, drafts } = services
  const { jobs } = reasoning

  /** Only for whoever started it, and only while they may still read the ontology. */
  const find = ({ params, user }: JobContext) => {
    const job = jobs.find(params.jobId, user.id)
    const project = job && projects.projectOf(job.request.ontologyId)
    return project && access.may(project, user, "read") ? job : undefined
  }

  const state = (context: JobContext) => {
    const job = find(context)
    if (!job) throw new Refusal("missing", "This reasoning job is no longer available.")
    return jobs.state(job)
  }
  router.on("GET /api/dl-query/jobs/{jobId}", state)
  router.on("GET /api/ontology/{pid}/reasoner/jobs/{jobId}", state)
  router.on("GET /plugin-service/api/reasoner/{pid}/classify/status/{jobId}", state)

  const cancel = (context: JobContext) => ({ cancelled: find(context)?.cancel() ?? false })
  router.on("DELETE /api/dl-query/jobs/{jobId}", cancel)
  router.on("DELETE /api/ontology/{pid}/reasoner/jobs/{jobId}", cancel, { reads: true })

  const stop = async ({ params, user }: Pick<RequestContext<"/{pid}">, "params" | "user">) =>
    jobs.cancelAll(drafts.ontologyOf(params.pid), user.id)
  router.on("POST /api/ontology/{pid}/reasoner/stop", stop, { reads: true })
  router.on("POST /plugin-service/api/reasoner/{pid}/stop", stop, { reads: true })

  router.on(
    "POST /plugin-service/api/reasoner/clear-cache/{pid}",
    async ({ params }) => reasoning.about(await whenOpen(services, params.pid)).clear(),
    { reads: true },
  )
}
