/*
 * Checks how a wait for a reasoning job ends and how messages about jobs reach their listeners.
 * Fake timers move the clock, `job` scripts what each fetch answers, and `connect` plays the live
 * connection, so polling and messages can be set against each other. The connection outlives a
 * single test, so it is detached after each one.
 */
import { afterEach, beforeEach, expect, test, vi } from "vitest"
import { ApiError, apiClient } from "../../core/apiClient.ts"
import { sharedCopy } from "../../core/ontologyCopy.ts"
import { waitForReasoningJob } from "./reasoningJobs.ts"
import {
  attachReasoningJobTopics,
  detachReasoningJobTopics,
  isReasoningPushAvailable,
  markReasoningTopicDenied,
  onReasoningPushStateChange,
  type ReasoningJob,
  subscribeReasoningJob,
} from "./reasoningJobTopics.ts"

beforeEach(() => {
  vi.useFakeTimers()
  // The wait warns about each status check that it will retry, such as the 408 and the 503 below.
  vi.spyOn(console, "warn").mockImplementation(() => {})
})
afterEach(() => {
  detachReasoningJobTopics()
  vi.useRealTimers()
})

/** A live connection whose topics the test can see and speak on. */
function connect() {
  const topics = new Map<string, (job: ReasoningJob) => void>()
  attachReasoningJobTopics((jobId, onMessage) => {
    topics.set(jobId, onMessage)
    return () => topics.delete(jobId)
  })
  return { topics, say: (jobId: string, job: ReasoningJob) => topics.get(jobId)?.(job) }
}

/** A job that is fetched with these answers in turn; the last one stays. */
function job(...answers: readonly (string | number)[]) {
  const left = [...answers]
  return vi.fn(async () => {
    // A number is thrown as an `ApiError` with that status, a text becomes the job's status.
    const answer = left.length > 1 ? left.shift() : left[0]
    if (typeof answer === "number") throw new ApiError("No", answer, { error: `Error ${answer}` })
    return { status: answer }
  })
}

test("a job is polled until it ends, past a busy server", async () => {
  const fetchJob = job("PROCESSING", 408, 503, "completed")
  const wait = waitForReasoningJob(sharedCopy("p"), "j", { fetchJob })
  await vi.advanceTimersByTimeAsync(2_499)
  expect(fetchJob).not.toHaveBeenCalled()
  // 2,499 + 7,501 makes 10,000 ms, and without a connection polls fall at 2,500, 5,000, 7,500 and
  // 10,000. The lower-case status ends the wait too, since case is ignored.
  await vi.advanceTimersByTimeAsync(7_501)
  await expect(wait).resolves.toEqual({ status: "completed" })
  expect(fetchJob).toHaveBeenCalledTimes(4)
})

// The first two end at the first poll. The third polls until 7,500 ms, then sleeps only the 1,500
// ms left to its deadline. The last is looked at every second at least, and ends at 6,000 ms.
test.each([
  ["a job that is gone", job(404), {}, { message: "Error 404", status: 404 }],
  ["a failed job", job("FAILED"), {}, { message: "Reasoning job failed", job: { status: "FAILED" } }],
  ["a job that takes too long", job("QUEUED"), { maxWaitMs: 9_000 }, { timeout: true }],
  ["a view that has moved on", job("QUEUED"), { isStale: () => Date.now() > 5_000 }, { cancelled: true }],
])("%s ends the wait", async (_what, fetchJob, options, error) => {
  // `isStale` above compares the clock with 5,000, so it has to start from zero.
  vi.setSystemTime(0)
  // The expectation is attached before time moves, or the rejection would come with nobody to
  // handle it.
  const wait = expect(
    waitForReasoningJob(sharedCopy("p"), "j", { fetchJob, ...options }),
  ).rejects.toMatchObject(error)
  await vi.advanceTimersByTimeAsync(10_000)
  await wait
})

