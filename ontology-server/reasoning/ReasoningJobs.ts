import { randomUUID } from "node:crypto"
import type { ReasoningJobState } from "../../protocol/routes/reasoning.ts"
import { JsonText } from "../JsonText.ts"
import { Refusal } from "../Refusal.ts"

interface ReasoningJobRequest<Answer extends object = object> {
  readonly ontologyId: string
  readonly userId: string
  /** For people and logs, such as "CLASSIFY". */
  readonly type: string
  /** Gives the record that the request is answered with. */
  readonly work: (signal: AbortSignal) => Promise<Answer | JsonText<Answer>>
}

/** Of one person: others do not have to wait until somebody has asked enough. */
const mostWaiting = 5
/** Of one person, in all ontologies: each takes at least one of the few engines. */
const mostRunning = 2
const keptFor = 30 * 60 * 1000
/** Once somebody has the answer; only a broken connection makes them ask again. */
const keptAfterAnswer = 60 * 1000
/** What a job takes as long as none has ended. */
const usualTime = 5_000

/** Runs the reasoning about each ontology one job at a time, and keeps the answers for whoever comes back for them. */
export class ReasoningJobs {
  readonly #jobs = new Map<string, ReasoningJob>()
  /** By ontology: the job that runs, then those that wait. */
  readonly #queues = new Map<string, ReasoningJob[]>()
  #lastTime = usualTime
  readonly #followers = new Set<(job: ReasoningJob) => void>()

  /** Calls back whenever the status of a job is another one. */
  follow(follower: (job: ReasoningJob) => void): void {
    this.#followers.add(follower)
  }

