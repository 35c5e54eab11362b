/*
 * Checks how reasoning jobs wait, run, end and are forgotten, using work that stays pending until
 * a test settles it. `startJobs` collects a signal and an end function from each piece of work as
 * it begins. Tests settle one, await the job's `ended`, and then look at the states, since the
 * next job has begun by then.
 */
import { expect, onTestFinished, test, vi } from "vitest"
import { Refusal } from "../Refusal.ts"
import { ReasoningJobs } from "./ReasoningJobs.ts"

/** Jobs whose work ends when the test says so. */
function startJobs(count: number) {
  const jobs = new ReasoningJobs()
  const signals: AbortSignal[] = []
  // Filled when work begins, not when a job is asked for, so an index counts runs: `ends[1]`
  // exists only once a second job has begun.
  const ends: ((answer: object | Error) => void)[] = []
  const start = (userId = "ann", ontologyId = "pets") =>
    jobs.start({
      ontologyId,
      userId,
      type: "CLASSIFY",
      work: signal =>
        new Promise<object>((resolve, reject) => {
          signals.push(signal)
          // Without this a cancelled job's work would never settle, and the job would block its
          // ontology's queue for good.
          signal.addEventListener("abort", () => reject(signal.reason))
          ends.push(answer => (answer instanceof Error ? reject(answer) : resolve(answer)))
        }),
    })
  const started = Array.from({ length: count }, () => start())
  // Asking has an effect: for a job with an answer it starts the one-minute timer.
  const state = async (index: number) =>
    JSON.parse(Buffer.concat((await jobs.state(started[index]!)).pieces).toString())
  return { jobs, start, started, signals, ends, state }
}

test("one job at a time, the others know their place", async () => {
  const { started, ends, state } = startJobs(3)
  expect([await state(0), await state(1), await state(2)]).toMatchObject([
    { status: "PROCESSING", queuePosition: 0, projectId: "pets", jobType: "CLASSIFY" },
    { status: "QUEUED", queuePosition: 1 },
    { status: "QUEUED", queuePosition: 2 },
  ])
  ends[0]!({ results: [1] })
  await started[0]!.ended
  expect([await state(0), await state(1)]).toMatchObject([
    { status: "COMPLETED", results: [1], executionTimeMs: expect.any(Number) },
    { status: "PROCESSING" },
  ])
  // A Refusal keeps its own message; any other error would be replaced by a general one.
  ends[1]!(new Refusal("invalid", "This cannot be answered."))
  await started[1]!.ended
  expect(await state(1)).toMatchObject({ status: "FAILED", error: "This cannot be answered." })
})

test("somebody with many ontologies leaves engines to others, who need not wait behind them either", async () => {
  const { start, ends } = startJobs(0)
  const jobs = ["pets", "plants", "wines"].map(id => start("ann", id))
  const bobs = start("bob", "wines")
  const statuses = () => [...jobs, bobs].map(({ status }) => status)
  // Ann already has two running, so Bob's job overtakes hers in the queue for "wines".
  expect(statuses()).toEqual(["PROCESSING", "PROCESSING", "QUEUED", "PROCESSING"])
  ends[0]!({})
  await jobs[0]!.ended
  expect(statuses()).toEqual(["COMPLETED", "PROCESSING", "QUEUED", "PROCESSING"])
  // Bob's work was the third to begin, hence index 2. Ann's "wines" job had to wait for it
  // although she was down to one running.
  ends[2]!({})
  await bobs.ended
  expect(statuses()).toEqual(["COMPLETED", "PROCESSING", "PROCESSING", "COMPLETED"])
})

test("an answer is forgotten a minute after somebody has fetched it, else after half an hour", async () => {
  vi.useFakeTimers()
  onTestFinished(() => void vi.useRealTimers())
  const { jobs, started, ends, state } = startJobs(2)
  const [fetched, left] = started
  for (const [index, job] of started.entries()) {
    ends[index]!({ results: [] })
    await job.ended
  }
  await state(0)
  const areKept = () => [fetched, left].map(job => jobs.find(job!.id, "ann") !== undefined)
  vi.advanceTimersByTime(59_000)
  expect(areKept()).toEqual([true, true])
  vi.advanceTimersByTime(1000)
  expect(areKept()).toEqual([false, true])
  vi.advanceTimersByTime(30 * 60_000)
  expect(areKept()).toEqual([false, false])
})

test("at most five of one person wait, and keep nobody else from asking", () => {
  const { start, started } = startJobs(6)
  // Six of Ann's are in the queue, one running and five waiting, so a seventh is refused.
  expect(() => start()).toThrow("Too many reasoning jobs are queued for this project. Try again shortly.")
  expect(start("bob").status).toBe("QUEUED")
  started[3]!.cancel()
  expect(start).not.toThrow()
})

test("a cancelled job stops its work, is forgotten and lets the next one run", async () => {
  const { jobs, started, signals, state } = startJobs(3)
  const [running, waiting] = started
  expect(jobs.find(running!.id, "somebody else")).toBeUndefined()
  expect(waiting!.cancel()).toBe(true)
  expect(running!.cancel()).toBe(true)
  expect(running!.cancel()).toBe(false)
  expect(signals[0]!.aborted).toBe(true)
  expect(jobs.find(running!.id, "ann")).toBeUndefined()
  // The cancelled job keeps its turn until its work has rejected, which takes a few microtasks,
  // hence the polling.
  await expect.poll(() => state(2)).toMatchObject({ status: "PROCESSING" })
  // The job cancelled while waiting never had its work called.
  expect(signals).toHaveLength(2)
})