test("a message that the job is complete leads to one fetch at once", async () => {
  const { topics, say } = connect()
  const fetchJob = job("COMPLETED")
  const wait = waitForReasoningJob(sharedCopy("p"), "j", { fetchJob })
  // Past the 2,500 ms at which an unconnected wait would have polled, but short of the 10,000 ms
  // used while messages can arrive.
  await vi.advanceTimersByTimeAsync(5_000)
  expect(fetchJob).not.toHaveBeenCalled()
  say("j", { status: "PROCESSING" })
  // Without `acceptPushResult` the message only wakes the wait, which fetches the job itself.
  say("j", { status: "COMPLETED" })
  await expect(wait).resolves.toEqual({ status: "COMPLETED" })
  expect(fetchJob).toHaveBeenCalledOnce()
  expect(topics.size).toBe(0)
})

test("a job is seldom asked for while its messages arrive, also by a way of their own", async () => {
  let tell = (_job: ReasoningJob) => {}
  const listen = (onMessage: typeof tell) => {
    tell = onMessage
    return () => {}
  }
  connect()
  const fetchJob = job("PROCESSING")
  const wait = waitForReasoningJob(sharedCopy("p"), "j", { fetchJob, listen, acceptPushResult: true })
  tell({ status: "QUEUED" })
  await vi.advanceTimersByTimeAsync(9_000)
  expect(fetchJob).not.toHaveBeenCalled()
  // The lost connection wakes the wait and brings back the short interval. The poll due at 2,500
  // ms is made at once, at 9,000, and the next at 11,500.
  detachReasoningJobTopics()
  await vi.advanceTimersByTimeAsync(2_500)
  expect(fetchJob).toHaveBeenCalledTimes(2)
  tell({ status: "COMPLETED", result: {} })
  await expect(wait).resolves.toEqual({ status: "COMPLETED", result: {} })
})

test("aborting cancels the job on the server where the caller says so", async () => {
  const remove = vi.spyOn(apiClient, "delete").mockResolvedValue({ cancelled: true })
  const abort = new AbortController()
  const fetchJob = job("QUEUED")
  const options = { fetchJob, signal: abort.signal, cancelUrl: "/api/dl-query/jobs/j" }
  const wait = expect(waitForReasoningJob(sharedCopy("p"), "j", options)).rejects.toMatchObject({
    cancelled: true,
  })
  // The listener sends the cancel request and wakes the wait, so no timer has to run.
  abort.abort()
  await wait
  expect(remove).toHaveBeenCalledWith("/api/dl-query/jobs/j")
})

test("a job keeps one topic while anybody listens, over every connection", () => {
  const onStateChange = vi.fn()
  const stopWatching = onReasoningPushStateChange(onStateChange)
  const heard = vi.fn()
  // A listener that throws must not keep the message from the next one.
  const stopFirst = subscribeReasoningJob("j", () => {
    throw new Error("A listener's fault")
  })
  const stopSecond = subscribeReasoningJob("j", heard)
  expect(isReasoningPushAvailable("j")).toBe(false)

  const { topics, say } = connect()
  expect(isReasoningPushAvailable("j")).toBe(true)
  expect(onStateChange).toHaveBeenCalledOnce()
  say("j", { status: "COMPLETED" })
  expect(heard).toHaveBeenCalledWith({ status: "COMPLETED" })
  stopFirst()
  // Stopping twice must not count against the other listener, whose topic stays.
  stopFirst()
  expect(topics.size).toBe(1)

  expect(markReasoningTopicDenied("/topic/other/j")).toBe(false)
  expect(markReasoningTopicDenied("/topic/reasoning/j")).toBe(true)
  expect(isReasoningPushAvailable("j")).toBe(false)
  expect(topics.size).toBe(0)
  stopSecond()
  // A denial lasts no longer than the listeners it met: a new subscription makes the topic
  // available again.
  const stopThird = subscribeReasoningJob("j", heard)
  expect(isReasoningPushAvailable("j")).toBe(true)

  detachReasoningJobTopics()
  detachReasoningJobTopics()
  expect(onStateChange).toHaveBeenCalledTimes(3)
  stopThird()
  stopWatching()
})