  /** Refuses whoever has too many waiting already. */
  start<Answer extends object>(request: ReasoningJobRequest<Answer>): ReasoningJob<Answer> {
    const queue = this.#queues.get(request.ontologyId) ?? []
    if (queue.filter(job => job.request.userId === request.userId).length > mostWaiting)
      throw new Refusal("tooMany", "Too many reasoning jobs are queued for this project. Try again shortly.")
    const tell = (job: ReasoningJob) => {
      for (const follower of this.#followers) follower(job)
    }
    const job = new ReasoningJob(request, { tell, leave: job => this.#leave(job) })
    this.#jobs.set(job.id, job)
    this.#queues.set(request.ontologyId, queue)
    queue.push(job)
    this.#beginNext()
    return job
  }

  /** One about each ontology has its turn; whoever has enough at work lets others go first. */
  #beginNext(): void {
    for (const [ontologyId, queue] of this.#queues) {
      if (queue[0]?.isAtWork) continue
      const next = queue.find(({ request }) => this.#countRunning(request.userId) < mostRunning)
      if (!next) continue
      this.#queues.set(ontologyId, [next, ...queue.filter(job => job !== next)])
      void next.run()
    }
  }

  #countRunning(userId: string): number {
    const running = [...this.#queues.values()].filter(([job]) => job?.isAtWork)
    return running.filter(([job]) => job?.request.userId === userId).length
  }

  /** Undefined for jobs that are unknown, cancelled or somebody else's. */
  find(id: string, userId: string): ReasoningJob | undefined {
    const job = this.#jobs.get(id)
    return job?.request.userId === userId && !job.isCancelled ? job : undefined
  }

  /** One user's jobs, or everybody's. */
  cancelAll(ontologyId: string, userId?: string): void {
    for (const job of this.#jobs.values()) {
      const { request } = job
      if (request.ontologyId === ontologyId && (userId ?? request.userId) === request.userId) job.cancel()
    }
  }

  close(): void {
    for (const job of this.#jobs.values()) job.cancel()
  }

  /** The state of a job; the answer's own fields stand beside the others. */
  async state(job: ReasoningJob): Promise<JsonText<ReasoningJobState>> {
    const progress = await JsonText.of(this.progress(job))
    if (job.answer) this.#forgetLater(job.id, keptAfterAnswer)
    return job.answer ? progress.joinedWith(job.answer) : progress
  }

  /** The state of a job without its answer. */
  progress(job: ReasoningJob): ReasoningJobState {
    const { ontologyId: projectId, type: jobType } = job.request
    const queuePosition = job.status === "QUEUED" ? (this.#queues.get(projectId)?.indexOf(job) ?? 0) : 0
    const { status, error, executionTimeMs } = job
    return {
      jobId: job.id,
      projectId,
      jobType,
      status,
      queuePosition,
      estimatedWaitTimeMs: queuePosition * this.#lastTime,
      ...(executionTimeMs !== undefined && { executionTimeMs }),
      ...(error && { error: error.message }),
    }
  }

  /** For a job whose answer was given at once: nobody comes back for it. */
  forget({ id }: ReasoningJob): void {
    this.#jobs.delete(id)
  }

  /** The timer holds only the id: an answer may be many megabytes. */
  #forgetLater(id: string, after: number): void {
    setTimeout(() => this.#jobs.delete(id), after).unref()
  }

  #leave(job: ReasoningJob): void {
    const { ontologyId } = job.request
    const left = (this.#queues.get(ontologyId) ?? []).filter(other => other !== job)
    if (left.length > 0) this.#queues.set(ontologyId, left)
    else this.#queues.delete(ontologyId)
    if (job.isCancelled) this.#jobs.delete(job.id)
    else {
      this.#lastTime = job.executionTimeMs ?? this.#lastTime
      this.#forgetLater(job.id, keptFor)
    }
    this.#beginNext()
  }
}

/** Told of what becomes of a job. */
interface JobQueue {
  readonly tell: (job: ReasoningJob) => void
  readonly leave: (job: ReasoningJob) => void
}

/** A finished one keeps its state and its answer: what it has worked on may be large. */
export class ReasoningJob<Answer extends object = object> {
  readonly id = randomUUID()
  readonly request: Omit<ReasoningJobRequest, "work">
  /** Resolves when the job has ended, however it did. */
  readonly ended: Promise<void>
  status: ReasoningJobState["status"] = "QUEUED"
  /** Whoever has ended it wants nothing to be left of it. */
  isCancelled = false
  answer?: JsonText<Answer>
  error?: Refusal
  executionTimeMs?: number
  #task: { readonly work: ReasoningJobRequest<Answer>["work"]; readonly abort: AbortController } | undefined
  readonly #queue: JobQueue
  #end = () => {}

  constructor({ work, ...request }: ReasoningJobRequest<Answer>, queue: JobQueue) {
    this.request = request
    this.#task = { work, abort: new AbortController() }
    this.#queue = queue
    this.ended = new Promise(resolve => {
      this.#end = resolve
    })
  }

  async run(): Promise<void> {
    if (!this.#task) return
    const { work, abort } = this.#task
    this.status = "PROCESSING"
    this.#queue.tell(this)
    const start = performance.now()
    try {
      const answer = await JsonText.of<Answer>(await work(abort.signal))
      if (this.#isOpen) Object.assign(this, { answer, status: "COMPLETED" })
    } catch (error) {
      if (this.#isOpen) Object.assign(this, { error: refusalOf(error), status: "FAILED" })
    }
    this.#task = undefined
    this.executionTimeMs = Math.round(performance.now() - start)
    this.#end()
    this.#queue.tell(this)
    this.#queue.leave(this)
  }

  /** False when it has ended already. */
  cancel(): boolean {
    if (!this.#isOpen) return false
    const { isAtWork } = this
    this.isCancelled = true
    this.#task?.abort.abort()
    this.#end()
    // A running one leaves when its work has stopped, so that the next one does not meet it.
    if (!isAtWork) this.#queue.leave(this)
    return true
  }

  /** Also after it was cancelled, until its work has stopped. */
  get isAtWork(): boolean {
    return this.status === "PROCESSING"
  }

  get #isOpen(): boolean {
    return !this.isCancelled && (this.status === "QUEUED" || this.status === "PROCESSING")
  }
}

function refusalOf(error: unknown): Refusal {
  if (error instanceof Refusal) return error
  console.error("Reasoning failed:", error)
  return new Refusal("failed", "This could not be worked out. Please try again.")
}
