import type { JobStarted } from "../../../protocol/routes/reasoning.ts"
import { routeAddress } from "../../../protocol/routes/routeAddress.ts"
import { ApiError, apiClient, requestAddress, unwrapData } from "../../core/apiClient.ts"
import { apiErrorText } from "../../core/apiErrorText.ts"
import type { OntologyCopy } from "../../core/ontologyCopy.ts"
import { readField, readText } from "../../core/readField.ts"
import {
  isReasoningPushAvailable,
  onReasoningPushStateChange,
  type ReasoningJob,
  subscribeReasoningJob,
} from "./reasoningJobTopics.ts"

export type { ReasoningJob } from "./reasoningJobTopics.ts"

export function reasoningJobUrl(copy: OntologyCopy, jobId: string): string {
  return requestAddress("GET /api/ontology/{pid}/reasoner/jobs/{jobId}", { copy, params: { jobId } })
}

export function dlQueryJobUrl(jobId: string): string {
  return routeAddress("GET /api/dl-query/jobs/{jobId}", { params: { jobId } })
}

export class ReasoningJobCancelledError extends Error {
  override readonly name = "ReasoningJobCancelledError"
  readonly cancelled = true
  constructor(message = "The reasoning job was cancelled") {
    super(message)
  }
}

export class ReasoningJobTimeoutError extends Error {
  override readonly name = "ReasoningJobTimeoutError"
  readonly timeout = true
  constructor(message = "The reasoning job did not finish in time") {
    super(message)
  }
}

export class ReasoningJobFailedError extends Error {
  override readonly name = "ReasoningJobFailedError"
  readonly job: ReasoningJob | undefined
  /** The HTTP status of a refused status request. */
  readonly status: number | undefined
  constructor(message: string, job?: ReasoningJob, status?: number) {
    super(message)
    this.job = job
    this.status = status
  }
}

export function isReasoningCancelled(error: unknown): boolean {
  return readField(error, "cancelled") === true
}

export function jobErrorText(job: ReasoningJob): string {
  return job.error || job.message || "Reasoning job failed"
}

/** Whether the server knows the job no more. A 408 only means that it was too busy to answer. */
export function isJobGoneError(error: unknown): boolean {
  const status = error instanceof ApiError ? (error.status ?? 0) : 0
  return status >= 400 && status < 500 && status !== 408
}

/** Never rejects; false when the job could not be cancelled. */
export async function cancelReasoningJob(
  copy: OntologyCopy,
  jobId: string,
  url = reasoningJobUrl(copy, jobId),
): Promise<boolean> {
  try {
    const answer = await apiClient.delete(url)
    return unwrapData<{ cancelled?: boolean }>(answer).cancelled === true
  } catch (error) {
    console.warn("[reasoningJobWait] Cancel request failed:", error)
    return false
  }
}

export const reasoningMaxWaitMs = 1_800_000
const reasoningPushIntervalMs = 10_000
const reasoningFallbackIntervalMs = 2_500
const staleCheckIntervalMs = 1_000

export interface ReasoningJobWaitOptions {
  readonly signal?: AbortSignal
  /** True ends the wait as cancelled; asked at least once a second. */
  readonly isStale?: () => boolean
  readonly maxWaitMs?: number
  /** How often the job is asked for while live messages about it arrive, and while they do not. */
  readonly pushIntervalMs?: number
  readonly fallbackIntervalMs?: number
  /** Takes a live message that holds the result instead of fetching the job once more. */
  readonly acceptPushResult?: boolean
  readonly push?: boolean
  /** Brings live messages about the job; its topic does when this is left out. */
  readonly listen?: (onMessage: (job: ReasoningJob) => void) => () => void
  /** Told how far the job is, from the start of the wait. */
  readonly onUpdate?: (job: ReasoningJob) => void
  readonly fetchJob?: () => Promise<ReasoningJob>
  readonly jobUrl?: string
  /** Where the job is cancelled when the signal fires; without it, only the wait ends. */
  readonly cancelUrl?: string
}

