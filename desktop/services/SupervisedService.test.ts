/*
 * Checks how SupervisedService shares starts and stops between callers. The service under test
 * gets steps that record their names and then hang until `finishStep` releases the oldest, so a
 * test can look at the moment in between. No real process or timer is involved.
 */
import { EventEmitter } from "node:events"
import { expect, test } from "vitest"
import type { ServiceProcess } from "./ServiceProcess.ts"
import { SupervisedService } from "./SupervisedService.ts"

class FakeProcess extends EventEmitter implements ServiceProcess {
  readonly pid = 1
  /**
   * The one field that decides whether this process counts as running, as `killed` and
   * `signalCode` never change.
   */
  exitCode: number | null = null
  readonly signalCode = null
  readonly killed = false
  ready = false
  stopping = false
  kill() {
    return true
  }
}

/** A service whose steps end when they are told to. */
function service({ isInstalled = true } = {}) {
  const steps: string[] = []
  const waiting: (() => void)[] = []
  const step = (name: string) => {
    steps.push(name)
    return new Promise<void>(resolve => waiting.push(resolve))
  }
  const subject = new SupervisedService({
    async launch() {
      steps.push("launch")
      return isInstalled ? new FakeProcess() : undefined
    },
    untilReady: () => step("wait"),
    async end(process) {
      await step("end")
      // `exitCode` is read-only in the interface, hence the assignment by way of `Object.assign`.
      Object.assign(process, { exitCode: 0 })
    },
  })
  const finishStep = async () => {
    // Lets pending promise callbacks run first, so that the step has been reached and can be
    // released; the second pause lets the service react.
    await new Promise(setImmediate)
    waiting.shift()?.()
    await new Promise(setImmediate)
  }
  return { subject, steps, finishStep }
}

test("all who need it wait for the same start", async () => {
  const { subject, steps, finishStep } = service()
  let answered = 0
  const starts = [1, 2, 3].map(() => subject.ensure().then(() => answered++))
  await new Promise(setImmediate)
  expect([steps, answered]).toEqual([["launch", "wait"], 0])
  await finishStep()
  await Promise.all(starts)
  // The process is running and ready, so this adds no step.
  await subject.ensure()
  expect(steps).toEqual(["launch", "wait"])
})

test("whoever needs it while it is being stopped gets a new process, after the old one", async () => {
  const { subject, steps, finishStep } = service()
  const first = subject.ensure()
  await finishStep()
  await first
  const stopped = [subject.stop(), subject.stop()]
  const again = subject.ensure()
  await new Promise(setImmediate)
  // One end for two stops, and no launch before it is over.
  expect(steps).toEqual(["launch", "wait", "end"])
  // Releases the end of the old process; the next call releases the readiness check of the new
  // one.
  await finishStep()
  await finishStep()
  await Promise.all([...stopped, again])
  expect(steps).toEqual(["launch", "wait", "end", "launch", "wait"])
  expect(subject.isRunning).toBe(true)
})

test("a service that is not installed is not running, each time it is asked for", async () => {
  const { subject, steps } = service({ isInstalled: false })
  await subject.ensure()
  await subject.ensure()
  // No process is kept, so each request launches anew, and none waits for readiness.
  expect([steps, subject.isRunning]).toEqual([["launch", "launch"], false])
})
