import { isRecord } from "../../../protocol/checks.ts"
import { firePageEvent, onPageEvent } from "../../../protocol/pageEvents.ts"
import type { ReasonerType } from "../../../protocol/routes/reasoning.ts"
import { ApiError, apiClient } from "../../core/apiClient.ts"
import { resolveUserId } from "../../core/hostEnvironment.ts"
import type { OntologyCopy } from "../../core/ontologyCopy.ts"
import type { ReasonerSnapshot } from "./ReasonerSnapshot.ts"
import { normalizeReasonerType } from "./reasoners.ts"
import {
  cancelReasoningJob,
  type ReasoningJob,
  ReasoningJobCancelledError,
  waitForReasoningJob,
} from "./reasoningJobs.ts"

/**
 * Shares the server's reasoning results: one request for each scope, however many views ask, and its result kept
 * until the ontology changes.
 */

/** Whose version of which ontology was reasoned over, and by which reasoner. */
export interface ReasonerSnapshotScope extends OntologyCopy {
  readonly reasonerType: ReasonerType
  /** Whose draft; empty for the shared ontology. */
  readonly userId: string
}

interface SnapshotOptions {
  readonly signal?: AbortSignal
  readonly maxWaitMs?: number
}

export class ReasonerSnapshotUnsupportedError extends Error {
  override readonly name = "ReasonerSnapshotUnsupportedError"
  readonly unsupported = true
  constructor() {
    super("This server does not provide reasoner snapshots")
  }
}

export class ReasonerSnapshotError extends Error {
  override readonly name = "ReasonerSnapshotError"
  readonly payload: ReasonerSnapshot
  constructor(payload: ReasonerSnapshot) {
    super(payload.error || payload.message || "Reasoning failed")
    this.payload = payload
  }
}

/** The work behind a request; the server may have made a job of it. */
interface Work {
  readonly abort: AbortController
  jobId?: string
}

interface SnapshotRequest {
  readonly scope: ReasonerSnapshotScope
  readonly work: Work
  readonly result: Promise<ReasonerSnapshot>
  waiters: number
}

const snapshots = new Map<string, { scope: ReasonerSnapshotScope; snapshot: ReasonerSnapshot }>()
/** The requests whose results will be kept, which new callers join; and all that have not ended. */
const current = new Map<string, SnapshotRequest>()
const inFlight = new Set<SnapshotRequest>()
/** Once a server has shown that it has no snapshots, it is not asked again until the page reloads. */
let isUnsupported = false

export function reasonerSnapshotScope(copy: OntologyCopy, reasoner: string): ReasonerSnapshotScope {
  const reasonerType = normalizeReasonerType(reasoner)
  return { ...copy, reasonerType, userId: copy.isDraft ? resolveUserId() : "" }
}

function snapshotScopeKey({ projectId, isDraft, userId, reasonerType }: ReasonerSnapshotScope): string {
  return [projectId, isDraft ? "draft" : "public", userId, reasonerType].join("|")
}

/** Whether a scope has everything that a filter names. */
function snapshotScopeMatches(
  scope: ReasonerSnapshotScope,
  filter: Partial<ReasonerSnapshotScope> = {},
): boolean {
  return snapshotScopeKey(scope) === snapshotScopeKey({ ...scope, ...filter })
}

export async function getReasonerSnapshot(
  scope: ReasonerSnapshotScope,
  { signal, maxWaitMs }: SnapshotOptions = {},
): Promise<ReasonerSnapshot> {
  if (isUnsupported) throw new ReasonerSnapshotUnsupportedError()
  if (signal?.aborted) throw new ReasoningJobCancelledError()
  const cached = cachedReasonerSnapshot(scope)
  if (cached) return cached
  const request = current.get(snapshotScopeKey(scope)) ?? startSnapshotRequest(scope, maxWaitMs)
  return joinSnapshotRequest(request, signal)
}

/** Shows the snapshot, or does without where the server has none; other failures pass through. */
export async function withReasonerSnapshot<Result>(
  scope: ReasonerSnapshotScope,
  onSnapshot: (snapshot: ReasonerSnapshot) => Result | Promise<Result>,
  onUnsupported: () => Result | Promise<Result>,
  options?: SnapshotOptions,
): Promise<Result> {
  const snapshot = await getReasonerSnapshot(scope, options).catch(error => {
    if (error instanceof ReasonerSnapshotUnsupportedError) return undefined
    throw error
  })
  return snapshot ? onSnapshot(snapshot) : onUnsupported()
}

export function cachedReasonerSnapshot(scope: ReasonerSnapshotScope): ReasonerSnapshot | undefined {
  return snapshots.get(snapshotScopeKey(scope))?.snapshot
}

/** Forgets results. Requests under way still reach who waits for them, but their results are not kept. */
export function invalidateReasonerSnapshots(filter?: Partial<ReasonerSnapshotScope>): void {
  for (const [key, { scope }] of snapshots) if (snapshotScopeMatches(scope, filter)) snapshots.delete(key)
  for (const [key, { scope }] of current) if (snapshotScopeMatches(scope, filter)) current.delete(key)
}