/** Resolves with the completed job. */
export async function waitForReasoningJob(
  copy: OntologyCopy,
  jobId: string,
  {
    signal,
    isStale,
    maxWaitMs = reasoningMaxWaitMs,
    pushIntervalMs = reasoningPushIntervalMs,
    fallbackIntervalMs = reasoningFallbackIntervalMs,
    acceptPushResult = false,
    push = true,
    listen = onMessage => subscribeReasoningJob(jobId, onMessage),
    onUpdate,
    jobUrl = reasoningJobUrl(copy, jobId),
    fetchJob = () => apiClient.get(jobUrl).then(answer => unwrapData<ReasoningJob>(answer)),
    cancelUrl,
  }: ReasoningJobWaitOptions = {},
): Promise<ReasoningJob> {
  const throwIfCancelled = () => {
    if (signal?.aborted || isStale?.()) throw new ReasoningJobCancelledError()
  }
  throwIfCancelled()

  const sleeper = createSleeper()
  let pushedJob: ReasoningJob | undefined
  let isHeard = false
  const onAbort = () => {
    if (cancelUrl) cancelReasoningJob(copy, jobId, cancelUrl)
    sleeper.wake()
  }
  signal?.addEventListener("abort", onAbort)
  const unsubscribeJob = push
    ? listen(job => {
        isHeard = true
        if (!isFinal(job)) return onUpdate?.(job)
        pushedJob = job
        sleeper.wake()
      })
    : undefined
  const unsubscribeState = onReasoningPushStateChange(() => {
    isHeard = false
    sleeper.wake()
  })

  const deadline = Date.now() + maxWaitMs
  let lastPoll = Date.now()
  let pollNow = onUpdate !== undefined
  try {
    for (;;) {
      throwIfCancelled()
      if (pushedJob) {
        throwIfFailed(pushedJob)
        if (acceptPushResult && typeof pushedJob.result === "object" && pushedJob.result) return pushedJob
        pushedJob = undefined
        pollNow = true
      }
      const now = Date.now()
      if (now >= deadline) throw new ReasoningJobTimeoutError()
      const isTold = push && (isHeard || isReasoningPushAvailable(jobId))
      const interval = isTold ? pushIntervalMs : fallbackIntervalMs
      const due = pollNow ? now : lastPoll + interval
      if (now < due) {
        const longest = isStale ? staleCheckIntervalMs : Number.POSITIVE_INFINITY
        await sleeper.sleep(Math.min(due - now, deadline - now, longest))
        continue
      }

      pollNow = false
      lastPoll = now
      const job = await fetchJob().catch((error: unknown) => {
        throwIfCancelled()
        if (isJobGoneError(error)) {
          const text = apiErrorText(error, "The reasoning job is no longer available.")
          throw new ReasoningJobFailedError(
            text,
            undefined,
            error instanceof ApiError ? error.status : undefined,
          )
        }
        console.warn("[reasoningJobWait] Job status check failed, retrying:", error)
        return undefined
      })
      throwIfCancelled()
      if (!job) continue
      throwIfFailed(job)
      if (isFinal(job)) return job
      onUpdate?.(job)
    }
  } finally {
    sleeper.wake()
    signal?.removeEventListener("abort", onAbort)
    unsubscribeJob?.()
    unsubscribeState()
  }
}

interface AnswerOptions extends Pick<ReasoningJobWaitOptions, "signal" | "maxWaitMs"> {
  /** Where the job is asked for. */
  readonly jobUrl?: (jobId: string) => string
  /** Where it is cancelled, unless it is the same place. */
  readonly cancelUrl?: (jobId: string) => string
}

/** The answer itself, or that of the job which the server has made of the question. */
export async function resolveReasoningAnswer<Answer extends object>(
  copy: OntologyCopy,
  answer: Answer,
  {
    jobUrl = jobId => reasoningJobUrl(copy, jobId),
    cancelUrl = jobUrl,
    maxWaitMs = 600_000,
    signal,
  }: AnswerOptions = {},
): Promise<Exclude<Answer, JobStarted>> {
  const jobId = readText(answer, "jobId") ?? readText(answer, "taskId")
  const finished = jobId
    ? await waitForReasoningJob(copy, jobId, {
        signal,
        maxWaitMs,
        jobUrl: jobUrl(jobId),
        cancelUrl: cancelUrl(jobId),
        push: readField(answer, "async") === true,
      })
    : answer
  // The fields of the direct answer stand beside those of a finished job.
  return finished as Exclude<Answer, JobStarted>
}

/** Why reasoning failed, and what the server suggests. */
export function reasoningFailureText(error: unknown, fallback: string): string {
  const suggestion = readText(readField(error, "data"), "suggestion")
  return [apiErrorText(error, fallback), suggestion].filter(Boolean).join(" ")
}

function statusOf({ status }: ReasoningJob): string {
  return status?.toUpperCase() ?? ""
}

function isFinal(job: ReasoningJob): boolean {
  return statusOf(job) === "COMPLETED" || statusOf(job) === "FAILED"
}

function throwIfFailed(job: ReasoningJob): void {
  if (statusOf(job) === "FAILED") throw new ReasoningJobFailedError(jobErrorText(job), job)
}

/** One sleep at a time, which can be ended early. */
function createSleeper() {
  let wake = () => {}
  return {
    sleep: (milliseconds: number) =>
      new Promise<void>(resolve => {
        const timer = setTimeout(() => wake(), milliseconds)
        wake = () => {
          clearTimeout(timer)
          resolve()
        }
      }),
    wake: () => wake(),
  }
}
