import { setImmediate as nextTurn, setTimeout as wait } from "node:timers/promises"
import { type JobStarted, type ReasonerType, reasonerTypes } from "../../protocol/routes/reasoning.ts"
import type { Fields } from "../http/Fields.ts"
import type { RequestContext } from "../http/Router.ts"
import { JsonText } from "../JsonText.ts"
import { Refusal } from "../Refusal.ts"
import type { Reasoned, ReasonedOntology } from "../reasoning/ReasonedOntology.ts"
import type { ReasoningJob } from "../reasoning/ReasoningJobs.ts"
import type { Services } from "../Services.ts"
import type { OpenOntology } from "../store/OpenOntology.ts"
import { whenOpen } from "./whenOpen.ts"

/** After this time the page is sent away with a job to ask for. */
const jobAfter = 2_000
/** How long the page waits for most of what it does not ask for as a job. */
const patience = 14_000

/** A record, at once or later; a large one may be written already. */
type Made<Answer> = Answer | Promise<Answer | JsonText<Answer>>

type Asker = Pick<RequestContext, "user" | "response">

export interface ReasoningQuestion<Answer extends object> {
  readonly pid: string
  /** Tells jobs apart, such as "CLASSIFY". */
  readonly type: string
  /** When this reasoner's results are at hand, the answer needs no job. */
  readonly needs?: ReasonerType
  readonly work: (open: OpenOntology, reasoned: ReasonedOntology, signal: AbortSignal) => Made<Answer>
}

/** A question about the conclusions of the reasoner that a request names. */
export function aboutConclusions<Answer extends object>(
  pid: string,
  type: string,
  asked: Fields<"reasonerType">,
  describe: (
    open: OpenOntology,
    reasoned: Reasoned,
    reasonerType: ReasonerType,
    signal: AbortSignal,
  ) => Made<Answer>,
): ReasoningQuestion<Answer> {
  const reasonerType = reasonerIn(asked)
  return {
    pid,
    type,
    needs: reasonerType,
    work: async (open, reasoned, signal) =>
      describe(open, await reasoned.reason(reasonerType, signal), reasonerType, signal),
  }
}

/** HermiT unless another one is named. */
export function reasonerIn(asked: Fields<"reasonerType">): ReasonerType {
  const name = asked.text("reasonerType", "") || "HERMIT"
  const type = reasonerTypes.find(known => known === name.toUpperCase())
  if (type) return type
  throw new Refusal("invalid", `“${name}” is no reasoner of this server.`)
}

/** For callers that can come back for a job's answer. */
export async function answerOrJob<Answer extends object>(
  services: Services,
  asker: Asker,
  question: ReasoningQuestion<Answer>,
): Promise<JsonText<Answer> | JobStarted> {
  const answer = await ask(services, asker, question, jobAfter)
  return answer instanceof JsonText ? answer : { async: true, jobId: answer.id, taskId: answer.id }
}

/** For callers that cannot. */
export async function answerOnly<Answer extends object>(
  services: Services,
  asker: Asker,
  question: ReasoningQuestion<Answer>,
  limit = patience,
): Promise<JsonText<Answer>> {
  const answer = await ask(services, asker, question, limit)
  if (answer instanceof JsonText) return answer
  throw new Refusal("notReady", "The reasoner is still at work. Please try again in a moment.")
}

/** The answer, or the job when it takes longer than `limit`. */
async function ask<Answer extends object>(
  services: Services,
  { user, response }: Asker,
  { pid, type, needs, work }: ReasoningQuestion<Answer>,
  limit: number,
): Promise<JsonText<Answer> | ReasoningJob<Answer>> {
  const { reasoning, ontologyImports } = services
  const open = await whenOpen(services, pid)
  const imported = ontologyImports.of(open)
  const isWhole = await Promise.race([imported.then(() => true), nextTurn(false)])
  const reasoned = reasoning.about(open)
  const run = async (signal: AbortSignal) => {
    // Large imports take longer to read than the ontology itself, which can be opened without them.
    await imported
    signal.throwIfAborted()
    return work(open, reasoned, signal)
  }
  if (isWhole && needs && reasoned.kept(needs))
    return JsonText.of<Answer>(await run(new AbortController().signal))
  const job = reasoning.jobs.start<Answer>({ ontologyId: open.id, userId: user.id, type, work: run })
  // Nobody would come back for the answer.
  response.once("close", () => void (response.writableFinished || job.cancel()))
  const over = new AbortController()
  await Promise.race([job.ended, wait(limit, undefined, { signal: over.signal }).catch(() => {})])
  over.abort()
  if (job.error) throw job.error
  if (job.isCancelled) throw new Refusal("conflict", "The reasoning was stopped.")
  if (!job.answer) return job
  reasoning.jobs.forget(job)
  return job.answer
}