/** Ends requests under way with their server jobs; gives how many. */
export function cancelReasonerSnapshots(filter?: Partial<ReasonerSnapshotScope>): number {
  const cancelled = [...inFlight].filter(({ scope }) => snapshotScopeMatches(scope, filter))
  for (const request of cancelled) abandonSnapshotRequest(request)
  return cancelled.length
}

/** Forgets a project's results whenever it changes, until the returned function is called. */
export function watchReasonerSnapshotInvalidation(): () => void {
  const invalidate = ({ projectId }: { readonly projectId?: string }) =>
    invalidateReasonerSnapshots(projectId ? { projectId } : undefined)
  const subscriptions = [
    onPageEvent("ontology:mutated", invalidate),
    onPageEvent("ontologyRollback", invalidate),
    onPageEvent("ontologyChangesSaved", invalidate),
    onPageEvent("remoteEditReceived", invalidate),
    onPageEvent("ownEditReceived", invalidate),
  ]
  return () => {
    for (const unsubscribe of subscriptions) unsubscribe()
  }
}

/** Null while no finished result of this version tells. */
export function isClassUnsatisfiable(copy: OntologyCopy, reasoner: string, classIri: string): boolean | null {
  const snapshot = cachedReasonerSnapshot(reasonerSnapshotScope(copy, reasoner))
  const isKnown = snapshot?.consistent === true && snapshot.unsatisfiableKnown !== false
  if (!isKnown || !snapshot.unsatisfiableClasses) return null
  return snapshot.unsatisfiableClasses.some(({ iri }) => iri === classIri)
}

function startSnapshotRequest(scope: ReasonerSnapshotScope, maxWaitMs: number | undefined): SnapshotRequest {
  const key = snapshotScopeKey(scope)
  const work: Work = { abort: new AbortController() }
  const request: SnapshotRequest = {
    scope,
    work,
    waiters: 0,
    result: fetchReasonerSnapshot(scope, work, maxWaitMs),
  }
  current.set(key, request)
  inFlight.add(request)
  const end = (snapshot?: ReasonerSnapshot) => {
    inFlight.delete(request)
    if (current.get(key) !== request) return
    current.delete(key)
    if (!snapshot) return
    snapshots.set(key, { scope, snapshot })
    firePageEvent("ontology:reasoned", { projectId: scope.projectId })
  }
  request.result.then(end, () => end())
  return request
}

/** Waits for a request with others; the last one to leave ends it. */
function joinSnapshotRequest(
  request: SnapshotRequest,
  signal: AbortSignal | undefined,
): Promise<ReasonerSnapshot> {
  const { result, work } = request
  request.waiters++
  return new Promise((resolve, reject) => {
    const leave = () => {
      if (--request.waiters === 0) abandonSnapshotRequest(request)
      cancel()
    }
    const cancel = () => settle(() => reject(new ReasoningJobCancelledError()))
    const settle = (end: () => void) => {
      signal?.removeEventListener("abort", leave)
      work.abort.signal.removeEventListener("abort", cancel)
      end()
    }
    signal?.addEventListener("abort", leave)
    work.abort.signal.addEventListener("abort", cancel)
    result.then(
      snapshot => settle(() => resolve(snapshot)),
      error => settle(() => reject(error)),
    )
  })
}

function abandonSnapshotRequest(request: SnapshotRequest): void {
  if (!inFlight.delete(request)) return
  const { scope, work } = request
  if (current.get(snapshotScopeKey(scope)) === request) current.delete(snapshotScopeKey(scope))
  work.abort.abort()
  if (work.jobId) cancelReasoningJob(scope, work.jobId)
}

async function fetchReasonerSnapshot(
  scope: ReasonerSnapshotScope,
  work: Work,
  maxWaitMs: number | undefined,
): Promise<ReasonerSnapshot> {
  const { signal } = work.abort
  const answer: SnapshotAnswer = await apiClient
    .request("GET /api/ontology/{pid}/reasoner/snapshot", {
      copy: scope,
      query: { reasonerType: scope.reasonerType },
    })
    .catch(error => {
      const isMissing = error instanceof ApiError && [404, 405, 501].includes(error.status ?? 0)
      if (!isMissing) throw error
      isUnsupported = true
      throw new ReasonerSnapshotUnsupportedError()
    })
  if (answer.async && answer.jobId) {
    work.jobId = answer.jobId
    if (signal.aborted) {
      cancelReasoningJob(scope, answer.jobId)
      throw new ReasoningJobCancelledError()
    }
    const job: SnapshotAnswer = await waitForReasoningJob(scope, answer.jobId, {
      signal,
      maxWaitMs,
      acceptPushResult: true,
    })
    return successful(isRecord(job.result) ? job.result : withoutEnvelope(job))
  }
  if (signal.aborted) throw new ReasoningJobCancelledError()
  return successful(answer)
}

/** A snapshot, or the job that will bring it, which carries it as `result` or beside its own fields. */
type SnapshotAnswer = ReasonerSnapshot & ReasoningJob

function withoutEnvelope(job: SnapshotAnswer): ReasonerSnapshot {
  const { async, jobId, jobType, status, queuePosition, estimatedWaitTimeMs, executionTimeMs, ...snapshot } =
    job
  return snapshot
}

function successful(snapshot: ReasonerSnapshot): ReasonerSnapshot {
  if (snapshot.success === false) throw new ReasonerSnapshotError(snapshot)
  return snapshot
}
