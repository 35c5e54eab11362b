/*
 * Offers the kinds of question that can be asked about a class expression and follows a queued
 * query to its end. Polled answers and pushed messages are both brought into one job shape, in
 * which an unsuccessful answer counts as a failed job. Failures of the wait then become sentences
 * for the user, while separate helpers word the queue state and the error text.
 */
import { firePageEvent, onPageEvent } from "../../../protocol/pageEvents.ts"
import type { DlQueryJobUpdate } from "../../../protocol/records.ts"
import type { DlQueryType } from "../../../protocol/routes/reasoning.ts"
import type { RouteAnswer } from "../../../protocol/routes/routes.ts"
import { apiClient } from "../../core/apiClient.ts"
import { unknownCopy } from "../../core/ontologyCopy.ts"
import { readField } from "../../core/readField.ts"
import { textIn } from "../../core/serverAnswers.ts"
import {
  dlQueryJobUrl,
  type ReasoningJob,
  ReasoningJobFailedError,
  ReasoningJobTimeoutError,
  type ReasoningJobWaitOptions,
  waitForReasoningJob,
} from "./reasoningJobs.ts"

/** What can be asked about a class expression, in the order in which it is offered. */
export const DL_QUERY_TYPES: readonly {
  readonly id: DlQueryType
  readonly label: string
  readonly description: string
}[] = [
  { id: "directSuperclasses", label: "Direct superclasses", description: "Immediate parent classes" },
  { id: "superclasses", label: "Superclasses", description: "All ancestor classes" },
  { id: "equivalentClasses", label: "Equivalent classes", description: "Logically equivalent classes" },
  { id: "directSubclasses", label: "Direct subclasses", description: "Immediate child classes" },
  { id: "subclasses", label: "Subclasses", description: "All descendant classes" },
  { id: "instances", label: "Instances", description: "All individuals of this class" },
  { id: "directInstances", label: "Direct instances", description: "Direct individuals (not inherited)" },
]

/**
 * Both are in milliseconds: a poll every 1.5 seconds where polling is needed, and 45 minutes
 * before the wait is given up.
 */
const pollInterval = 1_500
const longestWait = 2_700_000

/** Follows a queued query and gives the finished job. Failures are worded for the user. */
export async function waitForDlQueryJob(
  jobId: string,
  { signal, onUpdate }: Required<Pick<ReasoningJobWaitOptions, "signal" | "onUpdate">>,
): Promise<ReasoningJob> {
  try {
    // The `await` matters: without it a rejection would pass by the `catch` below and reach the
    // caller unworded.
    return await waitForReasoningJob(unknownCopy, jobId, {
      signal,
      onUpdate,
      maxWaitMs: longestWait,
      fallbackIntervalMs: pollInterval,
      acceptPushResult: true,
      jobUrl: dlQueryJobUrl(jobId),
      cancelUrl: dlQueryJobUrl(jobId),
      fetchJob: () =>
        apiClient
          .request("GET /api/dl-query/jobs/{jobId}", { params: { jobId } })
          .then(answer => jobOf(jobId, answer)),
      listen(onMessage) {
        // Listening starts before the subscription is requested, so an update fired at once is not
        // missed.
        const stop = onPageEvent("dlQueryJobUpdate", job => {
          // The event carries updates of other queries too, so they are told apart by job id.
          if (job.jobId === jobId) onMessage(withFailure(job))
        })
        firePageEvent("dlQuerySubscribe", { jobId })
        return () => {
          stop()
          firePageEvent("dlQueryUnsubscribe", { jobId })
        }
      },
    })
  } catch (error) {
    // The two replaced errors become plain ones, so callers can show the message but no longer
    // test for the class.
    if (error instanceof ReasoningJobTimeoutError)
      throw new Error("This query is taking longer than expected. Please try again.")
    if (error instanceof ReasoningJobFailedError) throw new Error(friendlyDlQueryError(error.job?.error))
    // Whatever is neither a timeout nor a failed job keeps its class and message.
    throw error
  }
}

/** A query that was answered with an error has failed, although the job is complete. */
function withFailure(job: DlQueryJobUpdate): DlQueryJobUpdate {
  // Only an explicit `false` counts; a result without the field leaves the job as it came.
  if (readField(job.result, "success") !== false) return job
  const error = textIn(job.result, "error")
  // If the result has no error text, the job's own `error` stays in place through the spread.
  return { ...job, status: "FAILED", ...(error && { error }) }
}

/** The state of a job as its live messages tell it; the result stands in the answer itself. */
function jobOf(jobId: string, answer: RouteAnswer<"GET /api/dl-query/jobs/{jobId}">): DlQueryJobUpdate {
  // `executionTime` wins, and `executionTimeMs` steps in only where it is undefined.
  const { success, results, status, error, executionTime: executionTimeMs = answer.executionTimeMs } = answer
  // Success without results is not taken as the end; the job then keeps the status that the server
  // gave.
  const hasResults = success === true && results !== undefined
  // The id comes from the caller, not from the answer. `result` holds the whole answer, with an
  // empty `results` object while there are none.
  return {
    jobId,
    status: hasResults ? "COMPLETED" : success === false ? "FAILED" : status,
    result: { ...answer, results: results ?? {} },
    queuePosition: answer.queuePosition || 0,
    estimatedWaitTimeMs: answer.estimatedWaitTimeMs || 0,
    ...(executionTimeMs !== undefined && { executionTimeMs }),
    ...(error !== undefined && { error }),
  }
}

export function describeDlQueryQueue({
  status,
  queuePosition: position = 0,
  estimatedWaitTimeMs,
}: ReasoningJob): string {
  if (status === "PROCESSING") return "Running your query…"
  if (status !== "QUEUED") return "Working on your query…"
  // Rounded up to whole seconds, so 4,200 ms reads "about 5 sec". A zero or missing estimate gives
  // an empty text, which drops the time from the sentences below.
  const time = estimatedWaitTimeMs ? `about ${Math.max(1, Math.ceil(estimatedWaitTimeMs / 1000))} sec` : ""
  if (position <= 1) return `Your query is next in line${time && ` (${time})`}`
  // Position 3 with 4,200 ms gives "position 3 (2 ahead, about 5 sec)"; without an estimate the
  // whole bracket goes, the count ahead included.
  return `Your query is queued — position ${position}${time && ` (${position - 1} ahead, ${time})`}`
}

/** The first that fits counts. */
const rewordings: readonly (readonly [signs: readonly string[], text: string])[] = [
  [
    ["inconsistent"],
    "This ontology has inconsistent data (for example, an individual typed as both a class and its opposite). Fix that in the editor, then try again.",
  ],
  [
    ["too large", "out of memory", "triples"],
    "This ontology is too large for DL Query. Try a simpler expression or use the SPARQL tab instead.",
  ],
  [
    ["hermit", "reasoner"],
    "Could not run this query on the current ontology. Check for inconsistent class or individual types, then try again.",
  ],
]

/** Why a query failed, in words that help. */
export function friendlyDlQueryError(text: string | undefined): string {
  if (!text) return "Could not run this query. Please try again."
  // The signs must be written in lower case, as only the text is lowered. Order decides: "HermiT
  // ran out of memory" matches the size advice before the reasoner one.
  const found = rewordings.find(([signs]) => signs.some(sign => text.toLowerCase().includes(sign)))
  return found?.[1] ?? text
}
