import type { DlQueryJobUpdate } from "../../../protocol/records.ts"

/**
 * Lets waiters listen to a reasoning job's live messages without knowing the connection. The collaboration
 * context lends the connection while it is up; without one, waiters poll.
 */

/** A job on the server that may take from a second to half an hour; COMPLETED and FAILED end it, in any letter case. */
export interface ReasoningJob extends Partial<DlQueryJobUpdate> {
  readonly async?: boolean
}

const topicPrefix = "/topic/reasoning/"

type Unsubscribe = () => void
type JobListener = (job: ReasoningJob) => void
/** Subscribes the job's topic on the live connection. */
type SubscribeJobTopic = (jobId: string, onMessage: JobListener) => Unsubscribe

const listeners = new Map<string, Set<JobListener>>()
const topics = new Map<string, Unsubscribe>()
const refusedJobs = new Set<string>()
const stateListeners = new Set<() => void>()
let subscribeTopic: SubscribeJobTopic | undefined

/** Calls back with every message about the job until the returned function is called. */
export function subscribeReasoningJob(jobId: string, callback: JobListener): Unsubscribe {
  // The same callback may listen twice.
  const listener: JobListener = job => callback(job)
  const ofJob = listeners.get(jobId) ?? new Set()
  listeners.set(jobId, ofJob.add(listener))
  openTopic(jobId)
  return () => {
    if (!ofJob.delete(listener) || ofJob.size > 0) return
    listeners.delete(jobId)
    closeTopic(jobId)
    refusedJobs.delete(jobId)
  }
}

export function isReasoningPushConnected(): boolean {
  return subscribeTopic !== undefined
}

/** Whether messages about this job arrive, so that polling it now and then is enough. */
export function isReasoningPushAvailable(jobId: string): boolean {
  return isReasoningPushConnected() && topics.has(jobId) && !refusedJobs.has(jobId)
}

/** Calls back when the connection comes or goes, or a topic is refused. */
export function onReasoningPushStateChange(callback: () => void): Unsubscribe {
  const listener = () => callback()
  stateListeners.add(listener)
  return () => stateListeners.delete(listener)
}

/** Takes a live connection into use; what was subscribed on the one before went with it. */
export function attachReasoningJobTopics(subscribe: SubscribeJobTopic): void {
  subscribeTopic = subscribe
  topics.clear()
  for (const jobId of listeners.keys()) openTopic(jobId)
  tellAll(stateListeners)
}

export function detachReasoningJobTopics(): void {
  if (!subscribeTopic && topics.size === 0) return
  subscribeTopic = undefined
  for (const jobId of [...topics.keys()]) closeTopic(jobId)
  tellAll(stateListeners)
}

/** Notes that the broker refused a topic; false when it is none of a reasoning job. */
export function markReasoningTopicDenied(destination: unknown): boolean {
  const topic = String(destination)
  if (!topic.startsWith(topicPrefix)) return false
  const jobId = topic.slice(topicPrefix.length)
  refusedJobs.add(jobId)
  closeTopic(jobId)
  tellAll(stateListeners)
  return true
}

function openTopic(jobId: string): void {
  if (!subscribeTopic || topics.has(jobId) || refusedJobs.has(jobId)) return
  try {
    topics.set(
      jobId,
      subscribeTopic(jobId, job => tellAll(listeners.get(jobId) ?? [], job)),
    )
  } catch (error) {
    console.warn("[reasoningJobTopic] Could not subscribe to reasoning job updates:", error)
  }
}

function closeTopic(jobId: string): void {
  const unsubscribe = topics.get(jobId)
  topics.delete(jobId)
  try {
    unsubscribe?.()
  } catch {
    // The connection is gone, and the subscription with it.
  }
}

function tellAll<Message extends readonly unknown[]>(
  callbacks: Iterable<(...message: Message) => void>,
  ...message: Message
): void {
  for (const callback of [...callbacks]) {
    try {
      callback(...message)
    } catch {
      // One listener's fault must not keep the others from the message.
    }
  }
}

/** What plugins get as `window.kelvarinReasoningJobs`. */
const reasoningJobUpdates = {
  subscribe: subscribeReasoningJob,
  isConnected: isReasoningPushConnected,
  isPushAvailable: isReasoningPushAvailable,
  onStateChange: onReasoningPushStateChange,
}

declare global {
  interface Window {
    kelvarinReasoningJobs?: typeof reasoningJobUpdates
  }
}

/** Offers the updates to plugins until the returned function is called. */
export function publishReasoningJobUpdates(): Unsubscribe {
  window.kelvarinReasoningJobs = reasoningJobUpdates
  return () => {
    if (window.kelvarinReasoningJobs === reasoningJobUpdates) delete window.kelvarinReasoningJobs
  }
}
